/*
 * Turns a mod manifest into one line of access phrases joined by " · ". The exported function
 * gathers the parts from its two helpers and from its own checks; a part that does not apply is
 * false and is filtered out before joining. A manifest with a provider skips all this and gets a
 * fixed sentence.
 */
import type { ModManifest } from "@ferrune/protocol"

/**
 * The saved-data and context menu phrases stay in compact mode; the places themselves are dropped
 * there.
 */
const frameParts = ({ ui }: ModManifest, compact: boolean): ReadonlyArray<string | false> =>
  ui === undefined
    ? []
    : [
        "Draws its own interface in an isolated frame",
        ui.state === "profile" && "Saves data in this profile across restarts and updates",
        !compact && ui.toolbar !== undefined && "Toolbar",
        !compact && ui.newTab !== undefined && "New Tab",
        ui.commands?.some(({ contextMenu }) => contextMenu !== undefined) === true && "Page context menu",
        !compact && ui.razaziVav !== undefined && "Razazi Vav",
        !compact && ui.commands !== undefined && "Palette and pop-out windows",
        !compact && ui.sidebar !== undefined && "Sidebar",
      ]

const sidebarPart = ({ ui, sidebar }: ModManifest): string | false => {
  if (sidebar?.source) return `${sidebar.source.url.split("/")[2]} every ${sidebar.source.minutes} min`
  // The word is left out when the frame or the widget already accounts for the sidebar.
  return sidebar !== undefined && ui?.sidebar === undefined && sidebar.widget === undefined && "Sidebar"
}

/** One line that says what a mod may do; the compact one leaves out the places that are listed beside it. */
export const modAccessSummary = (manifest: ModManifest, compact = false): string => {
  const { provider, sidebar, commands, content } = manifest
  if (provider !== undefined) {
    return "Adds a sidebar button and a palette command. The official extension handles sign-in and autofill."
  }
  const parts = [
    ...frameParts(manifest, compact),
    sidebar?.widget !== undefined && "Runs custom JavaScript in an isolated sidebar widget",
    sidebarPart(manifest),
    commands !== undefined && "Command palette",
    content !== undefined &&
      `${content.js === undefined ? "Changes styles" : "Runs JavaScript"} on ${content.host} and subdomains`,
  ]
  return parts.filter((part) => part !== false).join(" · ")
}
