import type { Bounds, ContextMenuRequest } from "@ferrune/engine"
import type { DevTools, DevToolsSession } from "../../devtools.ts"
import { Emitter } from "../../emitter.ts"
import type { HostDocument } from "../../host/host-document.ts"

export interface PopupPlace {
  /** The button that it belongs to, in the window. */
  readonly anchor: Bounds
  /** Which way it grows from there. */
  readonly grows: "Left" | "Right"
}

/** What a popup's document says of itself. */
interface PopupDocument {
  readonly title: string
  readonly url: string
  /** Tells it from the one before. */
  readonly began: number
  readonly isLoading: boolean
}

interface ExtensionPopupEvents {
  readonly navigated: string
  /** Due at this place of the window. */
  readonly menu: ContextMenuRequest
}

let lastId = 0

/** The small page that an extension shows at its button. It closes as soon as the user turns to something else. */
export class ExtensionPopup extends Emitter<ExtensionPopupEvents> {
  readonly id = ++lastId
  readonly closed: Promise<void>
  readonly host: HostDocument
  isOpen = true
  #isHeld = false
  #isShown = false
  readonly #firstUrl: string
  #document: PopupDocument | undefined

  constructor(host: HostDocument, url: string, features: ReadonlyArray<string>, place: PopupPlace) {
    super()
    this.#firstUrl = url
    this.host = host
    const gone = Promise.withResolvers<void>()
    const stops = [
      host.on("extensions.popupClosed", ({ id }) => id === this.id && gone.resolve()),
      host.on(
        "extensions.popupMenu",
        ({ id, target }) => id === this.id && this.emit("menu", { ...target, misspelledWord: "", suggestions: [] }),
      ),
      host.on("extensions.popupShown", ({ id }) => {
        if (id === this.id) this.#isShown = true
      }),
    ]
    void host.session.closed.then(gone.resolve)
    this.closed = gone.promise.then(() => {
      this.isOpen = false
      for (const stop of stops) stop()
    })
    host.tell("extensions.openPopup", { id: this.id, url, features, ...place })
  }

  /** Until it stands in the window with all that it loads, and while it goes from one document to another. */
  get isLoading(): boolean {
    return !this.#isShown || this.#document?.isLoading === true
  }

  get url(): string {
    return this.#document?.url ?? this.#firstUrl
  }

  get title(): string {
    return this.#document?.title ?? ""
  }

  tell(document: PopupDocument): void {
    const before = this.#document
    this.#document = document
    if (before !== undefined && before.began !== document.began) this.emit("navigated", document.url)
  }

  /** As its page wants it. */
  resize(width: number, height: number): void {
    if (this.isOpen) this.host.tell("extensions.sizePopup", { id: this.id, width, height })
  }

  /** Keeps it open whatever has the keyboard. */
  hold(): void {
    this.#isHeld = true
    if (this.isOpen) this.host.tell("extensions.holdPopup", { id: this.id })
  }

  /** Where it lies in the window. */
  bounds(): Promise<Bounds> {
    return this.host.call("extensions.popupBounds", { id: this.id })
  }

  /** The user turned to a page, which the window's document doesn't notice while another site's frame has the keyboard. */
  leave(): void {
    if (!this.#isHeld) this.close()
  }

  close(): void {
    if (this.isOpen) this.host.tell("extensions.closePopup", { id: this.id })
    this.isOpen = false
  }

  /** Its document, for those who drive it. Nothing before it has loaded. */
  async attach(devtools: DevTools): Promise<DevToolsSession | undefined> {
    const { targetInfos } = await devtools.browser.send("Target.getTargets", { filter: [{ type: "iframe" }] })
    const target = targetInfos.findLast(({ url }) => url === this.url)
    return target && devtools.attach(target.targetId)
  }
}
