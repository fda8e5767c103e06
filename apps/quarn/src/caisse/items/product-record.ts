/*
 * Lays the back office's page of one product over the till and takes it away again.
 * openProductRecord checks that it can open and builds a ProductRecord, which waits in two steps:
 * for the frame to load, then for the page inside to report that it is ready. One timer serves
 * both steps, and when it runs out a failure message replaces the frame. Closing ends the timer,
 * the listeners and the layer together.
 */
import { html, type Markup } from "../markup/html.ts"
import { addressOf } from "../rules/address.ts"
import type { Till } from "../till.ts"

const CATALOGUE = "/app/pos/catalogue"
const LOAD_MS = 20_000
const READY_MS = 6000
/**
 * Checks length and characters alone: 36 hexadecimal digits or hyphens, in either case.
 */
const PRODUCT_ID = /^[0-9a-f-]{36}$/i

const SLOW = "La fiche met trop de temps à s’ouvrir (réseau). Revenez à la caisse puis réessayez."
const SIGNED_OUT = "La fiche ne s’ouvre pas : la session est peut-être terminée. Revenez à la caisse puis réessayez."
const NOT_OPENED = "La fiche ne s’est pas ouverte. Revenez à la caisse puis réessayez."

const layerMarkup = (address: string): Markup => html`
  <p class="record-status" role="status">Ouverture de la fiche…</p>
  <iframe title="Fiche article" src="${address}"></iframe>
  <button type="button" class="button record-close" aria-label="Fermer la fiche">Fermer</button>
`

/**
 * The empty string never equals CATALOGUE, so a page that can't be read is treated in #loaded as
 * not being the record.
 */
const pathIn = (frame: HTMLIFrameElement): string => {
  try {
    return frame.contentWindow?.location.pathname ?? ""
  } catch {
    // A page of another origin, such as a sign-in page, keeps its address to itself.
    return ""
  }
}

/** The back office's page of a product, in a frame over the till, whose drawings don't touch it. */
class ProductRecord {
  readonly #till: Till
  readonly #layer: HTMLElement
  readonly #frame: HTMLIFrameElement
  /**
   * One signal for the four listeners. Those on the window and the document would outlive the
   * removed layer if it weren't aborted.
   */
  readonly #ended = new AbortController()
  #timer: unknown
  #ready = false

  constructor(till: Till, page: Document, address: string) {
    this.#till = till
    this.#layer = page.createElement("div")
    this.#layer.className = "pos-record theme"
    this.#layer.setAttribute("role", "dialog")
    this.#layer.innerHTML = layerMarkup(address).text
    this.#frame = this.#layer.querySelector("iframe") as HTMLIFrameElement
    // The listeners are set before the layer joins the page, because the frame starts loading only
    // then and its first load event must be heard.
    this.#listen(page.defaultView as Window, page)
    page.body.append(this.#layer)
    this.#failAfter(LOAD_MS, SLOW)
  }

  readonly #close = (): void => {
    this.#till.environment.clearTimeout(this.#timer)
    this.#ended.abort()
    this.#layer.remove()
  }

  #listen(window: Window, page: Document): void {
    const { signal } = this.#ended
    this.#frame.addEventListener("load", () => this.#loaded(), { signal })
    this.#layer.addEventListener(
      "click",
      ({ target }) => {
        // Listening on the layer rather than on each button also covers the buttons that #fail
        // draws later.
        if ((target as Element).closest("button") !== null) this.#close()
      },
      { signal },
    )
    window.addEventListener("message", (message) => this.#hear(message, window), { signal })
    // The till's own keys must not see this Escape.
    const options = { signal, capture: true }
    // Keys pressed while the focus is inside the frame go to the frame's own document and don't
    // arrive here.
    page.addEventListener("keydown", (event) => this.#takeEscape(event), options)
  }

  #takeEscape(event: KeyboardEvent): void {
    if (event.key !== "Escape") return
    event.stopImmediatePropagation()
    event.preventDefault()
    this.#close()
  }

  #hear({ source, origin, data }: MessageEvent, window: Window): void {
    // Other windows and scripts post messages too, so only one from this frame, of the till's own
    // origin and of the expected type counts.
    if (source !== this.#frame.contentWindow || origin !== window.location.origin || data?.type !== "qev-article")
      return
    if (data.action === "close" || data.action === "saved") this.#close()
    if (data.action !== "ready") return
    // From here on a further load of the frame, after a form is sent for instance, no longer
    // starts a timer or a failure.
    this.#ready = true
    this.#till.environment.clearTimeout(this.#timer)
    this.#layer.querySelector(".record-status")?.remove()
    this.#layer.querySelector(".record-close")?.setAttribute("hidden", "")
  }

  #loaded(): void {
    if (this.#ready) return
    if (pathIn(this.#frame) !== CATALOGUE) this.#fail(SIGNED_OUT)
    else {
      this.#layer.querySelector(".record-status")?.remove()
      this.#frame.focus()
      // A loaded frame may still hold a page that doesn't work, so the wait starts anew: 6 seconds
      // from the load, whatever was left of the 20.
      this.#failAfter(READY_MS, NOT_OPENED)
    }
  }

  #failAfter(millis: number, message: string): void {
    const { setTimeout, clearTimeout } = this.#till.environment
    // Clearing first keeps a single timer running; a forgotten one could replace a working record
    // with a failure.
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.#fail(message), millis)
  }

  #fail(message: string): void {
    this.#till.environment.clearTimeout(this.#timer)
    this.#layer.innerHTML = html`
      <div class="record-failure" role="alert">
        <p>${message}</p><button type="button" class="button primary">Revenir à la caisse</button>
      </div>
      <button type="button" class="button record-close" aria-label="Fermer la fiche">Fermer</button>
    `.text
  }
}

export const openProductRecord = (till: Till, productId: string): void => {
  // The one thing that stands outside the till's root, in a real page alone.
  const page = till.environment.document as unknown as Document
  // A second press while a record is open does nothing, so layers don't pile up.
  if (!PRODUCT_ID.test(productId) || page.body === undefined || page.querySelector(".pos-record") !== null) return
  const shop = till.settings.boot.shop?.id
  new ProductRecord(till, page, addressOf(CATALOGUE, { embed: "fiche", product: productId, shop }))
}
