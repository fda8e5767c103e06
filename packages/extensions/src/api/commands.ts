/*
 * Lists the commands in an extension's manifest, with a shortcut only for those whose keys were
 * given to it.
 */
import { ACTION_COMMAND, type CommandKeys } from "../extension/command-keys.ts"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { ApiFunctions } from "./api.ts"

export interface Command {
  readonly name: string
  readonly description: string
  /** As in menus, such as "Ctrl+Shift+Y"; empty when it has no keys. */
  readonly shortcut: string
}

const PLATFORM = process.platform === "darwin" ? "mac" : process.platform === "win32" ? "windows" : "linux"

const keysOf = (suggested: string | Readonly<Record<string, string>> | undefined): string => {
  // A plain string holds for all platforms; otherwise the platform's own entry goes before the
  // default.
  const keys = typeof suggested === "string" ? suggested : (suggested?.[PLATFORM] ?? suggested?.default ?? "")
  // On a Mac, "Ctrl+K" becomes "Command+K" and "MacCtrl+K" becomes "Ctrl+K". The order matters, as
  // the Ctrl made from MacCtrl would otherwise turn into Command.
  return PLATFORM === "mac" ? keys.replace(/\bCtrl\b/, "Command").replace("MacCtrl", "Ctrl") : keys
}

const commandsOf = (extension: LoadedExtension, given: ReadonlyArray<string>): ReadonlyArray<Command> =>
  Object.entries(extension.manifest.commands ?? {}).map(([name, { description = "", suggested_key }]) => ({
    name,
    description: extension.text(description),
    shortcut: given.includes(name === "_execute_action" ? ACTION_COMMAND : name) ? keysOf(suggested_key) : "",
  }))

export const commandsApi = (keys: CommandKeys): ApiFunctions => ({
  "commands.getAll": async ({ extension }) => commandsOf(extension, await keys.given(extension.id)),
})
