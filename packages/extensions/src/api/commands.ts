import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { ACTION_COMMAND } from "../extension/manifest/native-manifest.ts"
import type { ApiFunctions } from "./api.ts"

export interface Command {
  readonly name: string
  readonly description: string
  /** As in menus, such as "Ctrl+Shift+Y"; empty when it has no keys. */
  readonly shortcut: string
}

const PLATFORM = process.platform === "darwin" ? "mac" : process.platform === "win32" ? "windows" : "linux"

const keysOf = (suggested: string | Readonly<Record<string, string>> | undefined): string => {
  const keys = typeof suggested === "string" ? suggested : (suggested?.[PLATFORM] ?? suggested?.default ?? "")
  return PLATFORM === "mac" ? keys.replace(/\bCtrl\b/, "Command").replace("MacCtrl", "Ctrl") : keys
}

/** The keys that Chromium gave, to whichever profile's copy: they work for the one on screen. */
const given = new Set<string>()
const keyOf = ({ id }: LoadedExtension, name: string): string => `${id} ${name}`

const commandsOf = (extension: LoadedExtension): ReadonlyArray<Command> =>
  Object.entries(extension.manifest.commands ?? {}).map(([name, { description = "", suggested_key }]) => ({
    name,
    description: extension.text(description),
    shortcut: given.has(keyOf(extension, name)) ? keysOf(suggested_key) : "",
  }))

export const commandsApi = (press: (id: string, command: string) => void): ApiFunctions => ({
  "commands.getAll": ({ extension }) => commandsOf(extension),
  "commands.given": ({ extension, isWorker }, names: ReadonlyArray<string>) => {
    if (!isWorker) return
    for (const name of names) given.add(keyOf(extension, name === ACTION_COMMAND ? "_execute_action" : name))
  },
  /** Chromium gave the keys to this copy of the extension. Its pages may tell of a click, which is no such key. */
  "commands.pressed": ({ extension, isWorker }, command: string) => {
    const isKnown = command === ACTION_COMMAND || Object.hasOwn(extension.manifest.commands ?? {}, command)
    if (isKnown && isWorker) press(extension.id, command)
  },
  "commands.turned": ({ extension, isWorker }, mark: string) => {
    if (isWorker) extension.caughtUp(mark)
  },
})
