import { DevToolsError, type DevToolsSession } from "../../devtools.ts"
import type { OpenedDialog, PageDialog } from "../../shared/host-events.ts"
import type { ControlledFrame } from "../frames/controlled-frame.ts"

/** Shows a page's dialog. Its text accepts it, nothing cancels it; the signal withdraws it. */
export type DialogHandler<Page> = (page: Page, dialog: PageDialog, signal: AbortSignal) => Promise<string | undefined>

/** For the program that drives the page; nothing once the dialog is closed. */
type TellDriver = (dialog: { readonly kind: string; readonly message: string } | undefined) => void

/** Dialogs in a row, without the user doing anything else in the page, before it is silenced. */
export const MAX_IN_A_ROW = 5
export const MAX_MESSAGE = 4_000

const untilAborted = (_: PageDialog, signal: AbortSignal): Promise<undefined> =>
  new Promise((resolve) => signal.addEventListener("abort", () => resolve(undefined)))

/** The dialogs of one page. While one is open nothing of the page runs. */
export class Dialogs {
  /** In the page itself, which tells of its dialog sooner than the window that is to show it. */
  #asking: { readonly frame: string; readonly message: string; isAnnounced: boolean } | undefined
  /** What dialogs said that ended before the window told of them. */
  #missed: Array<string> = []
  #renew: (() => void) | undefined
  #open: (OpenedDialog & { readonly frame: ControlledFrame; readonly withdraw: AbortController }) | undefined
  #inARow = 0
  #tellDriver: TellDriver | undefined
  #leave: ((leaves: boolean) => void) | undefined

  get isOpen(): boolean {
    return this.#open !== undefined || this.#leave !== undefined
  }

  get hasDriver(): boolean {
    return this.#tellDriver !== undefined
  }

  /**
   * A program begins to drive the page, or has stopped. It answers the page's dialogs, whether or not those are shown,
   * and the question whether to leave it, which Chromium never asks.
   */
  drive(tell: TellDriver | undefined): void {
    this.#tellDriver = tell
    if (tell === undefined) this.#leave?.(false)
    else if (this.#open) tell(this.#open)
  }

  /** Asks the program that drives the page, and its user. The first answer counts. */
  async mayLeave(askUser: (signal: AbortSignal) => Promise<boolean | undefined>): Promise<boolean> {
    const { promise, resolve } = Promise.withResolvers<boolean>()
    const withdraw = new AbortController()
    this.#leave = resolve
    this.#tellDriver?.({ kind: "beforeunload", message: "" })
    void askUser(withdraw.signal).then((leaves) => leaves !== undefined && resolve(leaves))
    const leaves = await promise
    this.#leave = undefined
    withdraw.abort()
    this.#tellDriver?.(undefined)
    return leaves
  }

  /** The user does something in the page. */
  rest(): void {
    this.#inARow = 0
  }

  /**
   * Follows the page in a new frame. `isTaken` says whether we are on the way elsewhere with it, `renew` loads it in yet
   * another frame.
   */
  watch({ session }: ControlledFrame, isTaken: () => boolean, renew: () => void): void {
    this.#asking = undefined
    this.#missed = []
    this.#renew = renew
    session.on("Page.javascriptDialogOpening", ({ type, frameId, message }) => {
      if (type === "beforeunload") return
      this.#asking = { frame: frameId, message, isAnnounced: false }
      if (isTaken()) this.leaveBehind(session)
    })
    session.on("Page.javascriptDialogClosed", () => {
      this.#asking = undefined
    })
  }

  /**
   * We take the page elsewhere, and its dialog ends. Chromium as a whole would end with one that is answered when the document
   * that asked is gone, and the window may be too busy to answer in time.
   */
  leaveBehind(session: DevToolsSession): void {
    if (this.#asking === undefined) return
    const renew = this.#renew
    session.send("Page.handleJavaScriptDialog", { accept: false }).catch((cause: unknown) => {
      // The next document is there already, and Chromium would have all its links wait for the answer.
      if (cause instanceof DevToolsError && cause.failure === "Gone") renew?.()
    })
    if (!this.#asking.isAnnounced) this.#missed.push(this.#asking.message)
    else this.#withdraw()
    this.#asking = undefined
  }

  /** The frame whose dialog is open. */
  get askingFrame(): string | undefined {
    return this.#asking?.frame
  }

  /** The agent that drives the page hears of it at once, and may answer before the user can be asked. */
  open(frame: ControlledFrame, opened: OpenedDialog): void {
    const missed = this.#missed.indexOf(opened.message)
    if (missed >= 0 && this.#asking?.message !== opened.message) {
      this.#missed.splice(missed, 1)
      return
    }
    if (this.#asking) this.#asking.isAnnounced = true
    this.#open = { ...opened, frame, withdraw: new AbortController() }
    this.#tellDriver?.(this.#open)
  }

  /** Without a handler to show it, the dialog is cancelled. */
  async show(
    id: number,
    ask: ((dialog: PageDialog, signal: AbortSignal) => Promise<string | undefined>) | undefined,
  ): Promise<void> {
    if (this.#open?.id !== id) return
    const { frame, withdraw, kind, message, text, url } = this.#open
    const isSilenced = ++this.#inARow > MAX_IN_A_ROW
    if (isSilenced) frame.tell("silence")
    try {
      const dialog = { kind, message: message.slice(0, MAX_MESSAGE), defaultText: text ?? "", url }
      const asked = ask ?? (this.hasDriver ? untilAborted : undefined)
      this.answer(isSilenced ? undefined : await asked?.(dialog, withdraw.signal), id)
    } catch (cause) {
      if (!withdraw.signal.aborted) console.error("A page's dialog could not be shown", cause)
      this.answer(undefined, id)
    }
  }

  /** Answers the open dialog. The first answer counts. */
  answer(answer: string | undefined, id = this.#open?.id): boolean {
    if (id === undefined && this.#leave) {
      this.#leave(answer !== undefined)
      return true
    }
    if (this.#open === undefined || this.#open.id !== id) return false
    this.#open.frame.host.tell("pages.answer", { id, answer })
    this.#withdraw()
    return true
  }

  /** The page is gone and with it the question. True when Chromium still waits for an answer. */
  drop(): boolean {
    const isAsking = this.#asking !== undefined
    this.#asking = undefined
    this.#withdraw()
    this.#leave?.(true)
    this.rest()
    return isAsking
  }

  /** The dialog is over, and needn't be shown any longer. */
  #withdraw(): void {
    if (this.#open === undefined) return
    const { withdraw } = this.#open
    this.#open = undefined
    this.#tellDriver?.(undefined)
    withdraw.abort()
  }
}
