import { helper } from "../chromium/helper-extension.ts"
import type { DevTools, DevToolsSession } from "../devtools.ts"
import type { HeldKey, KeyPress } from "../shared/keyboard/pressed-key.ts"
import { RESERVED_LETTERS, TAKEN_KEYS } from "../shared/keyboard/taken-keys.ts"
import { unlessGone } from "../unless-gone.ts"
import { sendKey } from "./send-key.ts"
import { keysOf } from "./shortcuts.ts"

/**
 * Between two documents of a page, and while it hangs, no script of ours hears a key. An extension's commands come before
 * Chromium's own and before any document. So an extension takes the application's keys, as far as a command can name them,
 * and documents are sent those that they may use. It takes no digits: on a French keyboard the minus would become a 6.
 */

const BINDING = "ferruneKey"
const HEARD_WITHIN_MS = 1_000
const isMac = process.platform === "darwin"

const NAMED: Record<string, readonly [key: string, code: string, keyCode: number]> = {
  Tab: ["Tab", "Tab", 9],
  Left: ["ArrowLeft", "ArrowLeft", 37],
  Right: ["ArrowRight", "ArrowRight", 39],
  Comma: [",", "Comma", 188],
}

/** No document may have these. */
export const isReserved = (press: KeyPress): boolean =>
  press.key === "F11" || ((press.control || press.meta) && keysOf(press).some((key) => RESERVED_LETTERS.includes(key)))

const settingOf = (keys: string): string =>
  isMac ? `mac:${keys.replace("Ctrl", "Command")}` : `${process.platform === "win32" ? "windows" : "linux"}:${keys}`

/** On a Mac, Command with Tab is the system's, and Option with an arrow moves by words. */
const COMMANDS = Object.keys(TAKEN_KEYS).filter((keys) => !isMac || !/Tab|Alt/.test(keys))

/** A manifest can't ask for Chromium's own keys, so they are set as if the user had chosen them. */
export const TAKEN_KEY_SETTINGS = Object.fromEntries(
  COMMANDS.map((keys) => [settingOf(keys), { command_name: keys, extension: helper.id, global: false }]),
)

const keyOf = (keys: string, time: number): HeldKey => {
  const names = keys.split("+")
  const name = names.at(-1) ?? ""
  const [shift, alt, command] = [names.includes("Shift"), names.includes("Alt"), names.includes("Ctrl")]
  const [key, code, keyCode] = NAMED[name] ?? [shift ? name : name.toLowerCase(), `Key${name}`, name.charCodeAt(0)]
  const modifiers = { control: command && !isMac, meta: command && isMac, shift, alt }
  return { key, code, keyCode, ...modifiers, location: 0, isRepeat: false, time }
}

let listening: DevToolsSession | undefined

/** Settles when every taken key that was pressed until now has been heard. */
export const takenKeysHeard = async (): Promise<unknown> =>
  listening && unlessGone(listening.send("Runtime.evaluate", { expression: "0" }, { timeout: HEARD_WITHIN_MS }))

/** Until this has succeeded, and whenever the extension's page is gone, the keys reach the documents like all others. */
export const hearTakenKeys = async (
  devtools: DevTools,
  hear: (key: HeldKey, windowId: number | null) => void,
): Promise<DevToolsSession> => {
  const page = await helper.page(devtools)
  page.on("Runtime.bindingCalled", ({ name, payload }) => {
    if (name !== BINDING) return
    const [keys, time, windowId] = JSON.parse(payload) as [string, number, number | null]
    hear(keyOf(keys, time), windowId)
  })
  await Promise.all([page.send("Runtime.enable"), page.send("Runtime.addBinding", { name: BINDING })])
  listening = page
  return page
}

/** The extension takes its keys in their windows too, and can't tell in which. */
export const giveToDeveloperTools = async (devtools: DevTools, key: HeldKey): Promise<void> => {
  const { browser } = devtools
  const { targetInfos } = await browser.send("Target.getTargets")
  for (const { targetId } of targetInfos.filter(({ url }) => url.startsWith("devtools:"))) {
    const tools = await devtools.attach(targetId)
    const { result } = await tools.send("Runtime.evaluate", { expression: "document.hasFocus()" })
    if (result.value && key.code === "KeyW") return void (await browser.send("Target.closeTarget", { targetId }))
    if (result.value) await sendKey(tools, key)
    await tools.detach()
  }
}
