import { setTimeout as wait } from "node:timers/promises"
import type { Protocol } from "devtools-protocol"
import { DevToolsError } from "../devtools.ts"
import type { HostDocument } from "../host/host-document.ts"
import type { ControlledFrame } from "../page/frames/controlled-frame.ts"
import type { NativePage } from "../page/page.ts"
import type { CollectedKey, HeardProbe, ProgramKey } from "./document/collected-keys.ts"
import { frameAt, hearProbe, type Place, shownAt, whenMoved, whenPausing } from "./keyboard-place.ts"
import { pressAgain } from "./page-keys.ts"
import { sendKey } from "./send-key.ts"

/**
 * Input that a program sends to a page while its user is somewhere else in the window. Chromium gives the keyboard to the
 * page that is clicked, and every key to whoever has the keyboard, whichever page it was sent to. So the page gets the
 * keyboard for a moment. What the user types in that moment is collected wherever it arrives, and typed again in its order
 * before anything newer gets through.
 */

/** A key or click that opens a dialog gets no answer while the dialog is open. */
const LENT_FOR_MS = 300
/** A question of the browser has the keyboard until it is answered. */
const PATIENCE_MS = 8_000
const RETRY_MS = 50
/** A page that has no time to answer has heard no keys either. */
const LETS_GO_WITHIN_MS = 100
const LATE_MS = 2_000
const GOES_ON_WITHIN_MS = 100
/** A program lets go of a key at once. */
const COMES_UP_WITHIN_MS = 50

/** One program at a time has the keyboard of a window. */
const turns = new WeakMap<HostDocument, Promise<unknown>>()

const followStrays = (host: HostDocument): Promise<void> => {
  host.on<CollectedKey>("keyboard.stray", (key) => typeElsewhere(host, key))
  host.on<HeardProbe>("keyboard.probe", (probe) => hearProbe(probe, "Interface"))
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

/** What the user types while a program has the keyboard. */
const collected = new WeakMap<HostDocument, Array<CollectedKey>>()

const typeNow = (host: HostDocument, keys: ReadonlyArray<CollectedKey>): Promise<unknown> =>
  Promise.all(keys.map((key) => (key.isUp ? sendKey(host.session, key, "keyUp") : pressAgain(host.session, key))))

const typeElsewhere = (host: HostDocument, key: CollectedKey): void => {
  const keys = collected.get(host)
  if (keys) keys.push(key)
  else void typeNow(host, [key])
}

/** Until when a page may tell of keys that belong elsewhere: otherwise it could type there what it likes. */
const collecting = new WeakMap<ControlledFrame, number>()

/** The page tells that this key was typed there while a program had the keyboard. */
export const takeStray = ({ frame }: NativePage, key: CollectedKey): void => {
  if (frame && performance.now() < (collecting.get(frame) ?? 0)) typeElsewhere(frame.host, key)
}

/** Who takes part in a loan. */
interface Loan {
  readonly host: HostDocument
  /** The program's page, and the one around the user's keyboard. */
  readonly frames: ReadonlyArray<ControlledFrame>
  readonly key: ProgramKey | undefined
  /** Where the user's keyboard was. */
  readonly home: Place | undefined
}

/** The interface never hangs, however long it takes on a busy machine. */
const ask = (host: HostDocument, place: Place, channel: string, payload?: unknown): Promise<unknown> =>
  place === "Interface"
    ? host.call(`keyboard.${channel}`, payload)
    : Promise.resolve(place.page.frame?.tree.ask(place.frame, channel, payload, LENT_FOR_MS))

/** Types what was collected, until nothing more comes that would have to wait for it. */
const typeCollected = async (host: HostDocument, place: Place): Promise<void> => {
  do {
    const keys = collected.get(host)?.splice(0) ?? []
    if (keys.length === 0) continue
    keys.sort((one, other) => one.time - other.time)
    await ask(host, place, "expectKeys", keys)
    await Promise.race([typeNow(host, keys), wait(LENT_FOR_MS)])
  } while ((await ask(host, place, "releaseKeys")) === false)
}

const bringBack = async ({ host, frames, home }: Loan): Promise<void> => {
  const name = await host.call<string | undefined>("pages.returnKeyboard")
  const shown = frames.find((frame) => frame.name === name)
  const inner = shownAt(home) === shown && !frameAt(home)?.isRemoved ? frameAt(home) : undefined
  const isBack = (place: Place | undefined) =>
    home
      ? place !== undefined && shownAt(place) === shown && (!inner || frameAt(place) === inner)
      : shownAt(place) !== frames[0]
  const place = await whenMoved(host, isBack)
  const others = frames.flatMap(({ tree }) =>
    tree.all
      .filter((frame) => frame !== frameAt(place))
      .map((frame) => tree.ask(frame, "takeBack", undefined, LETS_GO_WITHIN_MS)),
  )
  await Promise.all([...others, place !== "Interface" && host.call("keyboard.takeBack")])
  if (place) await typeCollected(host, place)
}

const giveBack = async (loan: Loan): Promise<void> => {
  const { host, frames } = loan
  try {
    await bringBack(loan)
  } finally {
    for (const frame of frames) collecting.set(frame, performance.now() + LATE_MS)
    const late = collected.get(host) ?? []
    collected.delete(host)
    void typeNow(host, late)
  }
}

interface Input {
  readonly page: NativePage
  /** None for a click. */
  readonly key?: Omit<ProgramKey, "time">
  readonly isDown?: boolean
  /** Gets the time that the key has to carry. */
  readonly send: (timestamp: number) => Promise<unknown>
}

/** Keys that went down in a page which still has the keyboard for them. */
const held = new Map<NativePage, { readonly key: ProgramKey; readonly letGo: (sent: Promise<unknown>) => void }>()

const comesUp = async (page: NativePage, key: ProgramKey): Promise<void> => {
  const sent = new Promise<unknown>((letGo) => held.set(page, { key, letGo }))
  await Promise.race([sent.catch(() => {}), wait(COMES_UP_WITHIN_MS)])
  held.delete(page)
}

/** When a page last gave the keyboard back. Text that a program types key by key waits only once. */
const returnedAt = new WeakMap<ControlledFrame, number>()

const begin = async (borrower: ControlledFrame, pressed: Input["key"]): Promise<Loan | undefined> => {
  const { host } = borrower
  const home = await whenPausing(host, performance.now() < (returnedAt.get(borrower) ?? 0) + GOES_ON_WITHIN_MS)
  const key = pressed && { ...pressed, time: Date.now() }
  const around = shownAt(home)
  if (!(await host.call<boolean>("pages.keepKeyboard", { holder: around?.name, key }))) return undefined
  collected.set(host, [])
  const frames = around && around !== borrower ? [borrower, around] : [borrower]
  for (const frame of frames) collecting.set(frame, Number.POSITIVE_INFINITY)
  const told = frames.flatMap(({ tree }) =>
    tree.all.map((frame) => tree.ask(frame, "lend", { key, isBorrower: tree === borrower.tree }, LENT_FOR_MS)),
  )
  await Promise.all(told)
  return { host, frames, key, home }
}

/** Whether the keyboard is in this page and nowhere else. */
const mayType = async (borrower: ControlledFrame): Promise<boolean> => {
  const isThere = (place: Place | undefined) => shownAt(place) === borrower
  return (await borrower.call<boolean>("lendKeyboard")) && isThere(await whenMoved(borrower.host, isThere))
}

/** `begun` gets the answer while it is still on its way, or nothing when the keyboard can't be had. */
const lend = async (
  frame: ControlledFrame,
  input: Input,
  begun: (answer: Promise<unknown> | undefined) => void,
): Promise<void> => {
  const loan = await begin(frame, input.key)
  if (loan === undefined) return begun(undefined)
  try {
    const { key } = loan
    if (key && !(await mayType(frame))) return begun(undefined)
    const answer = input.send((key?.time ?? Date.now()) / 1000)
    begun(answer)
    await Promise.race([answer.catch(() => {}), wait(LENT_FOR_MS)])
    if (key && input.isDown) await comesUp(input.page, key)
  } finally {
    await giveBack(loan)
    returnedAt.set(frame, performance.now())
  }
}

const siteOf = ({ url }: NativePage): string | undefined => URL.parse(url)?.origin

const borrow = async (input: Input): Promise<unknown> => {
  const frame = await input.page.opened()
  const site = siteOf(input.page)
  for (let waited = 0; waited < PATIENCE_MS; waited += RETRY_MS) {
    if (siteOf(input.page) !== site) throw new DevToolsError("Input", "Refused", "The page went to another site")
    const answer = await new Promise<{ readonly answer: Promise<unknown> | undefined }>((resolve, reject) => {
      inTurn(frame.host, () => lend(frame, input, (answer) => resolve({ answer }))).catch(reject)
    })
    if (answer.answer !== undefined) return answer.answer
    await wait(RETRY_MS)
  }
  throw new DevToolsError("Input", "Refused", "The browser is asking its user something")
}

export const pressMouse = (page: NativePage, send: Input["send"]): Promise<unknown> => borrow({ page, send })

type KeyEvent = Partial<Pick<Protocol.Input.DispatchKeyEventRequest, "type" | "code" | "key">>

export const pressKey = (
  page: NativePage,
  { type, code = "", key = "" }: KeyEvent,
  send: Input["send"],
): Promise<unknown> => {
  const down = held.get(page)
  if (type === "keyUp" && down?.key.code === code && down.key.key === key) {
    held.delete(page)
    const sent = send(down.key.time / 1000)
    down.letGo(sent)
    return sent
  }
  return borrow({ page, key: { code, key }, isDown: type?.endsWith("Down") === true, send })
}
