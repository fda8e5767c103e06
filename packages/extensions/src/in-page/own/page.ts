import { MAX_TITLE } from "@ferrune/platform/shared/max-title.ts"
import type { Place } from "../../shared/place.ts"
import type { Call } from "../calls.ts"
import { showDialogs } from "./dialogs.ts"
import { frameWorkers } from "./framed-workers.ts"
import { keepField } from "./keep-field.ts"
import { keepPlaces } from "./places.ts"
import { sendForm } from "./sent-form.ts"
import { followSight } from "./sight.ts"

/** What a plain link leads to elsewhere. A tab goes there itself, and no popup goes to the web. */
const LEADS_OUT = { page: /^$/, popup: /^(file|mailto):/, inner: /^(https?|file|mailto):/ }

const MIDDLE = 1

/** An extension's page stands in a frame, from which no window opens and nothing else may be shown. */
const leadLinksOut = (call: Call, kind: keyof typeof LEADS_OUT): void => {
  const open = (url: string | URL | undefined, active = true) => {
    const address = new URL(url ?? "about:blank", document.baseURI).href
    void call("tabs.create", [{ url: address, active }]).catch((cause: unknown) => console.error(cause))
  }
  window.open = (url) => {
    open(url)
    return null
  }
  const leadOut = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement)
    if (!link?.href || event.defaultPrevented || link.hasAttribute("download")) return
    const isForLater = event.ctrlKey || event.button === MIDDLE
    const isForHere = link.target !== "_blank" && !isForLater && !event.shiftKey
    if (isForHere && !LEADS_OUT[kind].test(link.href)) return
    event.preventDefault()
    open(link.href, !isForLater || event.shiftKey)
  }
  addEventListener("click", leadOut)
  addEventListener("auxclick", (event) => event.button === MIDDLE && leadOut(event))
  /** False for a form that leads nowhere else. */
  const sendOut = (form: HTMLFormElement, submitter: HTMLElement | null): boolean => {
    // A field may have one of these names, and would be had in its place.
    const textOf = (name: string) => form.getAttribute(name) ?? ""
    const target = textOf("target")
    const isForFrame = [...document.querySelectorAll("iframe")].some(({ name }) => name === target)
    if (/^(_self|_parent|_top)?$/i.test(target) || isForFrame) return false
    const url = new URL(textOf("action"), document.baseURI)
    const data = new FormData(form, submitter)
    if (/^post$/i.test(textOf("method")))
      sendForm(call, around, { url: url.href, data, source: submitter ?? form }, true)
    else {
      url.search = String(new URLSearchParams(data as never))
      open(url)
    }
    return true
  }
  addEventListener("submit", (event) => {
    if (!event.defaultPrevented && sendOut(event.target as HTMLFormElement, event.submitter)) event.preventDefault()
  })
  const { submit } = HTMLFormElement.prototype
  // No event tells of a form that a script sends.
  HTMLFormElement.prototype.submit = function () {
    if (!sendOut(this, null)) submit.call(this)
  }
}

declare const navigation: EventTarget

interface NavigateEvent extends Event {
  readonly destination: { readonly url: string; readonly sameDocument: boolean }
  readonly downloadRequest: string | null
  readonly navigationType: "push" | "replace" | "reload" | "traverse"
  readonly formData: FormData | null
  readonly sourceElement: Element | null
}

/** The tab goes where its document wants to go, and its history is the tab's. */
const leadTab = (call: Call, view: string, entries: number): void => {
  let length = entries
  keepPlaces(call, view, () => length++)
  navigation.addEventListener("navigate", (event) => {
    const { destination, navigationType, formData, sourceElement, cancelable } = event as NavigateEvent
    const isLeft = /^(https?|chrome-extension):/.test(destination.url) && !destination.sameDocument
    if (!isLeft || !cancelable || /^(reload|traverse)$/.test(navigationType)) return
    event.preventDefault()
    // What lies in an extension takes no data.
    if (formData && /^http/.test(destination.url))
      return sendForm(call, around, { url: destination.url, data: formData, source: sourceElement }, false)
    void call("page.load", [view, destination.url]).catch((cause: unknown) => console.error(cause))
  })
  const step = (delta: number) => void call("page.step", [view, delta]).catch(() => {})
  Object.defineProperty(history, "length", { get: () => length, configurable: true })
  const go = (delta = 0) => (delta === 0 ? location.reload() : step(Math.trunc(delta)))
  Object.assign(history, { back: () => step(-1), forward: () => step(1), go })
}

/** As large as its content, which may change at any time. */
const tellSize = (call: Call, id: string): void => {
  let last = ""
  const measure = () => {
    const { style } = document.documentElement
    const width = style.width
    style.width = "max-content"
    const widest = Math.ceil(document.documentElement.getBoundingClientRect().width)
    style.width = width
    const tallest = Math.ceil(
      Math.max(document.documentElement.getBoundingClientRect().height, document.body?.scrollHeight ?? 0),
    )
    const size = `${widest} ${tallest}`
    if (size === last) return
    last = size
    void call("popup.resized", [id, widest, tallest]).catch(() => {})
  }
  const measureAgain = () => {
    measure()
    // Measuring changes the document too.
    changes.takeRecords()
  }
  const changes = new MutationObserver(measureAgain)
  const watch = new ResizeObserver(measureAgain)
  watch.observe(document.documentElement)
  if (document.body) watch.observe(document.body)
  changes.observe(document.documentElement, { childList: true, subtree: true, attributes: true })
  measureAgain()
}

/** What it is called, where it is, and, of a popup, whether it is on its way elsewhere: many lead on within themselves. */
const tellOfItself = (call: Call, kind: string, id: string): (() => void) => {
  const tell = (isLeaving = false) => {
    const isLoading = isLeaving || document.readyState === "loading"
    // A form of that name stands in the title's place.
    const title = String(document.title).slice(0, MAX_TITLE)
    void call(`${kind}.titled`, [id, title, location.href, performance.timeOrigin, isLoading]).catch(() => {})
  }
  if (kind === "popup") {
    navigation.addEventListener("navigate", (event) => {
      const { destination, downloadRequest } = event as NavigateEvent
      if (destination.sameDocument || downloadRequest !== null) return
      // As in Chromium: an extension that wants a link to open has a tab made for it.
      if (/^https?:/.test(destination.url)) event.preventDefault()
      else tell(true)
    })
    for (const name of ["navigateerror", "currententrychange"]) navigation.addEventListener(name, () => tell())
    tell()
  }
  return () => {
    const watch = new MutationObserver(() => tell())
    watch.observe(document.head ?? document.documentElement, { childList: true, subtree: true, characterData: true })
    tell()
  }
}

const isWorker = typeof document === "undefined"
/** Also for what lies within the page that is shown. */
const nameOfShown = (): string => {
  try {
    let own: Window = window
    while (own.parent !== top) own = own.parent
    return own.name
  } catch {
    return ""
  }
}

/** The main process names the frame after what it shows. */
const [, kind, view = "", entries] = /^ferrune-(popup|page)-(\d+)(?:-(\d+))?$/.exec(isWorker ? "" : window.name) ?? []
const isShown = kind !== undefined && parent === top && parent !== window
/** The page of a tab that shows this document. */
export const shownPage = isShown && kind === "page" ? Number(view) : undefined

const [, around = ""] = /^ferrune-page-(\d+)/.exec(isWorker ? "" : nameOfShown()) ?? []
/** Only the main process knows the tab in which this document lies. */
export const place: Place | undefined =
  around === "" ? undefined : { page: Number(around), isInner: !isShown, document: crypto.randomUUID() }

export const preparePage = (call: Call): void => {
  if (parent !== window) showDialogs(nameOfShown())
  leadLinksOut(call, isShown ? (kind as "page" | "popup") : "inner")
  if (!isShown) return
  frameWorkers()
  keepField()
  const close = () => void call(`${kind}.close`, [view]).catch(() => {})
  window.close = close
  if (kind === "page") followSight()
  if (kind === "page") leadTab(call, view, Number(entries))
  else addEventListener("keydown", (event) => event.key === "Escape" && !event.defaultPrevented && close())
  const watchTitle = tellOfItself(call, kind, view)
  const prepare = () => {
    watchTitle()
    if (kind === "popup") tellSize(call, view)
  }
  if (document.readyState === "loading") addEventListener("DOMContentLoaded", prepare)
  else prepare()
}
