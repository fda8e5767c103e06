import type { Picture } from "../../shared/host-requests.ts"
import { focusAgain, focusView, hasModal, viewGivenKeyboard } from "../boxes/modal.ts"
import { focusedView, isCovered } from "../covering.ts"
import { sendGuestOut } from "../keyboard/guests.ts"
import { isLent, keepKeyboard, lendKeyboard, returnKeyboard } from "../keyboard/lent-keyboard.ts"
import { isKeptForField, takeFromPage } from "../keyboard/type-ahead.ts"
import { pointIn } from "../pointer.ts"
import { emit, register } from "../registry.ts"
import { coverOf, ZOOM } from "./extension-pages.ts"
import { dropNotes } from "./frame-notes.ts"
import { addView, hasPressedSince, layAs } from "./frames.ts"
import { type CardPlace, type PopupCard, showPopupCard, sizeForCard } from "./popup-card.ts"
import {
  askPermission,
  askSignIn,
  endDialogs,
  type FrameEvent,
  forgetQuestions,
  hearAgain,
  mayAnswer,
  openDialog,
  type RequestEvent,
} from "./questions.ts"
import { frameNameOf, frameOf, frames, hasHadTurn } from "./shown-frames.ts"

export interface NewWindow {
  readonly attach: (frame: ControlledFrame) => void
  readonly discard: () => void
}

interface StyleDetails {
  readonly code: string
  readonly cssOrigin?: "user"
  readonly runAt?: "document_start"
  /** By Chromium's own number, which nothing else here knows. */
  readonly frameId?: number
  readonly matchAboutBlank?: boolean
}

export interface ControlledFrame extends HTMLElement {
  partition: string
  src: string
  readonly back: () => Promise<boolean>
  readonly reload: () => void
  readonly stop: () => void
  readonly print: () => void
  readonly insertCSS: (details: StyleDetails) => Promise<unknown>
  readonly executeScript: (details: { code: string }) => Promise<unknown>
  readonly addContentScripts: (scripts: ReadonlyArray<object>) => Promise<void>
  readonly captureVisibleRegion: (options: Picture) => Promise<string>
  readonly setAudioMuted: (muted: boolean) => void
  readonly getZoom: () => Promise<number>
  readonly setZoom: (factor: number) => Promise<void>
  readonly setZoomMode: (mode: "per-view" | "disabled") => Promise<void>
  readonly setClientHintsUABrandEnabled: (enabled: boolean) => void
  readonly contextMenus: EventTarget
  readonly request: {
    readonly createWebRequestInterceptor: (options: {
      urlPatterns: ReadonlyArray<string>
      blocking: boolean
      includeHeaders?: "cors" | "all"
      includeRequestBody?: boolean
      resourceTypes?: ReadonlyArray<string>
    }) => EventTarget
  }
}

/** Aborted sub-frames that are told each second: a page can make any number. */
const MAX_SUBFRAME_ABORTS = 20
const cards = new Map<string, PopupCard>()
const zooms = new Map<string, number>()
const windows = new Map<number, { readonly opener: string; readonly window: NewWindow }>()
/** Chromium keeps a removed element for as long as its requests or menus have a listener. */
const releases = new Map<string, ReadonlyArray<() => void>>()
let lastId = 0

const openWindow = (opener: string, event: FrameEvent): void => {
  event.preventDefault()
  const { window } = event
  const id = ++lastId
  windows.set(id, { opener, window })
  emit("pages.window", {
    frame: opener,
    id,
    url: event.targetUrl,
    disposition: event.windowOpenDisposition,
    width: event.initialWidth,
    height: event.initialHeight,
  })
}

/** Some frames do little but fail. */
const limitPerSecond = (most: number): (() => boolean) => {
  let told = 0
  let since = 0
  return () => {
    if (performance.now() - since > 1000) [told, since] = [0, performance.now()]
    return ++told <= most
  }
}

const watchAborts = (frame: string, element: ControlledFrame): void => {
  const mayTell = limitPerSecond(MAX_SUBFRAME_ABORTS)
  element.addEventListener("loadabort", (event) => {
    const { url, code, reason, isTopLevel } = event as FrameEvent
    if (isTopLevel || mayTell()) emit("pages.aborted", { frame, url, code, reason, isMainFrame: isTopLevel })
  })
}

const interceptors = new Map<string, EventTarget>()

/** Hears of a frame's requests, and may answer them. */
export const interceptorOf = (frame: string, includeHeaders?: "all"): EventTarget => {
  const key = `${frame} ${includeHeaders ?? ""}`
  const options = { urlPatterns: ["*://*/*"], blocking: true, ...(includeHeaders ? { includeHeaders } : {}) }
  const interceptor = interceptors.get(key) ?? frameOf(frame).request.createWebRequestInterceptor(options)
  interceptors.set(key, interceptor)
  return interceptor
}

/** Listens to a part of a frame's element until that is removed. */
export const releasedWith = (
  frame: string,
  part: EventTarget,
  type: string,
  listener: (event: Event) => void,
): void => {
  part.addEventListener(type, listener)
  releases.set(frame, [...(releases.get(frame) ?? []), () => part.removeEventListener(type, listener)])
}

/**
 * To be called before the frame's first request. Whenever a listener for requests is added, Chromium drops the files
 * that documents share.
 */
export const hearRequests = ({ frame }: { frame: string }): void => {
  releasedWith(frame, interceptorOf(frame), "authrequired", (event) => askSignIn(frame, event as RequestEvent))
}

const listen = (frame: string, element: ControlledFrame): void => {
  const on = (type: string, listener: (event: FrameEvent) => void) =>
    element.addEventListener(type, (event) => listener(event as FrameEvent))
  const onQuestion = (type: string, ask: (frame: string, event: FrameEvent) => void) =>
    on(type, (event) => mayAnswer(element, event) && ask(frame, event))
  watchAborts(frame, element)
  onQuestion("newwindow", openWindow)
  onQuestion("dialog", openDialog)
  onQuestion("permissionrequest", askPermission)
  on("buried", () => {
    if (document.fullscreenElement === element) document.exitFullscreen().catch(reportError)
    emit("pages.buried", { frame })
  })
  on("close", () => emit("pages.close", { frame }))
  on("audiostatechanged", ({ audible }) => emit("pages.audio", { frame, audible }))
  // Else a zoom of the window would be the site's from then on, and its name would be written to the disk.
  element.addEventListener("loadcommit", () => void element.setZoomMode("disabled"), { once: true })
  on("loadcommit", ({ isTopLevel }) => {
    if (!isTopLevel) return
    hearAgain(frame)
    // Every navigation sets the zoom back.
    const factor = zooms.get(frame)
    if (factor !== undefined) void setZoom({ frame, factor })
  })
  // Chromium's own menu stays away; the page's own menu is not announced here.
  releasedWith(frame, element.contextMenus, "show", (event) => {
    event.preventDefault()
    emit("pages.menu", { frame })
  })
}

export const createElement = (frame: string): ControlledFrame => {
  const element = document.createElement("controlledframe") as ControlledFrame
  frames.set(frame, element)
  listen(frame, element)
  element.classList.add("view")
  return element
}

const whenLoaded = (element: ControlledFrame): Promise<unknown> =>
  new Promise((resolve) => element.addEventListener("loadstop", resolve, { once: true }))

/** The main process finds the frame's target by the name in its address. */
export const loadBlank = (element: ControlledFrame, url: string, partition: string): Promise<unknown> => {
  element.partition = partition
  element.src = url
  const loaded = whenLoaded(element)
  document.body.append(element)
  return loaded
}

/**
 * For each pause while a frame is made: the main process may have given it up meanwhile. Asked anything about a frame that
 * was removed, Chromium ends the whole window.
 */
export const expectKept = (element: Element): void => {
  if (!element.isConnected) throw givenUp()
}

const givenUp = () => new Error("The frame was given up")

/** By the frame that is being made. One that is removed meanwhile loads nothing more, and so would never be done. */
const unfinished = new Map<string, PromiseWithResolvers<void>>()
let isLeaving = false

/** For what makes a frame. A window that leaves waits for none of them. */
export const finishing =
  <Args extends { readonly frame: string }>(make: (args: Args) => Promise<void>) =>
  async (args: Args): Promise<void> => {
    // The caller hears that the window has closed.
    if (isLeaving) return new Promise(() => {})
    const made = Promise.withResolvers<void>()
    unfinished.set(args.frame, made)
    make(args).then(made.resolve, (cause: unknown) => isLeaving || made.reject(cause))
    await made.promise.finally(() => unfinished.delete(args.frame))
  }

/** From now on no frame is made any more. Names those that are being made. */
export const leave = (): ReadonlyArray<string> => {
  isLeaving = true
  const given = [...unfinished.keys()]
  unfinished.clear()
  return given
}

interface NewFrame {
  readonly frame: string
  readonly partition: string
  /** Leads to the document that it begins with. */
  readonly blank: string
}

let areRootsTold = false

/** Chromium runs this as soon as a document has its root. Nothing else tells before much of the page is read. */
export const prepareRoots = async (element: ControlledFrame): Promise<void> => {
  if (!areRootsTold) return
  const code = `document.dispatchEvent(new Event("ferrunerooted"))`
  const urlPatterns = ["http://*/*", "https://*/*"]
  await element
    .addContentScripts([{ name: "rooted", urlPatterns, js: { code }, runAt: "document-start", allFrames: true }])
    .catch(reportError)
}

/** For those frames that are made already, and all to come. */
const tellRoots = (): void => {
  if (areRootsTold) return
  areRootsTold = true
  for (const [name, element] of frames) if (!unfinished.has(name) && element.isConnected) void prepareRoots(element)
}

/** Resolves once the frame's blank document is there and tells nothing of its being framed. */
const createFrame = async ({ frame, partition, blank }: NewFrame): Promise<void> => {
  const element = createElement(frame)
  await loadBlank(element, blank, partition)
  expectKept(element)
  // Before there is a document this call ends the window's renderer. It loads the document again.
  const reloaded = whenLoaded(element)
  element.setClientHintsUABrandEnabled(false)
  await reloaded
  expectKept(element)
  await prepareRoots(element)
}

const attached = new Set<(frame: string, opener: string) => void>()

/** Hears of a window that a page opened before that requests anything. */
export const whenAttached = (hear: (frame: string, opener: string) => void): void => void attached.add(hear)

interface Attached {
  readonly id: number
  readonly frame: string
  readonly place: { readonly view: number } | { readonly width: number; readonly height: number }
}

/** The window loads at once, and so has its size before. */
const attachWindow = ({ id, frame, place }: Attached): void => {
  const waiting = windows.get(id)
  if (waiting === undefined) throw new Error("The page that opened this window is gone")
  windows.delete(id)
  const element = createElement(frame)
  hearRequests({ frame })
  document.body.append(element)
  if ("view" in place) layAs(place.view, element)
  else sizeForCard(element, frameOf(waiting.opener), place)
  // What was laid out before its target came doesn't always reach that.
  element.addEventListener("loadstart", () => element.getBoundingClientRect(), { once: true })
  waiting.window.attach(element)
  void prepareRoots(element)
  for (const hear of attached) hear(frame, waiting.opener)
}

interface CardRequest extends Partial<CardPlace> {
  readonly frame: string
  readonly opener: string
}

const showCard = ({ frame, opener, ...wish }: CardRequest): void => {
  const card = showPopupCard(frame, frameOf(frame), frameOf(opener), wish)
  cards.set(frame, card)
  if (frameOf(opener).style.visibility === "visible" && !isCovered(frameOf(opener))) focusView(frameOf(frame))
}

export const removeFrame = ({ frame }: { frame: string }): void => {
  unfinished.get(frame)?.reject(givenUp())
  for (const release of releases.get(frame) ?? []) release()
  releases.delete(frame)
  for (const kind of ["", "all"]) interceptors.delete(`${frame} ${kind}`)
  cards.get(frame)?.remove()
  endDialogs(frame)
  frames.get(frame)?.dispatchEvent(new Event("removed"))
  frames.get(frame)?.remove()
  frames.delete(frame)
  cards.delete(frame)
  zooms.delete(frame)
  forgetQuestions(frame)
  for (const [id, { opener }] of windows) if (opener === frame) windows.delete(id)
  dropNotes()
}

const setZoom = ({ frame, factor }: { frame: string; factor: number }): Promise<void> => {
  zooms.set(frame, factor)
  // What lies above it follows.
  frameOf(frame).style.setProperty(ZOOM, `${factor}`)
  // After each navigation Chromium would zoom every page of the host, and write the host's name to the disk.
  void frameOf(frame).setZoomMode("per-view")
  return frameOf(frame).setZoom(factor)
}

export const restoreZooms = (): void => zooms.forEach((factor, frame) => void setZoom({ frame, factor }))

/** Chromium draws no frame that is hidden: for a picture it lies unseen above everything, out of the pointer's way. */
const reveal = ({ frame, isRevealed }: { frame: string; isRevealed: boolean }): void => {
  frameOf(frame).classList.toggle("pictured", isRevealed)
}

const ping = async ({ frame }: { frame: string }): Promise<void> => {
  const page = frames.get(frame)
  if (page) await hasHadTurn(page)
}

interface UserStyle {
  readonly frame: string
  readonly code: string
  /** Of the document that it is meant for. */
  readonly origin: string
}

/**
 * The page itself can't overrule it. Chromium gives it only to a document with the address that the element has when asked:
 * false when the page has another by then.
 */
const insertUserStyle = async ({ frame, code, origin }: UserStyle): Promise<boolean> => {
  const element = frameOf(frame)
  if (URL.parse(element.src)?.origin !== origin) return false
  return element.insertCSS({ code, cssOrigin: "user", runAt: "document_start" }).then(
    () => true,
    () => false,
  )
}

interface FrameMark {
  readonly frame: string
  readonly number: number
  /** The name of a property that the document's root has from then on. */
  readonly mark: string
}

/** Shows which of the page's frames has that number. False when none has. */
const markFrame = ({ frame, number, mark }: FrameMark): Promise<boolean> =>
  frameOf(frame)
    .insertCSS({ code: `:root { ${mark}: 1 }`, frameId: number, matchAboutBlank: true, runAt: "document_start" })
    .then(
      () => true,
      () => false,
    )

/** Who has the keyboard in this window, when a shortcut is pressed. */
type KeyboardHolder = "Modal" | "Interface" | "Guest" | { readonly frame: string }

const keyboardHolder = (): KeyboardHolder => {
  if (hasModal()) return "Modal"
  if (sendGuestOut()) return "Guest"
  const frame = frameNameOf(document.activeElement)
  return frame === undefined ? "Interface" : { frame }
}

/** For a shortcut that no page may use. */
const takeKeyboard = (): KeyboardHolder => {
  const holder = keyboardHolder()
  if (typeof holder === "object") takeFromPage(frameOf(holder.frame))
  return holder
}

/**
 * Takes the keyboard back from a page that isn't shown any more. Until that is hidden, this one still counts as the focused
 * element here; afterwards none does.
 */
const fetchKeyboard = ({ frame, isTaken }: { frame: string; isTaken: boolean }): void => {
  const page = frames.get(frame)
  if (page === undefined || page !== viewGivenKeyboard() || hasModal() || isLent() || hasPressedSince()) return
  // Where it is not even known to be in this window, it may be in another program's.
  if (!isTaken && !document.hasFocus()) return
  const holder = focusedView()
  if (holder !== page && holder !== document.body) return
  focusAgain(page)
}

export const functions = register({
  "pages.fetchKeyboard": fetchKeyboard,
  "pages.keyboardHolder": keyboardHolder,
  "pages.takeKeyboard": takeKeyboard,
  "pages.keepKeyboard": ({ holder }: { holder?: string }) =>
    keepKeyboard(holder === undefined ? undefined : frames.get(holder)),
  "pages.lendKeyboard": ({ frame }: { frame: string }) => lendKeyboard(frameOf(frame)),
  "pages.returnKeyboard": () => frameNameOf(returnKeyboard()),
  "pages.create": finishing(createFrame),
  "pages.hearRequests": hearRequests,
  "pages.attach": attachWindow,
  "pages.discard": ({ id }: { id: number }) => {
    windows.get(id)?.window.discard()
    windows.delete(id)
  },
  "pages.lay": ({ frame, view }: { frame: string; view: number }) => layAs(view, frameOf(frame)),
  "pages.show": ({ frame, view }: { frame: string; view: number }) => addView(view, frameOf(frame)),
  "pages.card": showCard,
  "pages.changeCard": ({ frame, ...wish }: { frame: string } & Partial<CardPlace>): CardPlace | undefined => {
    const card = cards.get(frame)
    card?.change(wish)
    return card?.place()
  },
  "pages.cardOrigin": ({ frame, origin, isSite }: { frame: string; origin: string; isSite: boolean }) =>
    cards.get(frame)?.setOrigin(origin, isSite),
  "pages.remove": removeFrame,
  "pages.focus": ({ frame }: { frame: string }) => {
    const page = coverOf(frame) ?? frames.get(frame)
    if (!page || !isKeptForField(page)) focusView(page)
  },
  "pages.pointed": ({ frame, x, y }: { frame: string; x: number; y: number }) => pointIn(frameOf(frame), { x, y }),
  "pages.reveal": reveal,
  "pages.picture": ({ frame, ...picture }: { frame: string } & Picture) => frameOf(frame).captureVisibleRegion(picture),
  "pages.insertUserStyle": insertUserStyle,
  "pages.markFrame": markFrame,
  "pages.stop": ({ frame }: { frame: string }) => frameOf(frame).stop(),
  "pages.reload": ({ frame }: { frame: string }) => frameOf(frame).reload(),
  "pages.ping": ping,
  "pages.print": ({ frame }: { frame: string }) => frameOf(frame).print(),
  "pages.mute": ({ frame, muted }: { frame: string; muted: boolean }) => frameOf(frame).setAudioMuted(muted),
  "pages.tellRoots": tellRoots,
  "pages.zoom": setZoom,
})
