import { setTimeout as wait } from "node:timers/promises"
import { DevToolsError } from "../devtools.ts"
import type { HostDocument } from "../host/host-document.ts"
import { sendKey } from "../window/send-key.ts"
import type { ControlledFrame } from "./controlled-frame.ts"
import type { NativePage } from "./page.ts"
import type { HeldKey } from "./scripts/keys.ts"

/**
 * Input that a program sends to a page while its user is somewhere else in the window. Chromium gives the keyboard to the
 * page that is clicked, and every key to whoever has the keyboard, whichever page it was sent to. So the page gets the
 * keyboard for a moment, and what the user types in that moment is taken back with it.
 */

/** A key or click that opens a dialog gets no answer while the dialog is open. */
const LENT_FOR_MS = 300
/** A question of the browser has the keyboard until it is answered. */
const PATIENCE_MS = 8_000
const RETRY_MS = 50

/** One program at a time has the keyboard of a window. */
const turns = new WeakMap<HostDocument, Promise<unknown>>()

const followStrays = (host: HostDocument): Promise<void> => {
  host.on<HeldKey>("keyboard.stray", (key) => void inTurn(host, () => typeAgain(host, [key])))
  return Promise.resolve()
}

const inTurn = <Result>(host: HostDocument, work: () => Promise<Result>): Promise<Result> => {
  const result = (turns.get(host) ?? followStrays(host)).then(work)
  turns.set(
    host,
    result.catch(() => {}),
  )
  return result
}

const keep = (page: NativePage, { host }: ControlledFrame): Promise<void> => {
  const holder = page.pages.all.find((other) => other !== page && other.view.isFocused && other.frame?.host === host)
  return host.call("pages.keepKeyboard", {
    holder: holder?.frame?.name,
    isWindowFocused: page.view.window?.hasFocus === true,
  })
}

/** Sends what the user typed meanwhile to where the keyboard is. */
const typeAgain = async ({ session }: HostDocument, keys: ReadonlyArray<HeldKey>): Promise<void> => {
  for (const key of keys) {
    const isText = [...key.key].length === 1 && !key.control && !key.meta
    await sendKey(session, key, isText ? "keyDown" : "rawKeyDown", isText ? key.key : "")
    await sendKey(session, key, "keyUp")
  }
}

const giveBack = async ({ host, tree }: ControlledFrame): Promise<void> => {
  await host.call("pages.returnKeyboard")
  const kept = tree.all.map(async (frame): Promise<ReadonlyArray<HeldKey>> => {
    const keys = await tree.ask(frame, "takeBack", undefined, LENT_FOR_MS)
    return typeof keys === "string" ? JSON.parse(keys) : []
  })
  await typeAgain(host, (await Promise.all(kept)).flat())
}

interface Loan {
  readonly page: NativePage
  /** The program's own key. */
  readonly expected: string | null
  readonly send: () => Promise<unknown>
}

/** `begun` gets the answer while it is still on its way, or nothing when the keyboard can't be had. */
const lend = async (
  frame: ControlledFrame,
  { page, expected, send }: Loan,
  begun: (answer: Promise<unknown> | undefined) => void,
): Promise<void> => {
  for (const inner of frame.tree.all) frame.tree.send(inner, "lend", expected)
  await keep(page, frame)
  try {
    if (expected !== null && !(await frame.call<boolean>("lendKeyboard"))) return begun(undefined)
    const answer = send()
    begun(answer)
    await Promise.race([answer.catch(() => {}), wait(LENT_FOR_MS)])
  } finally {
    await giveBack(frame)
  }
}

const borrow = async (loan: Loan): Promise<unknown> => {
  const frame = await loan.page.opened()
  for (let waited = 0; waited < PATIENCE_MS; waited += RETRY_MS) {
    const answer = await new Promise<{ readonly answer: Promise<unknown> | undefined }>((resolve, reject) => {
      inTurn(frame.host, () => lend(frame, loan, (answer) => resolve({ answer }))).catch(reject)
    })
    if (answer.answer !== undefined) return answer.answer
    await wait(RETRY_MS)
  }
  throw new DevToolsError("Input", "Refused", "The browser is asking its user something")
}

export const pressMouse = (page: NativePage, send: () => Promise<unknown>): Promise<unknown> =>
  borrow({ page, expected: null, send })

export const pressKey = (
  page: NativePage,
  { code, key }: { readonly code?: string; readonly key?: string },
  send: () => Promise<unknown>,
): Promise<unknown> => borrow({ page, expected: code || key || "", send })
