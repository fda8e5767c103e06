import { setTimeout as wait } from "node:timers/promises"
import type { Protocol } from "devtools-protocol"
import { DevToolsError } from "../devtools.ts"
import type { HostDocument } from "../host/host-document.ts"
import type { ControlledFrame } from "../page/frames/controlled-frame.ts"
import type { NativePage } from "../page/page.ts"
import type { Loan as LoanOf } from "../shared/keyboard/kept-keys.ts"
import { type Press, sendMark } from "./given-keys.ts"
import { keyboardOf } from "./keyboard.ts"
import { frameAt, type Place, restOf, shownAt, whenMoved, whenPausing } from "./keyboard-place.ts"

/**
 * Input that a program sends to a page while its user is somewhere else in the window. Chromium gives the keyboard to the
 * page that is clicked, and every key to the document that has the keyboard, whichever page it was sent to. So the page
 * gets the keyboard for a moment. What the user types in that moment waits, wherever it arrives.
 */

/** A key or click that opens a dialog gets no answer while the dialog is open. */
const LENT_FOR_MS = 300
/** A question of the browser has the keyboard until it is answered. */
const PATIENCE_MS = 8_000
const RETRY_MS = 50
/** A page that has no time to answer has heard no keys either. */
const LETS_GO_WITHIN_MS = 100
const GOES_ON_WITHIN_MS = 100
/** By then a sentence has mostly ended. */
const RESTS_MS = 1_000
/** A program lets go of a key at once. */
const COMES_UP_WITHIN_MS = 50

/** One program at a time has the keyboard of a window. */
const turns = new WeakMap<HostDocument, Promise<unknown>>()

const inTurn = <Result>(host: HostDocument, work: () => Promise<Result>): Promise<Result> => {
  const result = (turns.get(host) ?? Promise.resolve()).then(work)
  turns.set(
    host,
    result.catch(() => {}),
  )
  return result
}

/** For what a program brings before the user: it would get the rest of their sentence. */
export const whenKeysRest = async (host: HostDocument): Promise<void> => {
  for (let missing = 0; ; await wait(missing)) {
    missing = RESTS_MS - ((await inTurn(host, () => restOf(host))) ?? RESTS_MS)
    if (missing <= 0) return
  }
}

/** Who takes part in a loan. */
interface Loan {
  readonly host: HostDocument
  /** The program's page, and the one around the user's keyboard. */
  readonly frames: ReadonlyArray<ControlledFrame>
  /** Where the user's keyboard was. */
  readonly home: Place | undefined
  readonly end: () => void
}

const bringBack = async ({ host, frames, home }: Loan): Promise<void> => {
  const name = await host.call("pages.returnKeyboard")
  const isShownAt = (place: Place | undefined) => shownAt(place)?.name === name
  const inner = isShownAt(home) && !frameAt(home)?.isRemoved ? frameAt(home) : undefined
  const isBack = (place: Place | undefined) =>
    home
      ? place !== undefined && isShownAt(place) && (!inner || frameAt(place) === inner)
      : shownAt(place) !== frames[0]
  const place = await whenMoved(host, isBack)
  const others = frames.flatMap(({ tree }) =>
    tree.all
      .filter((frame) => frame !== frameAt(place))
      .map((frame) => tree.ask(frame, "takeBack", undefined, LETS_GO_WITHIN_MS)),
  )
  await Promise.all([...others, place !== "Interface" && host.call("keyboard.takeBack")])
  const release = (isLast: boolean) =>
    typeof place === "object"
      ? place.page.frame?.tree.ask(place.frame, "releaseKeys", isLast, LENT_FOR_MS)
      : host.call("keyboard.releaseKeys", isLast)
  if (place) await keyboardOf(host).give(place === "Interface" ? place : place.page, async (isLast) => release(isLast))
}

interface Input {
  readonly page: NativePage
  /** Its code; none for a click. */
  readonly key?: string
  readonly modifiers?: number
  readonly isDown?: boolean
  /** The only one in the page that may hear the key: another may take the focus meanwhile. */
  readonly meant?: string | undefined
  readonly send: () => Promise<unknown>
}

/** Keys that went down in a page which still has the keyboard for them. */
const held = new Map<NativePage, { readonly key: string; readonly letGo: (sent: Promise<unknown>) => void }>()

const comesUp = async (page: NativePage, key: string): Promise<void> => {
  const sent = new Promise<unknown>((letGo) => held.set(page, { key, letGo }))
  await Promise.race([sent.catch(() => {}), wait(COMES_UP_WITHIN_MS)])
  held.delete(page)
}

/** When a page last gave the keyboard back. Text that a program types key by key waits only once. */
const returnedAt = new WeakMap<ControlledFrame, number>()

const begin = async (borrower: ControlledFrame, { page, key, meant }: Input): Promise<Loan | undefined> => {
  const isClick = key === undefined
  const isBehind = !page.isInSight
  const { host } = borrower
  const home = await whenPausing(host, performance.now() < (returnedAt.get(borrower) ?? 0) + GOES_ON_WITHIN_MS)
  const around = shownAt(home)
  if (!(await host.call("pages.keepKeyboard", { holder: around?.name }))) return undefined
  const end = keyboardOf(host).lend()
  const frames = around && around !== borrower ? [borrower, around] : [borrower]
  const told = frames.flatMap(({ tree }) =>
    tree.all.map((frame) => {
      const isForOther = meant !== undefined && frame.id !== meant
      const loan: LoanOf = { isClick, isBorrower: tree === borrower.tree, isForOther, isBehind }
      return tree.ask(frame, "lend", loan, LENT_FOR_MS)
    }),
  )
  await Promise.all(told)
  return { host, frames, home, end }
}

/** Whether the keyboard is in this page and nowhere else. */
const mayType = async (borrower: ControlledFrame): Promise<boolean> => {
  const isThere = (place: Place | undefined) => shownAt(place) === borrower
  return (await borrower.call("lendKeyboard")) && isThere(await whenMoved(borrower.host, isThere))
}

/** The page takes the next key with that code for the program's. */
const sendMarked = ({ host }: ControlledFrame, press: Press, send: Input["send"]): Promise<unknown> => {
  void sendMark(host.session, "Program", press)
  return send()
}

/** `begun` gets the answer while it is still on its way, or nothing when the keyboard can't be had. */
const lend = async (
  frame: ControlledFrame,
  input: Input,
  begun: (answer: Promise<unknown> | undefined) => void,
): Promise<void> => {
  const { page, key, modifiers = 0, isDown, send } = input
  const loan = await begin(frame, input)
  if (loan === undefined) return begun(undefined)
  try {
    if (key !== undefined && !(await mayType(frame))) return begun(undefined)
    const answer = key === undefined ? send() : sendMarked(frame, { code: key, modifiers, isUp: !isDown }, send)
    begun(answer)
    await Promise.race([answer.catch(() => {}), wait(LENT_FOR_MS)])
    if (key !== undefined && isDown) await comesUp(page, key)
  } finally {
    await bringBack(loan).finally(loan.end)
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

type KeyEvent = Partial<Pick<Protocol.Input.DispatchKeyEventRequest, "type" | "code" | "modifiers">> & {
  readonly frame?: string | undefined
}

export const pressKey = (
  page: NativePage,
  { type, code = "", modifiers = 0, frame: meant }: KeyEvent,
  send: Input["send"],
): Promise<unknown> => {
  const down = held.get(page)
  if (type !== "keyUp" || down?.key !== code || page.frame === undefined)
    return borrow({ page, key: code, modifiers, isDown: type?.endsWith("Down") === true, meant, send })
  held.delete(page)
  const sent = sendMarked(page.frame, { code, modifiers, isUp: true }, send)
  down.letGo(sent)
  return sent
}
