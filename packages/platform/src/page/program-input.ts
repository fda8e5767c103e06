import { setTimeout as wait } from "node:timers/promises"
import { DevToolsError } from "../devtools.ts"
import type { KeyboardHolder } from "../host/document/pages.ts"
import { PROBE_CODE } from "../host/document/probe-key.ts"
import type { HostDocument } from "../host/host-document.ts"
import { sendKey } from "../window/send-key.ts"
import type { ControlledFrame } from "./controlled-frame.ts"
import { noteFocus } from "./focused-frames.ts"
import type { NativePage } from "./page.ts"
import { typeIntoPage } from "./page-keys.ts"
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
const MOVES_WITHIN_MS = 500
const LATE_MS = 2_000
/** A page asks as soon as it has the keyboard back. */
const CLAIMED_WITHIN_MS = 100

/** The first of the characters that no keyboard has either. */
const PRIVATE_USE = 0xe000
const PROBE = {
  key: "",
  code: "",
  keyCode: PROBE_CODE,
  control: false,
  shift: false,
  alt: false,
  meta: false,
  location: 0,
  isRepeat: false,
}

/** One program at a time has the keyboard of a window. */
const turns = new WeakMap<HostDocument, Promise<unknown>>()

const followStrays = (host: HostDocument): Promise<void> => {
  host.on<HeldKey>("keyboard.stray", (key) => typeAgain(host, key))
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

/** Another page that has the keyboard in one of its frames. */
interface Holder {
  readonly page: NativePage
  readonly frame: ControlledFrame
  readonly returnFocus: () => Promise<void>
}

const keep = async (page: NativePage, { host }: ControlledFrame): Promise<Holder | undefined> => {
  const holder = page.pages.all.find((other) => other !== page && other.view.isFocused && other.frame?.host === host)
  const frame = holder?.frame
  const returnFocus = frame && (await noteFocus(frame.tree))
  const isWindowFocused = page.view.window?.hasFocus === true
  await host.call("pages.keepKeyboard", { holder: frame?.name, isWindowFocused })
  return holder && returnFocus && { page: holder, frame, returnFocus }
}

/** What the user typed while a program had the keyboard. */
const strays = new WeakMap<HostDocument, Array<HeldKey>>()
const loans = new WeakMap<HostDocument, Promise<unknown>>()

const takeStrays = (host: HostDocument): ReadonlyArray<HeldKey> => {
  const keys = strays.get(host) ?? []
  strays.delete(host)
  return keys
}

const typeNow = (host: HostDocument, keys: ReadonlyArray<HeldKey>): void =>
  typeIntoPage(
    host.session,
    keys.map(({ time: _, ...key }) => key),
  )

/** Sends a key that the user typed meanwhile to where the keyboard is afterwards, unless somebody there asks for it. */
const typeAgain = (host: HostDocument, key: HeldKey): void => {
  const waiting = strays.get(host)
  if (waiting) return void waiting.push(key)
  strays.set(host, [key])
  void inTurn(host, async () => {
    await wait(CLAIMED_WITHIN_MS)
    typeNow(host, takeStrays(host))
  })
}

/** Until when a page may have the user's keys. */
const borrowers = new WeakMap<NativePage, number>()

/** The page says that this key was typed there while it had the keyboard for a program. */
export const typeElsewhere = (page: NativePage, key: HeldKey): void => {
  if (page.frame && performance.now() < (borrowers.get(page) ?? 0)) typeAgain(page.frame.host, key)
}

/** For a page that has the keyboard back: what comes before the keys that it has heard since. */
export const typedBefore = async (page: NativePage): Promise<ReadonlyArray<HeldKey>> => {
  const host = page.frame?.host
  if (host === undefined || !page.view.isFocused) return []
  await loans.get(host)
  return takeStrays(host)
}

const isLastProbe = async (host: HostDocument, frame: ControlledFrame | undefined, key: string): Promise<boolean> => {
  if (frame === undefined) return (await host.call<string>("pages.lastProbe")) === key
  const { tree } = frame
  const heard = tree.all.map(async (inner) => {
    if ((await tree.ask(inner, "lastProbe", undefined, LENT_FOR_MS)) !== key) throw new Error("Not here")
  })
  return Promise.any(heard).then(
    () => true,
    () => false,
  )
}

let probes = 0

/**
 * Waits until the keyboard is at a page, or at the interface. Chromium moves it late and tells nobody: only a key shows where
 * the next one goes.
 */
const reaches = async (host: HostDocument, frame: ControlledFrame | undefined): Promise<boolean> => {
  const deadline = performance.now() + MOVES_WITHIN_MS
  do {
    const key = String.fromCodePoint(PRIVATE_USE + (probes++ % 4_096))
    await Promise.race([sendKey(host.session, { ...PROBE, key }, "keyUp"), wait(LENT_FOR_MS)])
    if (await isLastProbe(host, frame, key)) return true
  } while (performance.now() < deadline)
  return false
}

/** Settles when all frames know. */
const tell = ({ tree }: ControlledFrame, channel: "lend" | "takeBack", expected?: string | null): Promise<unknown> =>
  Promise.all(tree.all.map((inner) => tree.ask(inner, channel, expected, LENT_FOR_MS)))

const beginTaking = (page: NativePage, frame: ControlledFrame, expected: string | null): Promise<unknown> => {
  borrowers.set(page, Number.POSITIVE_INFINITY)
  return tell(frame, "lend", expected)
}

const endTaking = (page: NativePage, frame: ControlledFrame): Promise<unknown> => {
  borrowers.set(page, performance.now() + LATE_MS)
  return tell(frame, "takeBack")
}

const giveBack = async (page: NativePage, frame: ControlledFrame, last: Holder | undefined): Promise<void> => {
  const { host } = frame
  const returnOwnFocus = await noteFocus(frame.tree)
  // On its way to the frame the keyboard comes by the page around it.
  if (last) await beginTaking(last.page, last.frame, null)
  await host.call("pages.returnKeyboard")
  const holder = await host.call<KeyboardHolder>("pages.keyboardHolder")
  const name = typeof holder === "object" ? holder.frame : undefined
  await reaches(host, page.pages.all.find((other) => other.frame?.host === host && other.frame.name === name)?.frame)
  if (name === frame.name) await returnOwnFocus?.()
  else if (name === last?.frame.name) await last?.returnFocus()
  await host.call("pages.settleKeyboard")
  await endTaking(page, frame)
  if (last) await endTaking(last.page, last.frame)
  // A page asks by itself.
  const typed = name === undefined ? takeStrays(host) : []
  if (!(await host.call<boolean>("typing.goOn", typed))) typeNow(host, typed)
}

interface Loan {
  readonly page: NativePage
  /** The program's own key. */
  readonly expected: string | null
  readonly send: () => Promise<unknown>
}

const mayType = async (frame: ControlledFrame): Promise<boolean> => {
  const returnFocus = await noteFocus(frame.tree)
  if (!((await frame.call<boolean>("lendKeyboard")) && (await reaches(frame.host, frame)))) return false
  await returnFocus?.()
  return true
}

/** `begun` gets the answer while it is still on its way, or nothing when the keyboard can't be had. */
const lend = async (
  frame: ControlledFrame,
  { page, expected, send }: Loan,
  begun: (answer: Promise<unknown> | undefined) => void,
): Promise<void> => {
  // What the user types for a field that is just opening comes first.
  if (await frame.host.call<boolean>("typing.isAwaited")) return begun(undefined)
  await beginTaking(page, frame, expected)
  const holder = await keep(page, frame)
  try {
    if (expected !== null && !(await mayType(frame))) return begun(undefined)
    const answer = send()
    begun(answer)
    await Promise.race([answer.catch(() => {}), wait(LENT_FOR_MS)])
  } finally {
    await giveBack(page, frame, holder)
  }
}

const siteOf = ({ url }: NativePage): string | undefined => URL.parse(url)?.origin

const borrow = async (loan: Loan): Promise<unknown> => {
  const frame = await loan.page.opened()
  const site = siteOf(loan.page)
  for (let waited = 0; waited < PATIENCE_MS; waited += RETRY_MS) {
    if (siteOf(loan.page) !== site) throw new DevToolsError("Input", "Refused", "The page went to another site")
    const answer = await new Promise<{ readonly answer: Promise<unknown> | undefined }>((resolve, reject) => {
      const begin = () => {
        const lent = lend(frame, loan, (answer) => resolve({ answer }))
        loans.set(
          frame.host,
          lent.catch(() => {}),
        )
        return lent
      }
      inTurn(frame.host, begin).catch(reject)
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
