import type { TillEnvironment, TillKeyEvent, TillWindow } from "../environment.ts"
import type { BootRecord, StaffMember } from "../records/boot.ts"
import type { RegisterState } from "../records/register-state.ts"
import type { OpenSheet } from "../records/sheets.ts"
import type { Ticket } from "../records/ticket.ts"
import { TillRuntime } from "../runtime.ts"
import type { View } from "../state.ts"
import { TrainingActionGate } from "./action-gate.ts"
import { TrainingRegisterServer } from "./training-register.ts"
import { VirtualNode } from "./virtual-node.ts"

/** What the training page reads of the till's public interface. */
export interface TrainingApi {
  readonly cur: () => Ticket | null
  readonly view: () => View
  readonly sheet: () => OpenSheet | null
  readonly state: () => RegisterState
  readonly staff: () => StaffMember | null
  readonly boot: BootRecord
}

export interface TrainingTill {
  readonly root: VirtualNode
  readonly pos: TrainingApi
  readonly find: (id: string) => VirtualNode | null
  /** Does what a tap on the control with this `data-act` does; fails when there is none, or none that is offered. */
  readonly action: (actionText: string) => void
  readonly can: (node: VirtualNode) => boolean
  /** A key of the keyboard, or of a scanner that types; `focusedId` is the field that has the focus. */
  readonly press: (event: KeyboardEvent, focusedId: string) => void
  /** Tells of drawings, notices and the line to scroll to. Without a listener it stops telling. */
  readonly subscribe: (listener?: TrainingListener) => void
}

interface TrainingListener {
  readonly drawn: () => void
  readonly notice: (message: string, kind: string) => void
  readonly reveal: (node: VirtualNode) => void
  readonly focus: (node: VirtualNode) => void
}

const PAGE = `<div id="pos-root" class="pos"><p class="pos-splash">Ouverture de la caisse…</p></div>
<script type="application/json" id="pos-boot">__QUARN_DATA__</script>`

const memoryStorage = () => {
  const values = new Map<string, string>()
  return {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
    removeItem: (key: string) => void values.delete(key),
  }
}

/** Nothing happens by itself in a training till. */
const never = (): number => 0

/** What the page around the till's document knows of the keyboard. */
interface Keyboard {
  focused: VirtualNode | null
  readonly listeners: Array<(event: TillKeyEvent) => void>
}

/** A till takes nothing for done that it isn't told is. */
const trainingFetch = (currentTicket: () => Ticket | null): TillEnvironment["fetch"] => {
  const answer = TrainingRegisterServer(currentTicket)
  return async (address, request) => {
    const { status, json } = await answer(address, request)
    return { status, json: async () => ({ ok: status < 400, ...((await json()) as object) }) }
  }
}

const environmentOf = (top: VirtualNode, keyboard: Keyboard, currentTicket: () => Ticket | null): TillEnvironment => {
  const localStorage = memoryStorage()
  const window: { -readonly [Name in keyof TillWindow]: TillWindow[Name] } = {
    matchMedia: () => ({ matches: false }),
    // Its page tells of no scrolling, so everything is drawn at once.
    innerWidth: Number.POSITIVE_INFINITY,
    innerHeight: 1,
    addEventListener: () => {},
    localStorage,
  }
  window.self = window
  window.top = window
  return {
    window,
    document: {
      documentElement: top,
      getElementById: (id) => top.querySelector(`#${id}`),
      addEventListener: (type, listener) => {
        if (type === "keydown") keyboard.listeners.push(listener)
      },
      get activeElement() {
        return keyboard.focused
      },
    },
    navigator: { onLine: true },
    history: {},
    location: { search: "", pathname: "/app/pos" },
    localStorage,
    sessionStorage: localStorage,
    fetch: trainingFetch(currentTicket),
    setInterval: never,
    setTimeout: never,
    clearTimeout: () => {},
    // Its document is drawn at once.
    requestAnimationFrame: (run) => run(),
  }
}

const isTrainingRecord = ({ shop, state, establishment }: BootRecord): boolean =>
  Boolean(shop?.id) && state?.demo === "shared" && state.training === true && Array.isArray(establishment?.menu)

/** Starts a till of its own in a document in memory. It sells for training only, and refuses any other record. */
export const bootTrainingTill = (record: BootRecord): TrainingTill => {
  if (!isTrainingRecord(record)) throw new Error("Formation requise")
  const top = new VirtualNode("html")
  top.innerHTML = PAGE
  const find = (id: string): VirtualNode | null => top.querySelector(`#${id}`)
  const boot = find("pos-boot")
  const root = find("pos-root")
  if (boot === null || root === null) throw new Error("The till's page has lost its root")
  boot.textContent = JSON.stringify(record)
  const keyboard: Keyboard = { focused: null, listeners: [] }
  const environment = environmentOf(top, keyboard, () => pos().cur())
  const pos = () => environment.window.qevPos as TrainingApi
  TillRuntime(environment)
  const can = (node: VirtualNode): boolean => TrainingActionGate(node, pos())
  return {
    root,
    pos: pos(),
    find,
    can,
    press: (event, focusedId) => {
      keyboard.focused = focusedId === "" ? null : find(focusedId)
      // The till reads the key alone, never the element of the page that it was pressed on.
      for (const listener of keyboard.listeners) listener(event as unknown as TillKeyEvent)
    },
    action: (actionText) => {
      const node = root.querySelectorAll("[data-act]").find(({ attrs }) => attrs.get("data-act") === actionText)
      if (node === undefined) throw new Error(`Absent ${actionText}`)
      if (!can(node) || actionText === "conn" || actionText === "voidticket") {
        throw new Error(`Unavailable ${actionText}`)
      }
      root.fire("click", node)
    },
    subscribe: (listener) => {
      root.onRender = listener?.drawn
      root.onReveal = listener?.reveal
      root.onFocus = listener?.focus
      const window: { zintToast?: TillWindow["zintToast"] } = environment.window
      if (listener === undefined) delete window.zintToast
      else window.zintToast = listener.notice
    },
  }
}
