import type { ModManifest } from "@ferrune/protocol"

const CODE_SHOWN = 3_000

/** What a mod can reach. Allowed until Stop, it may be updated as long as this stays the same. */
export const modReach = ({ id, content, sidebar, ui }: ModManifest): string =>
  `mod:${JSON.stringify([
    id,
    content?.host ?? null,
    content?.js !== undefined,
    sidebar?.source?.url ?? null,
    ui !== undefined || sidebar?.widget !== undefined,
    ui?.state ?? null,
  ])}`

const widgetOf = ({ sidebar }: ModManifest) => sidebar?.widget

/** The declaration without the code that is shown by itself. */
const declared = (manifest: ModManifest): object => {
  const { content: _, ui, sidebar, ...rest } = manifest
  const without = (part: { readonly source: string }) => ({ ...part, source: undefined })
  return {
    ...rest,
    ...(ui && { ui: without(ui) }),
    ...(sidebar && { sidebar: { ...sidebar, ...(sidebar.widget && { widget: without(sidebar.widget) }) } }),
  }
}

const shownSource = (source: string): string => {
  if (source.length <= CODE_SHOWN) return `Custom UI code:\n${source}`
  const [length, shown] = [source.length, CODE_SHOWN].map((count) => count.toLocaleString("en"))
  return `Custom UI code, ${length} characters. The first ${shown}:\n${source.slice(0, CODE_SHOWN)}\n…`
}

/** Everything that the user should know before an agent saves a mod. */
export const modSummary = (manifest: ModManifest, enabled: boolean, before: ModManifest | undefined): string => {
  const { content, sidebar, ui } = manifest
  const feed = sidebar?.source
  const source = ui?.source ?? widgetOf(manifest)?.source
  const lines = [
    enabled ? "Enabled" : "Disabled",
    ui && "Runs its own interface code on the browser surfaces that it declares.",
    ui?.state === "profile" && "Can read and save this mod’s shared state in this profile across restarts and updates.",
    before?.ui?.state === "profile" && ui?.state !== "profile" && "Replacing this mod will clear its saved data.",
    widgetOf(manifest) && "Runs custom JavaScript in an isolated sidebar widget.",
    content && `Can change pages on ${content.host} and its subdomains.`,
    feed && `Reads ${feed.url} every ${feed.minutes} minutes while enabled.`,
    content?.js && `JavaScript run in each matching page:\n${content.js}`,
    content?.css && `CSS:\n${content.css}`,
    JSON.stringify(declared(manifest), null, 2),
    source && shownSource(source),
    "Allow Until Stopped lets agents keep updating this mod without asking until you press Stop, as long as it reaches the same sites, feed and storage.",
  ]
  return lines.filter((line) => typeof line === "string").join("\n")
}
