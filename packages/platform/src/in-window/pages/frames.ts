import type { Point } from "@ferrune/engine"
import type { Placement } from "../../shared/host-requests.ts"
import { FRAMING } from "../../shared/manifest.ts"
import { focusView, lastGiven, noteGiven, viewGivenKeyboard } from "../boxes/modal.ts"
import { followBurials, isCovered, watchKeyboard } from "../covering.ts"
import { isLoaded, markLoaded, onLoad } from "../documents.ts"
import { colorEdge } from "../edge.ts"
import { endPermissions, focusedExtensionPage, isGuest, watchActs } from "../keyboard/guests.ts"
import { turnedTo, turnTo } from "../keyboard/turned.ts"
import { awaitDocument, watchTyping } from "../keyboard/type-ahead.ts"
import { pointedAt, watchPointer } from "../pointer.ts"
import { emit, register } from "../registry.ts"
import { watchFocus } from "../window.ts"
import { watchDrags } from "./dragged-files.ts"
import { coverOf } from "./extension-pages.ts"
import { watchMessages } from "./message-brake.ts"
import { endDialogs } from "./questions.ts"
import { frameNameOf, frames } from "./shown-frames.ts"

/** Counted from its load. */
const DRAWS_WITHIN_MS = 300
/** A frame that is removed meanwhile never loads. */
const LOADS_WITHIN_MS = 3_000
/** Counted from the first picture of the interface. */
const PAGE_STARTS_WITHIN_MS = 1_000

const placements = new Map<number, Placement>()
const elements = new Map<number, HTMLElement>()

/** Documents that wait for their turn to load, and what ends that. */
const waiting = new Map<number, () => void>()

/** A view that was given the keyboard before it could take it, and when. */
let awaited: { readonly id: number; readonly given: string | undefined } | undefined

const focus = ({ id }: { id: number }): void => {
  waiting.get(id)?.()
  const element = elements.get(id)
  const isReady = element !== undefined && isLoaded(element)
  focusView(isReady ? element : undefined)
  awaited = isReady ? undefined : { id, given: lastGiven() }
}

const focusIfAwaited = (id: number): void => {
  if (awaited?.id === id && awaited.given === lastGiven() && turnedTo() === undefined) focus({ id })
}

const apply = (element: HTMLElement, change: Placement): void => {
  const { bounds, visible, order, borderRadius, background, offscreen, veiled } = change
  const { style } = element
  if (bounds) {
    style.left = `${bounds.x}px`
    style.top = `${bounds.y}px`
    style.width = `${bounds.width}px`
    style.height = `${bounds.height}px`
  }
  if (visible !== undefined) style.visibility = visible ? "visible" : "hidden"
  if (order !== undefined) style.zIndex = String(order)
  if (borderRadius !== undefined) style.borderRadius = `${borderRadius}px`
  if (background !== undefined) style.setProperty("--ground", background)
  if (offscreen !== undefined) element.classList.toggle("offscreen", offscreen)
  if (veiled !== undefined) element.classList.toggle("veiled", veiled)
}

const placeView = (change: Placement): void => {
  if ((change.order ?? 0) > 1) waiting.get(change.id)?.()
  const placement = { ...placements.get(change.id), ...change }
  placements.set(change.id, placement)
  const element = elements.get(change.id)
  if (element) apply(element, change)
}

const placeViews = (changes: ReadonlyArray<Placement>): void => {
  const owner = viewGivenKeyboard()
  const wasBorrowed = owner !== undefined && isCovered(owner)
  changes.forEach(placeView)
  // A page hears that it is shown when its style is next read. It can start drawing while this document does the rest.
  for (const { id, visible } of changes) if (visible) elements.get(id)?.checkVisibility()
  // A document that took the keyboard by itself gives it back when it sinks below its owner.
  if (wasBorrowed && owner.style.visibility === "visible" && !isCovered(owner)) focusView(owner)
  // Cards follow their openers first.
  queueMicrotask(followBurials)
}

/** Lays an element where the view was last placed. Only the layout tells a page its size. */
export const layAs = (id: number, element: HTMLElement): void => {
  element.classList.add("view")
  apply(element, placements.get(id) ?? { id })
  if (!element.isConnected) document.body.append(element)
  element.getBoundingClientRect()
}

/** Puts the element of a view into the window. An element that moves reloads: it never does. */
export const addView = (id: number, element: HTMLElement): void => {
  if (elements.get(id) !== element) elements.get(id)?.remove()
  elements.set(id, element)
  layAs(id, element)
  followBurials()
  focusIfAwaited(id)
}

export const removeView = (id: number): void => {
  const element = elements.get(id)
  endDialogs(frameNameOf(element ?? null))
  element?.remove()
  elements.delete(id)
  placements.delete(id)
}

/** Whether the frame shows the file that it was made for, and no error page. */
const isComplete = ({ contentWindow }: HTMLIFrameElement): boolean => {
  try {
    const [entry] = contentWindow?.performance.getEntriesByType("navigation") ?? []
    return (entry as PerformanceNavigationTiming | undefined)?.responseStatus === 200
  } catch {
    return false
  }
}

/** Settles when the document in the frame shows something, or seems to have nothing to show. */
const whenDrawn = (frame: HTMLIFrameElement): Promise<unknown> =>
  new Promise((resolve) => {
    setTimeout(resolve, LOADS_WITHIN_MS)
    onLoad(frame, () => {
      setTimeout(resolve, DRAWS_WITHIN_MS)
      const { PerformanceObserver } = frame.contentWindow as typeof window
      new PerformanceObserver((list) => list.getEntriesByName("first-contentful-paint").forEach(resolve)).observe({
        type: "paint",
        buffered: true,
      })
    })
  })

const holds = ({ bounds }: Placement, { x, y }: Point): boolean =>
  bounds !== undefined && x >= bounds.x && y >= bounds.y && x < bounds.x + bounds.width && y < bounds.y + bounds.height

/** A page that has nothing to show yet lies beneath the interface, which gets the presses that are meant for it. */
const passPresses = (frame: HTMLIFrameElement): void => {
  frame.contentWindow?.addEventListener(
    "pointerdown",
    ({ isTrusted }) => {
      const pressed = [...placements.values()].find(
        (place) =>
          place.veiled && place.visible && (place.order ?? 0) > Number(frame.style.zIndex) && holds(place, pointedAt()),
      )
      if (pressed && isTrusted) emit("views.pressed", { id: pressed.id })
    },
    { capture: true },
  )
}

/** What `lastGiven` told when the user last pressed in a document of the interface. */
let givenAtPress: string | undefined

const notePress = (): void => {
  givenAtPress = lastGiven()
}

/** In a page, or in a frame that isn't ours. */
const notePressIn = ({ at, frame = "", guest }: { at: number; frame?: string | undefined; guest?: string }): void => {
  // What lies above it is a guest, and tells of the same press.
  if (coverOf(frame)) return
  const page = frames.get(frame)
  if (!turnTo(page ?? guest, at)) return
  // Who gives the keyboard back would still give it to the frame.
  const given = page ? isGuest(viewGivenKeyboard()) && page : focusedExtensionPage()
  if (page && given) endPermissions()
  if (given) noteGiven(given)
  else if (!page) notePress()
}

/** Since the last view was given the keyboard, the user has turned to the interface. */
export const hasPressedSince = (): boolean => givenAtPress !== undefined && givenAtPress === lastGiven()

/** The frame that came with this document, until a view shows a file. */
let early = document.querySelector("iframe")
early?.addEventListener("load", ({ target }) => markLoaded(target as HTMLIFrameElement))

const frameFor = (id: number, url: string): HTMLIFrameElement => {
  const known = early
  early = null
  if (known?.name === String(id) && known.getAttribute("src") === url) return known
  known?.remove()
  return Object.assign(document.createElement("iframe"), { ...FRAMING, name: String(id), src: url })
}

const showFile = (id: number, url: string): HTMLIFrameElement => {
  const frame = frameFor(id, url)
  addView(id, frame)
  emit("frames.started", { id })
  onLoad(frame, () => {
    markLoaded(frame)
    if (frame.contentWindow) watchFocus(frame.contentWindow)
    if (frame.contentWindow) watchTyping(frame.contentWindow)
    if (frame.contentWindow) watchActs(frame.contentWindow)
    if (frame.contentWindow) watchMessages(frame.contentWindow)
    colorEdge()
    watchPointer(frame)
    watchDrags(frame)
    passPresses(frame)
    frame.contentWindow?.addEventListener("pointerdown", notePress, { capture: true })
    watchKeyboard(frame)
    focusIfAwaited(id)
    emit("frames.loaded", { id, isComplete: isComplete(frame) })
  })
  return frame
}

let firstDrawn: Promise<unknown> | undefined

/** A page's view is placed before it has its element. */
const isPageComing = (): boolean =>
  [...placements.values()].some(({ id, visible }) => visible && !elements.has(id) && !waiting.has(id))

/** One that lies beneath everything lets the window's page start first, unless it is raised or gets the keyboard. */
const whenWanted = (id: number, afterFirst: Promise<unknown>): Promise<unknown> => {
  const wanted = Promise.withResolvers<void>()
  waiting.set(id, wanted.resolve)
  void afterFirst.then(() => setTimeout(wanted.resolve, isPageComing() ? PAGE_STARTS_WITHIN_MS : 0))
  return Promise.all([afterFirst, wanted.promise]).finally(() => waiting.delete(id))
}

/** All documents of a window share one thread: the first is drawn before the others load. */
const createFrame = ({ id, url }: { id: number; url: string }): void => {
  const show = () => whenDrawn(showFile(id, url))
  const isBuried = placements.get(id)?.order === 1 && !elements.has(id)
  const turn = firstDrawn && isBuried ? whenWanted(id, firstDrawn) : firstDrawn
  const drawn = turn?.then(() => placements.has(id) && show()) ?? show()
  firstDrawn ??= drawn
  awaitDocument(drawn)
}

export const functions = register({
  "views.focus": focus,
  "views.notePress": notePressIn,
  "views.place": placeViews,
  "views.remove": ({ id }: { id: number }) => removeView(id),
  "frames.create": createFrame,
  "frames.whenDrawn": async () => void (await firstDrawn),
})
