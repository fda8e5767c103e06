import { HELPER_COMMANDS, HELPER_ID, helperPage } from "../chromium/helper-extension.ts"
import type { DevTools, DevToolsSession } from "../devtools.ts"
import { unlessGone } from "../page/answers.ts"
import type { KeyPress } from "./shortcuts.ts"

/**
 * Between two documents of a page no script of ours hears a key, and Chromium acts on it: Control+W would close the whole
 * window. An extension's commands come before Chromium's own and before any document, hung ones too. So an extension takes
 * the keys that close and open windows, which no page may have anyway, and the one for the address: a page that took it
 * could draw a command bar of its own.
 */

const BINDING = "ferruneKey"
const HEARD_WITHIN_MS = 1_000
const isMac = process.platform === "darwin"

const settingOf = (keys: string): string =>
  isMac ? `mac:${keys.replace("Ctrl", "Command")}` : `${process.platform === "win32" ? "windows" : "linux"}:${keys}`

/** A manifest can't ask for Chromium's own keys, so they are set as if the user had chosen them. */
export const RESERVED_KEY_SETTINGS = Object.fromEntries(
  HELPER_COMMANDS.map((keys) => [settingOf(keys), { command_name: keys, extension: HELPER_ID, global: false }]),
)

const pressOf = (keys: string): KeyPress => {
  const key = keys.slice(-1)
  return { key, code: `Key${key}`, control: !isMac, meta: isMac, shift: keys.includes("Shift"), alt: false }
}

let listening: DevToolsSession | undefined

/** Settles when every reserved key that was pressed until now has been heard. */
export const reservedKeysHeard = async (): Promise<unknown> =>
  listening && unlessGone(listening.send("Runtime.evaluate", { expression: "0" }, { timeout: HEARD_WITHIN_MS }))

/** Until this has succeeded, and whenever the extension's page is gone, the keys reach the documents like all others. */
export const hearReservedKeys = async (
  devtools: DevTools,
  hear: (press: KeyPress, windowId: number | null) => void,
): Promise<void> => {
  const page = await helperPage(devtools)
  page.on("Runtime.bindingCalled", ({ payload }) => {
    const [keys, windowId] = JSON.parse(payload) as [string, number | null]
    hear(pressOf(keys), windowId)
  })
  await Promise.all([page.send("Runtime.enable"), page.send("Runtime.addBinding", { name: BINDING })])
  listening = page
}
