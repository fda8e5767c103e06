/*
 * Shows the page behind a toolbar button in a popup, with a single slot for the current one, and
 * answers the calls that an extension's popups and tabs make about themselves. A click goes to
 * `open`, which closes the former popup, fills the slot and emits `opened`; the slot empties once
 * that popup's `closed` promise resolves. Calls from pages name a popup or tab by id, and two
 * lookups built in the constructor turn the id into an object only if it belongs to the calling
 * extension.
 */
import {
  Emitter,
  ExtensionPopup,
  type HostDocument,
  type NativePage,
  type NativeSession,
  noteMove,
  type PopupPlace,
  sendCoverForm,
} from "@ferrune/platform"
import { MAX_TITLE } from "@ferrune/platform/shared/max-title.ts"
import type { SentForm } from "@ferrune/platform/shared/sent-form.ts"
import type { ApiFunctions } from "../api/api.ts"
import type { Tabs } from "../gate/tabs.ts"
import { featuresFor } from "./frame-features.ts"
import type { LoadedExtension } from "./loaded-extension.ts"
import { MAIN_WINDOW } from "./window-id.ts"

const CORNER = 80
const NO_WINDOW = "Could not find an active browser window."

export interface OpenedPopup {
  readonly extension: LoadedExtension
  readonly popup: ExtensionPopup
}

/** The small pages at toolbar buttons, one at a time, and what an extension's own pages say of themselves. */
export class ActionPopups extends Emitter<{ readonly opened: OpenedPopup }> {
  #shown: OpenedPopup | undefined
  /** Where each extension's button was last. */
  readonly #places = new WeakMap<LoadedExtension, { readonly host: HostDocument; readonly place: PopupPlace }>()
  readonly api: ApiFunctions
  /** The page in whose window it lies, by the name of its frame. */
  readonly pageAround: (extension: LoadedExtension, frame: string) => NativePage | undefined

  readonly #tabs: Tabs
  readonly #session: NativeSession
  /** The window shows the profile that they belong to. */
  readonly #isShown: () => boolean

  constructor(tabs: Tabs, session: NativeSession, isShown: () => boolean) {
    super()
    this.#isShown = isShown
    this.#session = session
    this.#tabs = tabs
    tabs.on("pressed", () => this.#shown?.popup.leave())
    // The id comes from the caller, so it counts only if that popup is the one in the slot and
    // belongs to the same extension. A late call from a popup that was already replaced finds
    // `undefined` and has no effect.
    const named = (extension: LoadedExtension, id: string) =>
      this.#shown?.extension === extension && String(this.#shown.popup.id) === id ? this.#shown.popup : undefined
    const ownPage = ({ origin }: LoadedExtension, id: string) => {
      const page = tabs.pageWith(Number(id))
      // The slash ends the host name, so an address whose host merely begins with the same letters
      // doesn't match.
      return page?.here.startsWith(`${origin}/`) ? page : undefined
    }
    this.pageAround = (extension, frame) => {
      // `ferrune-page-12` gives the kind `page` and the id `12`; whatever follows the digits is
      // ignored. For a popup the answer is the active tab's page, for the other kind the tab with
      // that id.
      const [, kind, id = ""] = /^ferrune-(popup|page)-(\d+)/.exec(frame) ?? []
      return kind === "popup" ? named(extension, id) && tabs.active?.page : ownPage(extension, id)
    }
    this.api = {
      "popup.resized": ({ extension }, id: string, width: number, height: number) =>
        named(extension, id)?.resize(Number(width), Number(height)),
      "popup.titled": ({ extension }, id: string, title: string, url: string, began: number, isLoading: boolean) => {
        if (!String(url).startsWith(`${extension.origin}/`)) return
        named(extension, id)?.tell({ title: title.slice(0, MAX_TITLE), url, began, isLoading })
      },
      /** Where its documents stand for the user. */
      "views.places": ({ extension }) => {
        const own = tabs.all.filter(({ page }) => page?.here.startsWith(`${extension.origin}/`))
        const inTabs = own.map(({ id, page }) => ({ contextType: "TAB", documentUrl: page?.here, tabId: id }))
        const popup = this.isOpenOf(extension) ? this.#shown?.popup : undefined
        // A popup belongs to no tab, hence -1.
        const atButton = { contextType: "POPUP", documentUrl: popup?.url, tabId: -1 }
        return [...(popup ? [atButton] : []), ...inTabs].map((one) => ({ ...one, frameId: 0, windowId: MAIN_WINDOW }))
      },
      "popup.close": ({ extension }, id: string) => named(extension, id)?.close(),
      "page.close": (caller, id: string) => {
        const page = ownPage(caller.extension, id)
        if (page) caller.tabs.get(tabs.idOf(page)).close()
      },
      "page.load": ({ extension, tabs: own }, id: string, url: string) => {
        own.checkDestination(url)
        // An address with any other scheme is dropped without an error.
        if (/^(https?|chrome-extension):/.test(url)) void ownPage(extension, id)?.load(url, false)
      },
      "page.send": async ({ extension, tabs: own }, id: string, form: SentForm) => {
        own.checkDestination(form.url)
        const page = ownPage(extension, id)
        // Unlike `page.load`, which does nothing without a page, this rejects, so the caller
        // learns that its form went nowhere.
        if (page === undefined) throw new Error("Forms can only be sent from a tab.")
        await sendCoverForm(page, form)
      },
      "page.step": ({ extension }, id: string, delta: number) =>
        void ownPage(extension, id)?.navigation.step(delta, false),
      "page.moved": ({ extension }, id: string, url: string, state: string, isNew: boolean) => {
        // Both the reported address and the one that the tab now shows must lie under the
        // extension's origin.
        const page = url.startsWith(`${extension.origin}/`) && ownPage(extension, id)
        if (page) void noteMove(page, { url, state, isNew })
      },
      "page.titled": ({ extension }, id: string, title: string) => ownPage(extension, id)?.navigation.setTitle(title),
    }
  }

  /** A second click on the same button closes it. It takes the keyboard, and nobody else's. */
  open(extension: LoadedExtension, host: HostDocument, place: PopupPlace, path: string): void {
    if (!this.#isShown()) throw new Error(NO_WINDOW)
    const before = this.#shown
    // Has to be read before `close` below, or a second click could no longer be told from a first
    // one and would open the popup again.
    const isOpen = before?.extension === extension && before.popup.isOpen
    before?.popup.close()
    this.#shown = undefined
    if (isOpen) return
    this.#places.set(extension, { host, place })
    const url = new URL(path, `${extension.origin}/`).href
    const features = featuresFor(extension, this.#session, this.#tabs.active?.page)
    const opened = { extension, popup: new ExtensionPopup(host, url, features, place) }
    this.#shown = opened
    void opened.popup.closed.then(() => {
      // An earlier popup may finish closing when a newer one already has the slot. Without the
      // comparison it would empty the slot of its successor.
      if (this.#shown === opened) this.#shown = undefined
    })
    this.emit("opened", opened)
  }

  /** At the button, as when the extension itself asks for it. */
  openAgain(extension: LoadedExtension, path: string): void {
    const last = this.#places.get(extension)
    const { host, window } = this.#tabs.active?.page.view ?? {}
    // Refuses only if a window is known to lack the focus. With no active page `window` is
    // undefined, and the place of the last click can still serve.
    if (window?.hasFocus === false) throw new Error(NO_WINDOW)
    // Where the buttons mostly are.
    const anchor = { x: (window?.contentBounds.width ?? 0) - CORNER, y: 0, width: 0, height: CORNER / 2 }
    // The last place holds only while its document is open. Otherwise the anchor near the right
    // edge serves: a content width of 1280 gives x = 1200 and a height of 40.
    const isThere = last !== undefined && !last.host.isClosed
    const place = isThere ? last : host && { host, place: { anchor, grows: "Left" as const } }
    if (place === undefined) throw new Error(NO_WINDOW)
    this.open(extension, place.host, place.place, path)
  }

  isOpenOf(extension: LoadedExtension): boolean {
    return this.#shown?.extension === extension && this.#shown.popup.isOpen
  }

  closeOf(extension: LoadedExtension): void {
    // The slot isn't emptied here; the `closed` handler set up in `open` does that.
    if (this.#shown?.extension === extension) this.#shown.popup.close()
  }
}
