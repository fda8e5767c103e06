import type { OpenedDialog, PageDialog } from "../../shared/host-events.ts"
import type { ControlledFrame } from "../frames/controlled-frame.ts"

/** Shows a page's dialog. Its text accepts it, nothing cancels it; the signal withdraws it. */
export type DialogHandler<Page> = (page: Page, dialog: PageDialog, signal: AbortSignal) => Promise<string | undefined>

/** For the program that drives the page; nothing once the dialog is closed. */
type TellDriver = (dialog: { readonly kind: string; readonly message: string } | undefined) => void

/** Dialogs in a row, without the user doing anything else in the page, before it is silenced. */
const MAX_IN_A_ROW = 5
const MAX_MESSAGE = 4_000

const untilAborted = (_: PageDialog, signal: AbortSignal): Promise<undefined> =>
  new Promise((resolve) => signal.addEventListener("abort", () => resolve(undefined)))

/** The dialogs of one page. While one is open nothing of the page runs. */
export class Dialogs {
  #open: (OpenedDialog & { readonly frame: ControlledFrame; readonly withdraw: AbortController }) | undefined
  #inARow = 0
  #tellDriver: TellDriver | undefined
  #leave: ((leaves: boolean) => void) | undefined

  get isOpen(): boolean {
    return this.#open !== undefined || this.#leave !== undefined
  }

  get isDriven(): boolean {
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

  /** The agent that drives the page hears of it at once, and may answer before the user can be asked. */
  open(frame: ControlledFrame, opened: OpenedDialog): void {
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
      const asked = ask ?? (this.isDriven ? untilAborted : undefined)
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
    const { frame, withdraw } = this.#open
    this.#close()
    frame.host.tell("pages.answer", { id, answer })
    withdraw.abort()
    return true
  }

  /** The page is gone and with it the question. */
  drop(): void {
    this.#open?.withdraw.abort()
    this.#close()
    this.#leave?.(true)
    this.rest()
  }

  #close(): void {
    if (this.#open) this.#tellDriver?.(undefined)
    this.#open = undefined
  }
}
