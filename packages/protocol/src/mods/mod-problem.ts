import { isBoostableHost } from "../pages/boost-host.ts"
import type { ModManifest } from "./mod.ts"
import { ONE_PASSWORD_MOD } from "./mod.ts"

/** A placeholder that names a field of a feed's JSON. */
export const MOD_FIELD = /\{([\w-]+(?:\.[\w-]+)*)\}/g

// No user name, password or port fits, nor a bare address or a host of a single label.
const HTTPS_ADDRESS = /^https:\/\/((?:[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?\.)+[a-z][a-z0-9-]{0,62})(?:[/?#].*)?$/i
const UNSAFE_CHARACTER = /[\s\\\p{Cc}\p{Cf}]/u

const secureHost = (value: string): string | undefined =>
  value.length > 2048 || UNSAFE_CHARACTER.test(value) ? undefined : HTTPS_ADDRESS.exec(value)?.[1]

export const modLink = (value: string): string | null => (secureHost(value) === undefined ? null : value)

const isBlank = (text: string | undefined) => text === undefined || text.trim() === ""

const claimsProvider = ({ id, name, provider }: ModManifest) =>
  provider !== undefined || id === ONE_PASSWORD_MOD.id || name.toLowerCase() === "1password"

const declaresNothing = ({ ui, sidebar, commands, content }: ModManifest) =>
  ui === undefined && sidebar === undefined && commands === undefined && content === undefined

const providerProblem = (manifest: ModManifest): string | null =>
  manifest.provider === ONE_PASSWORD_MOD.provider &&
  manifest.id === ONE_PASSWORD_MOD.id &&
  manifest.name === ONE_PASSWORD_MOD.name &&
  declaresNothing(manifest)
    ? null
    : "Use the built-in 1Password mod without custom links, feeds or scripts."

const uiProblem = ({ ui, sidebar }: ModManifest): string | null => {
  if (ui === undefined) return null
  if (isBlank(ui.source)) return "Add the UI bundle."
  if (!(ui.sidebar || ui.toolbar || ui.razaziVav || ui.newTab || ui.commands)) return "Choose a surface for the mod."
  if (sidebar?.widget) return "Use one UI bundle per mod."
  const ids = new Set(ui.commands?.map((command) => command.id))
  return ids.size < (ui.commands?.length ?? 0) ? "Use a unique ID for each command." : null
}

const isModHost = (host: string) =>
  host.length <= 253 && isBoostableHost(host) && host === host.toLowerCase() && !host.startsWith("www.")

const contentProblem = ({ content }: ModManifest): string | null => {
  if (content === undefined) return null
  if (!isModHost(content.host)) return "Use a site like example.com without www."
  return isBlank(content.css) && isBlank(content.js) ? "Add CSS or JavaScript for the site." : null
}

const feedProblem = (url: string): string | null => {
  const host = secureHost(url)
  if (host === undefined) return "Use a public HTTPS feed without credentials."
  return url.includes("#") || /\.(?:localhost|local|internal)$/i.test(host)
    ? "Use a public DNS name on the default HTTPS port."
    : null
}

const isField = (url: string) => url.match(MOD_FIELD)?.[0] === url

type Sidebar = NonNullable<ModManifest["sidebar"]>

const rowProblem = ({ text, url }: NonNullable<Sidebar["rows"]>[number], hasFeed: boolean): string | null => {
  if (isBlank(text)) return "Sidebar rows need text."
  return url === undefined || modLink(url) !== null || (hasFeed && isField(url))
    ? null
    : "Use an HTTPS link or a single feed field."
}

const sidebarProblem = ({ ui, sidebar }: ModManifest): string | null => {
  if (sidebar === undefined) return null
  const { rows, widget, source } = sidebar
  if (!(rows || widget || ui?.sidebar)) return "Add sidebar rows or a widget."
  if (widget && isBlank(widget.source)) return "Add widget code."
  if (source && !rows) return "Choose the feed fields to pass to the widget using rows."
  const problems = [source && feedProblem(source.url), ...(rows ?? []).map((row) => rowProblem(row, !!source))]
  return problems.find((problem) => typeof problem === "string") ?? null
}

const commandProblem = ({ commands }: ModManifest): string | null =>
  commands?.some(({ url }) => modLink(url) === null) ? "Commands need HTTPS links." : null

/** What keeps a well-formed manifest from being installed, as a sentence for the user. */
export const modProblem = (manifest: ModManifest): string | null => {
  if (claimsProvider(manifest)) return providerProblem(manifest)
  if (declaresNothing(manifest)) return "Add a sidebar, commands or content."
  return uiProblem(manifest) ?? contentProblem(manifest) ?? commandProblem(manifest) ?? sidebarProblem(manifest)
}
