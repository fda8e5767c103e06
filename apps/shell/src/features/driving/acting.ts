import { type ControlError, fail, parseChord } from "@ferrune/control"
import type { TabId } from "@ferrune/protocol"
import { Effect, Schedule } from "effect"
import type { Choosers } from "./choosers.ts"
import { type Frames, untilDialog } from "./frames.ts"
import { inTime } from "./in-time.ts"
import { Corner, FocusedElement, Ok, Point } from "./page-answers.ts"
import { send } from "./protocol.ts"
import type { DriverFrame, Tabs } from "./tabs.ts"

const ACTIONABLE_TIMEOUT_MS = 5_000
const ACTIONABLE_RETRY_MS = 100
const SCROLLED_WITHIN_MS = 50
const DRAWN_WITHIN_MS = 1_000
/** A page may scroll back. */
const LOCATE_TRIES = 5

/** Some things never rest. */
const FOLLOW_TRIES = 30
/** Buttons often rise a little under the mouse. */
const STEADY_PIXELS = 3
/** What has only begun to move is farther away then. Without this pause the tries would be over before the way is. */
const BEGINS_WITHIN_MS = 100

/** From a wheel that turns without end a page never comes back: it takes no further input. */
const FARTHEST = 1e9
const within = (distance: number): number => Math.min(FARTHEST, Math.max(-FARTHEST, distance))

const KEYS: Readonly<Record<string, string>> = { "\n": "Enter", "\t": "Tab" }
const keyFor = (character: string): string =>
  KEYS[character] ?? (/[A-Z]/.test(character) ? `Shift+${character}` : character)

interface Position {
  readonly x: number
  readonly y: number
}

/** Where an element is: in its frame's window, and in the page's. */
interface Place {
  readonly frame: DriverFrame
  readonly start: Position & { readonly corner: Position }
  readonly point: Position
}

/** Where keys and text go. A page may move it at any time, also into another site's frame. */
export interface Focus {
  readonly frame: DriverFrame
  readonly document: object | undefined
  /** It is a password or card field. */
  readonly sensitive: boolean
  readonly takes: (typeof FocusedElement.Type)["takes"]
}

const MOVED = fail("NotActionable", "The focus has moved: look at the page")

export type MouseButton = "left" | "right" | "middle"
export type Acting = ReturnType<typeof makeActing>

const idsAround = ({ id, parent }: DriverFrame): ReadonlyArray<string> =>
  parent === null ? [id] : [id, ...idsAround(parent.frame)]

/** An element that can't take the action yet may soon. */
export const whenActionable = <Value>(attempt: Effect.Effect<Value, ControlError>) =>
  Effect.retry(attempt, {
    times: ACTIONABLE_TIMEOUT_MS / ACTIONABLE_RETRY_MS,
    schedule: Schedule.spaced(ACTIONABLE_RETRY_MS),
    while: ({ reason }) => reason === "NotActionable",
  })

/** Acts on pages as a person does, with the mouse and the keyboard. */
export const makeActing = (tabs: Tabs, frames: Frames, { holdChoosers }: Choosers) => {
  const hasDialog = (tab: TabId) => Effect.map(tabs.controlOf(tab), ({ dialog }) => dialog !== null)

  /** Input that opens a dialog gets no answer while the dialog is open. */
  const input = Effect.fnUntraced(function* (tab: TabId, method: string, params: object) {
    const { control, client } = yield* tabs.clientOf(tab)
    yield* holdChoosers(control, client)
    const sent = Effect.raceFirst(untilDialog(control), Effect.asVoid(send(client, method, params)))
    yield* tabs.endingScripts(control, inTime(sent))
  })

  const mouse = (tab: TabId, type: string, { x, y }: Position, extra: object = {}) =>
    input(tab, "Input.dispatchMouseEvent", { type, x, y, ...extra })

  /** After scrolling, the window leads clicks to where things were for another moment. */
  const locate = (tab: TabId, ref: string, tries = LOCATE_TRIES): Effect.Effect<Place, ControlError> =>
    Effect.gen(function* () {
      const frame = yield* frames.frameOf(tab, ref)
      const start = yield* frames.script(tab, frame, { op: "locate", ref }, Point)
      const point = yield* frames.toTop(tab, frame, { ...start, scrollX: 0, scrollY: 0 }, true)
      if (tries === 1 || !(start.moved || point.moved)) return { frame, start, point }
      return yield* Effect.delay(locate(tab, ref, tries - 1), SCROLLED_WITHIN_MS)
    })

  const hasMoved = Effect.fnUntraced(function* (tab: TabId, ref: string, from: Position) {
    const look = Effect.map(frames.onRef(tab, { op: "corner", ref }, Corner), ({ corner, isAnimated }) => ({
      moved: Math.hypot(corner.x - from.x, corner.y - from.y) > STEADY_PIXELS,
      isAnimated,
    }))
    const { moved, isAnimated } = yield* look
    return (moved || isAnimated) && (yield* Effect.delay(look, BEGINS_WITHIN_MS)).moved
  })

  /** Follows what is still on its way to its place, such as a panel that slides in. */
  const hover = Effect.fnUntraced(function* (tab: TabId, input: string) {
    const ref = yield* frames.refOf(input)
    for (let tries = FOLLOW_TRIES; ; tries--) {
      const place = yield* whenActionable(locate(tab, ref))
      yield* mouse(tab, "mouseMoved", place.point)
      if (tries === 1 || (yield* hasDialog(tab))) return place
      if (!(yield* Effect.orElseSucceed(hasMoved(tab, ref, place.start.corner), () => false))) return place
    }
  })

  /**
   * A page may answer the pointer, or a first click, with another site's frame under it, which the user wasn't asked
   * about.
   */
  const refuseOtherFrame = Effect.fnUntraced(function* (tab: TabId, { frame, start: { x, y } }: Place) {
    yield* frames.script(tab, frame, { op: "staysHere", x, y }, Ok)
    yield* frames.toTop(tab, frame, { x, y, scrollX: 0, scrollY: 0 }, true)
  })

  const click = Effect.fnUntraced(function* (tab: TabId, ref: string, button: MouseButton, count: number) {
    const place = yield* hover(tab, ref)
    const { point, frame } = place
    const extra = { button, frames: idsAround(frame) }
    for (let clickCount = 1; clickCount <= count; clickCount++) {
      yield* refuseOtherFrame(tab, place)
      for (const type of ["mousePressed", "mouseReleased"]) yield* mouse(tab, type, point, { ...extra, clickCount })
      if (yield* hasDialog(tab)) return
    }
  })

  /** No other frame hears the key. */
  const press = Effect.fnUntraced(function* (
    tab: TabId,
    chord: string,
    { frame, document }: Omit<Focus, "sensitive" | "takes">,
  ) {
    const parsed = parseChord(chord)
    if (typeof parsed === "string") return yield* fail("Invalid", parsed)
    if (frame.document() !== document) return yield* MOVED
    const { text, commands, ...named } = parsed
    const key = { ...named, frame: frame.id }
    const down = text === undefined ? { type: "rawKeyDown" } : { type: "keyDown", text }
    yield* input(tab, "Input.dispatchKeyEvent", { ...key, ...down, commands })
    if (!(yield* hasDialog(tab))) yield* input(tab, "Input.dispatchKeyEvent", { ...key, type: "keyUp" })
  })

  const focusedIn = (tab: TabId, frame: DriverFrame) => frames.script(tab, frame, { op: "focused" }, FocusedElement)

  /** The innermost frame with the focus that can be reached, and what is focused there. */
  const focused = Effect.fnUntraced(function* (tab: TabId): Effect.fn.Return<Focus, ControlError> {
    let frame = yield* frames.mainFrame(tab)
    let found = yield* focusedIn(tab, frame)
    while (found.frame !== null) {
      const inner = yield* Effect.option(frames.childFrame(tab, frame, found.frame))
      if (inner._tag === "None") return { frame, document: frame.document(), sensitive: true, takes: null }
      frame = inner.value
      found = yield* focusedIn(tab, frame)
    }
    return { frame, document: frame.document(), sensitive: found.sensitive, takes: found.takes }
  })

  /** `meant` is what the user was asked about, if need be. */
  const stillFocused = Effect.fnUntraced(function* (tab: TabId, meant: Focus) {
    const now = yield* focused(tab)
    const isThere = now.frame.id === meant.frame.id && now.document === meant.document
    return isThere && (meant.sensitive || !now.sensitive) ? now : yield* MOVED
  })

  /** By the page's own editing: Chromium would send the text to whichever page has the keyboard. */
  const insertInto = (tab: TabId, frame: DriverFrame, text: string, isAllowed: boolean, into: string | null = null) =>
    Effect.asVoid(frames.script(tab, frame, { op: "insertText", text, isAllowed, into }, Ok))

  /** Sheets, terminals and games listen to keys alone. Each key may move the focus, as to the field of a sheet's cell. */
  const pressEach = Effect.fnUntraced(function* (tab: TabId, meant: Focus, text: string) {
    for (const character of text) {
      if ((yield* stillFocused(tab, meant)).takes === null) return yield* MOVED
      yield* press(tab, keyFor(character), meant)
    }
  })

  const insertText = Effect.fnUntraced(function* (tab: TabId, text: string, meant: Focus) {
    const { frame, takes } = yield* stillFocused(tab, meant)
    yield* takes === "Keys" ? pressEach(tab, meant, text) : insertInto(tab, frame, text, meant.sensitive)
  })

  /** Until then the page is where it was, also by its own account. */
  const nextFrame = (tab: TabId) =>
    Effect.flatMap(frames.mainFrame(tab), (main) =>
      frames.evaluateIn(tab, main, "new Promise((done) => requestAnimationFrame(() => done(0)))"),
    )

  const scroll = Effect.fnUntraced(function* (tab: TabId, input: string | null, deltaX: number, deltaY: number) {
    if (input !== null) {
      const ref = yield* frames.refOf(input)
      return void (yield* frames.onRef(tab, { op: "scrollInto", ref }, Ok))
    }
    const { cssVisualViewport } = yield* frames.layoutOf(tab)
    const centre = { x: cssVisualViewport.clientWidth / 2, y: cssVisualViewport.clientHeight / 2 }
    yield* mouse(tab, "mouseWheel", centre, { deltaX: within(deltaX), deltaY: within(deltaY) })
    yield* Effect.ignore(Effect.timeoutOption(nextFrame(tab), DRAWN_WITHIN_MS))
  })

  return {
    click,
    hover: (tab: TabId, ref: string) => Effect.asVoid(hover(tab, ref)),
    press,
    insertInto,
    insertText,
    scroll,
    /** With the addresses of the frames around it. */
    focusOf: Effect.fnUntraced(function* (tab: TabId) {
      const focus = yield* focused(tab)
      return { focus, urls: yield* frames.urlsAround(tab, focus.frame) }
    }),
  }
}
