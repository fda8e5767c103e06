/*
 * Draws a `LocalTraining` and passes the browser's events to it. The training reports each change,
 * which triggers a render of its current till; the elements call its `handle` in return. Requests
 * to focus a field or reveal a line are only noted at first, and carried out after the update,
 * when the element exists. Mounting starts the listeners and the refresh timer, and unmounting
 * undoes both.
 */
import { Component } from "preact"
import { SheetKeyboard } from "../sheets/sheet-keyboard.ts"
import { toElementTree } from "./element-tree.ts"
import { LocalTraining } from "./training.ts"

const REFRESH_MS = 90_000

/** The till as a simulation that keeps nothing: a status bar, and the till's document drawn as elements of this page. */
export class LocalTrainingPage extends Component {
  /**
   * Both wait for the next update and are cleared there, so that later redraws don't move the
   * scroll or the focus again.
   */
  #revealed: string | undefined
  #focused: string | undefined
  #timer: ReturnType<typeof setInterval> | undefined
  readonly #keyboard = new SheetKeyboard()
  readonly #training = new LocalTraining({
    // The component keeps no state of its own; the empty object just asks for a render.
    changed: () => this.setState({}),
    reveal: (lineId) => {
      this.#revealed = lineId
    },
    focus: (fieldId) => {
      this.#focused = fieldId
    },
  })

  // Heard before the page's own answer to Escape.
  readonly #takeKey = (event: KeyboardEvent): void => {
    // Escape is held back from the page only if `takeEscape` had something to do with it.
    if (event.key !== "Escape") this.#training.press(event)
    else if (this.#training.takeEscape()) event.preventDefault()
  }

  readonly #objectToLeaving = (event: BeforeUnloadEvent): void => {
    // Cancelling this event makes the browser ask before it leaves, here only while the ticket has
    // lines.
    if (this.#training.hasLines) event.preventDefault()
  }

  override componentDidMount(): void {
    addEventListener("beforeunload", this.#objectToLeaving)
    addEventListener("keydown", this.#takeKey, { capture: true })
    // The local source answers with an empty record, so this keeps the demo till and merely
    // changes the status to the one for fictitious data.
    void this.#training.refresh("alimentaire", true)
    this.#timer = setInterval(() => this.#training.refreshQuietly(), REFRESH_MS)
  }

  override componentWillUnmount(): void {
    removeEventListener("beforeunload", this.#objectToLeaving)
    // The `capture` flag must match the one used when adding, or the listener stays.
    removeEventListener("keydown", this.#takeKey, { capture: true })
    clearInterval(this.#timer)
    // Makes an answer still on its way go unused and detaches the till, so neither redraws a
    // component that is gone.
    this.#training.end()
  }

  /** The till's own document can't scroll. */
  override componentDidUpdate(): void {
    const root = document.getElementById("pos-root")
    if (root !== null) this.#keyboard.follow(root)
    if (this.#focused !== undefined) document.getElementById(this.#focused)?.focus()
    this.#focused = undefined
    if (this.#revealed === undefined) return
    // The line id is escaped because it stands inside a selector. `nearest` doesn't scroll when
    // the line is already in view.
    document.querySelector(`[data-line="${CSS.escape(this.#revealed)}"]`)?.scrollIntoView({ block: "nearest" })
    this.#revealed = undefined
  }

  override render() {
    const { till, handle } = this.#training
    return (
      <div class="nativeApp">
        {this.#training.confirmsVoid ? this.#confirmation() : this.#status()}
        <div class="nativePage">{toElementTree(till.root, 0, handle, till.can)}</div>
      </div>
    )
  }

  #status() {
    const { status, failed } = this.#training
    return (
      <div class="nativeStatus">
        <b>FORMATION · Simulation locale</b>
        <span role="status" class={failed ? "failed" : ""}>
          {status}
        </span>
      </div>
    )
  }

  #confirmation() {
    // Both can be taken off the object because they are arrow functions that keep their `this`.
    const { askToVoid, voidTicket } = this.#training
    return (
      <div class="nativeStatus" role="alertdialog" aria-label="Annuler le ticket local ?">
        <b>Annuler le ticket local ?</b>
        <button type="button" class="button" onClick={() => askToVoid(false)}>
          Conserver
        </button>
        <button type="button" class="button danger" onClick={voidTicket}>
          Confirmer
        </button>
      </div>
    )
  }
}
