import type { BootRecord } from "../records/boot.ts"
import { clockText } from "../start/timers.ts"
import { DEMO_LINKS, type DemoKind } from "./action-gate.ts"
import { bootTrainingTill, type TrainingTill } from "./boot-training-till.ts"
import { DemoEstablishment } from "./demo-establishment.ts"
import { trainingRecordSource } from "./record-source.ts"
import type { VirtualNode } from "./virtual-node.ts"

const UNFINISHED = "Ticket en cours · Terminez ou retirez les articles"
const LOCAL = "Boulangerie · Données fictives"

interface TrainingOptions {
  /** Something to draw has changed. */
  readonly changed: () => void
  readonly reveal?: (lineId: string) => void
  readonly focus?: (fieldId: string) => void
  readonly source?: (kind: DemoKind) => Promise<string>
}

/** The training page without its drawing: the current till, and what the user does to it. */
export class LocalTraining {
  readonly #options: TrainingOptions
  #till: TrainingTill
  #kind: DemoKind = "alimentaire"
  #refreshes = 0
  #refreshing = false
  #skippedFor: DemoKind | undefined
  #actions = 0
  /** Where the shop's record comes from: the status while there is nothing else to tell. */
  #source = "Catalogue local"
  status = this.#source
  failed = false
  /** The user wants to drop the ticket and is asked whether they do. */
  confirmsVoid = false

  constructor(options: TrainingOptions) {
    this.#options = options
    this.#till = this.#follow(bootTrainingTill(DemoEstablishment))
  }

  get till(): TrainingTill {
    return this.#till
  }

  /** A sale has begun, and would be lost with the page. */
  get hasLines(): boolean {
    return (this.#till.pos.cur()?.lines.length ?? 0) > 0
  }

  /** A click on a control, or with `value` the new text of a field. */
  readonly handle = (node: VirtualNode, value?: string, clicks?: number): void => {
    if (value === undefined && !this.#till.can(node)) return
    const action = node.getAttribute("data-act") ?? ""
    const link = DEMO_LINKS.get(node.getAttribute("href") ?? "")
    if (link !== undefined) void this.refresh(link, true)
    else if (this.#till.pos.sheet()?.kind === "staffpin" && action !== "staff-skip" && action !== "sheet:close") {
      this.#say("Utilisez le mode visiteur en formation")
    } else if (action === "voidticket" && this.hasLines) this.askToVoid(true)
    else if (action === "conn") void this.refresh(this.#kind, true)
    else this.#pass(node, action, value, clicks)
  }

  /** A key pressed on the page, or sent by a scanner. */
  readonly press = (event: KeyboardEvent): void => {
    if (this.#till.pos.sheet()?.kind === "staffpin") return
    const focused = document.activeElement
    const field = focused instanceof HTMLInputElement ? focused.id : ""
    this.#beginAction()
    this.#till.press(event, field)
    this.#options.changed()
  }

  /** What was told of the user's last action is over with the next. */
  #beginAction(): void {
    this.#actions += 1
    this.status = this.#source
    this.failed = false
  }

  #pass(node: VirtualNode, action: string, value: string | undefined, clicks: number | undefined): void {
    if (action === "staff-skip") this.#skippedFor = this.#kind
    this.confirmsVoid = false
    this.#beginAction()
    try {
      if (value !== undefined) node.value = value
      this.#till.root.fire(value === undefined ? "click" : "input", node, clicks)
    } catch (error) {
      reportError(error)
      this.#say("Action non prise en charge", true)
    }
    this.#options.changed()
  }

  /** Closes what lies over the till's screen. `false` when nothing does and no sale would be lost with the page. */
  takeEscape(): boolean {
    this.#beginAction()
    if (this.confirmsVoid) this.askToVoid(false)
    else if (this.#till.pos.sheet() !== null) this.#till.action("sheet:close")
    else if (this.hasLines) this.#say(UNFINISHED)
    else return false
    return true
  }

  readonly askToVoid = (asks: boolean): void => {
    this.confirmsVoid = asks
    this.#options.changed()
  }

  /** The ticket lives in the till alone: a new till of the same shop has none. */
  readonly voidTicket = (): void => {
    this.#replace(this.#boot(this.#till.pos.boot, this.#kind))
    this.confirmsVoid = false
    this.#say("Ticket annulé")
  }

  /** Asks for a newer record of the shop. What the user does meanwhile goes first. */
  async refresh(kind: DemoKind, shown: boolean): Promise<void> {
    if (this.#refreshing) return
    if (this.hasLines) {
      if (shown) this.#say(UNFINISHED)
      return
    }
    this.#refreshing = true
    this.#refreshes += 1
    const [refresh, actions] = [this.#refreshes, this.#actions]
    if (shown) this.#say("Actualisation…")
    const next = await this.#load(kind)
    this.#refreshing = false
    if (refresh !== this.#refreshes) return
    if (next === undefined) this.#sayFrom(LOCAL)
    else if (this.hasLines || actions !== this.#actions) {
      if (shown) this.#say("Actualisation différée")
    } else if (shown || this.#fits(next)) this.#take(next, kind, shown)
  }

  /** A page that is left takes no late answer. */
  end(): void {
    this.#refreshes += 1
    this.#till.subscribe()
  }

  /** Whether a refresh that the user didn't ask for disturbs nothing. */
  get isIdle(): boolean {
    return !this.hasLines && this.#till.pos.sheet() === null && !this.#till.find("menu-search-input")?.value
  }

  refreshQuietly(): void {
    if (this.isIdle) void this.refresh(this.#kind, false)
  }

  #fits(next: TrainingTill): boolean {
    return this.#till.pos.sheet() === null && next.pos.view() === this.#till.pos.view()
  }

  #take(next: TrainingTill, kind: DemoKind, shown: boolean): void {
    const category = this.#till.root
      .querySelectorAll('[data-act^="cat:"]')
      .find((node) => node.getAttribute("data-on") === "1")
      ?.getAttribute("data-act")
    const same = next.root.querySelectorAll("[data-act]").some((node) => node.getAttribute("data-act") === category)
    if (!shown && category && same) next.action(category)
    this.#replace(next)
    this.#kind = kind
    this.#sayFrom(`Synchronisé à ${clockText().replace(":", " h ")}`)
  }

  async #load(kind: DemoKind): Promise<TrainingTill | undefined> {
    try {
      const text = await (this.#options.source ?? trainingRecordSource)(kind)
      return text === "" ? undefined : this.#boot(JSON.parse(text), kind)
    } catch {
      // The shop that is shown stays.
      return undefined
    }
  }

  #boot(record: BootRecord, kind: DemoKind): TrainingTill {
    const till = bootTrainingTill(record)
    if (till.pos.sheet()?.kind === "staffpin" && this.#skippedFor === kind) till.action("staff-skip")
    return till
  }

  #replace(till: TrainingTill): void {
    this.#till.subscribe()
    this.#till = this.#follow(till)
  }

  #follow(till: TrainingTill): TrainingTill {
    till.subscribe({
      drawn: this.#options.changed,
      notice: (message, kind) => this.#say(message, kind === "error"),
      focus: ({ id }) => this.#options.focus?.(id),
      reveal: (node) => this.#options.reveal?.(node.getAttribute("data-line") ?? ""),
    })
    return till
  }

  #sayFrom(source: string): void {
    this.#source = source
    this.#say(source)
  }

  #say(status: string, failed = false): void {
    this.status = status
    this.failed = failed
    this.#options.changed()
  }
}
