import { type BrowserState, paletteModeOf, type ShellCommand, scopedLink } from "@ferrune/protocol"
import type { PaletteResult } from "./result.ts"

const open = (input: string, state: BrowserState): ShellCommand => {
  const mode = paletteModeOf(state)
  if (mode === "Split") return { _tag: "SplitWithNewTab", input }
  return mode === "CurrentTab" && state.activeTabId !== null
    ? { _tag: "NavigateTab", id: state.activeTabId, input }
    : { _tag: "OpenTab", input }
}

/** What choosing a result asks of the main process, which closes the command bar before it does that. */
export const resultCommand = (result: PaletteResult, state: BrowserState): ShellCommand => {
  switch (result._tag) {
    case "Go":
      // The text alone would lose the scheme and the www. that a completed host was visited with. Where the user named no scheme
      // and nothing else did, the main process may try both.
      return open(result.url === `https://${result.input}` ? result.input : result.url, state)
    case "Search":
      return open(result.input, state)
    case "SwitchTab":
      return paletteModeOf(state) === "Split"
        ? { _tag: "SplitWithTab", id: result.tab.id, side: "Right" }
        : { _tag: "SelectTab", id: result.tab.id }
    case "RestoreTab":
      return { _tag: "RestoreArchivedTab", id: result.tab.id }
    case "OpenHistory":
      return open(result.entry.url, state)
    case "FerruneApp":
      return open(scopedLink(result.url, state.workspaceId ?? ""), state)
    case "ModProvider":
      return { _tag: "UseModProvider", profile: state.activeProfileId, id: result.id, action: result.action }
    case "ModView": {
      const { id, command } = result
      return { _tag: "OpenModCommand", profile: state.activeProfileId, id, command, detach: false }
    }
    case "ModCommand":
      return open(result.url, state)
    case "RunAction":
      return { _tag: "RunAction", id: result.action.id }
    default:
      return result satisfies never
  }
}
