/*
 * Turns what happens in the browser into small named events with flat attributes. Each builder
 * picks its fields by hand: counts, switches, tags and fixed choices, but no titles or addresses.
 * Commands are filtered by `COUNTED` first, and `commandDetail` then adds the few fields that may
 * be told. Text from outside the program's own vocabulary goes through `word`.
 */
import type { ActionId, BrowserState, ShellCommand } from "@ferrune/protocol"
import type { ActionSource } from "../../core/commands/actions/handlers.ts"
import { COUNTED } from "./counted-commands.ts"

type Attribute = string | number | boolean

/** What happened, without anything that the user typed, saw or named. */
export interface UsageEvent {
  readonly name: string
  readonly attributes: Readonly<Record<string, Attribute>>
}

const MAX_WORD = 64

/**
 * Keeps letters, digits, underscore, dot, plus and minus, and turns every other run into one
 * underscore: "a: b" becomes "a_b". The cut to 64 comes last, so it applies to the finished word.
 */
export const word = (text: string): string => text.replace(/[^\w.+-]+/g, "_").slice(0, MAX_WORD)

export const launchUsage = (state: BrowserState): UsageEvent => {
  // Compares the zone exactly, so a tab in any other zone is in none of the three counts.
  const countIn = (zone: string) => state.tabs.filter((tab) => tab.zone === zone).length
  return {
    name: "app_launched",
    attributes: {
      profiles: state.profiles.length,
      favorites: countIn("Favorite"),
      pinned: countIn("Pinned"),
      today: countIn("Today"),
      folders: state.folders.length,
      live_folders: state.liveFolders.length,
      extensions: state.extensions.length,
      themes: state.themes.length,
      address_bar: state.addressBar,
      sidebar_visible: state.sidebarVisible,
      default_browser: state.defaultBrowser,
      agent_control: state.agent.enabled,
    },
  }
}

/**
 * A list of what may leave, not of what must stay. A command without a case here tells only its
 * tag, so a new field of a command stays private until someone adds it.
 */
const commandDetail = (command: ShellCommand): UsageEvent["attributes"] => {
  switch (command._tag) {
    case "MoveTab":
      return { zone: command.zone }
    case "OpenPalette":
    case "SetThemeMode":
    case "SetMemorySaver":
      return { mode: command.mode }
    case "SetSitePermission":
      return { permission: command.permission, setting: command.setting }
    case "AnswerPermissionPrompt":
      return { answer: command.answer }
    case "ControlMedia":
      return { action: command.action }
    case "ZoomSite":
      return { direction: command.direction }
    case "SetArchiveAfter":
      return { after: command.after }
    case "SplitWithTab":
      return { side: command.side }
    // A template of the user's own may name a place that only they know.
    case "SetSearchEngine":
      return { engine: command.engine._tag }
    case "ClearBrowsingData":
      return { range: command.data.range }
    case "SetAppIcon":
      return { icon: command.icon }
    case "ShowAppMenu":
      // The menu is optional in the command; a missing one is told as "All", which keeps the
      // attribute present.
      return { menu: command.menu ?? "All" }
    default:
      return {}
  }
}

/** Nothing for a command that isn't counted. */
export const commandUsage = (command: ShellCommand): UsageEvent | undefined =>
  COUNTED[command._tag]
    ? { name: "command_used", attributes: { command: command._tag, ...commandDetail(command) } }
    : undefined

export const actionUsage = (action: ActionId, from: ActionSource): UsageEvent => ({
  name: "action_used",
  attributes: { action, from },
})

/**
 * Both texts come from the caller as free strings, so they are reduced to one short word each;
 * "GPU process" becomes "GPU_process".
 */
export const processGoneUsage = (process: string, reason: string): UsageEvent => ({
  name: "process_gone",
  attributes: { process: word(process), reason: word(reason) },
})
