import { vi } from "vitest"
import type { PublicTill } from "../addons/public-till.ts"
import type { TillEnvironment, TillKeyEvent, TillRequest, TillResponse, TillWindow } from "../environment.ts"
import type { BootRecord } from "../records/boot.ts"
import type { Client } from "../records/client.ts"
import type { PayState } from "../records/payment.ts"
import type { Payment } from "../records/sale.ts"
import { makeInOrder } from "../register/in-order.ts"
import { TillRuntime } from "../runtime.ts"
import { VirtualNode } from "../training/virtual-node.ts"
import type { StandInRegister } from "./register.fixture.ts"

/**
 * How the way to the register is. `lost`: it does what it is asked, and its answer never arrives. `resent`: the browser then
 * sends the same again by itself.
 */
export type Road = "open" | "away" | "lost" | "resent"

export const storage = (values = new Map<string, string>()) => ({
  values,
  getItem: (key: string) => values.get(key) ?? null,
  setItem: (key: string, value: string) => void values.set(key, value),
})

/** The tabs that share a storage: each hears what the others write, and they can wait for each other. */
const tabsOf = new WeakMap<
  object,
  { readonly open: Set<TillAtWork>; readonly inOrder: ReturnType<typeof makeInOrder> }
>()

const keyEvent = (key: string, target: VirtualNode): TillKeyEvent => ({
  key,
  target,
  ctrlKey: false,
  metaKey: false,
  altKey: false,
  isComposing: false,
  preventDefault: () => {},
  stopPropagation: () => {},
})

interface Options {
  readonly boot: BootRecord
  readonly register: StandInRegister
  readonly search?: string
  readonly kept?: ReturnType<typeof storage>
  /** What outlives a reload of the page, and not its tab. */
  readonly session?: ReturnType<typeof storage>
  readonly agrees?: boolean
  /** What the page's window has besides. */
  readonly window?: Partial<TillWindow>
}

/** A till on a document in memory, against a register in memory, by a clock that only tests move. */
export class TillAtWork {
  readonly #top = new VirtualNode("html")
  readonly #listeners = new Map<string, Array<(event: never) => void>>()
  readonly #register: StandInRegister
  readonly #timers: Array<ReturnType<typeof setTimeout>> = []
  readonly environment: TillEnvironment
  readonly notices: Array<string> = []
  readonly questions: Array<string> = []
  readonly kept: ReturnType<typeof storage>
  road: Road = "open"
  /** How long each answer takes, in milliseconds. */
  slowness = 0
  /** How long a request waits for a register that is away, in milliseconds. */
  patience = 0
  /** How long a request is under way, in milliseconds. */
  distance = 0
  focused: VirtualNode | null = null

  constructor({ boot, register, kept = storage(), agrees = true, ...page }: Options) {
    this.#register = register
    this.kept = kept
    this.#top.innerHTML = `<div id="pos-root"></div><script id="pos-boot"></script>`
    const bootElement = this.#top.querySelector("#pos-boot")
    if (bootElement !== null) bootElement.textContent = JSON.stringify(boot)
    this.environment = this.#makeEnvironment(page)
    TillRuntime(this.environment, (question) => {
      this.questions.push(question)
      return agrees
    })
  }

  #makeEnvironment({ search = "", session = storage(), window: more }: Partial<Options>): TillEnvironment {
    const at = this
    const listen = (type: string, listener: (event: never) => void): void => {
      this.#listeners.set(type, [...(this.#listeners.get(type) ?? []), listener])
    }
    const tabs = tabsOf.get(this.kept) ?? { open: new Set(), inOrder: makeInOrder() }
    tabsOf.set(this.kept, tabs)
    tabs.open.add(this)
    const localStorage = {
      getItem: this.kept.getItem,
      setItem: (key: string, value: string) => {
        this.kept.setItem(key, value)
        for (const tab of tabs.open) if (tab !== this) setTimeout(() => tab.tell("storage", { key }))
      },
    }
    const window: TillWindow = {
      matchMedia: () => ({ matches: false }),
      addEventListener: listen,
      localStorage,
      zintToast: (message) => void this.notices.push(message),
      ...more,
    }
    return {
      window,
      document: {
        documentElement: this.#top,
        getElementById: (id) => this.#top.querySelector(`#${id}`),
        addEventListener: listen,
        get activeElement() {
          return at.focused
        },
      },
      navigator: { onLine: true, locks: { request: tabs.inOrder } },
      history: {},
      location: { search, pathname: "/app/pos" },
      localStorage,
      sessionStorage: session,
      fetch: (address, request) => this.#fetch(address, request),
      setInterval: (run, millis) => this.#keep(setInterval(run, millis)),
      setTimeout: (run, millis) => this.#keep(setTimeout(run, millis)),
      clearTimeout: (timer) => clearTimeout(timer as ReturnType<typeof setTimeout>),
      requestAnimationFrame: (run) => setTimeout(run, 16),
    }
  }

  async #fetch(address: string, request: TillRequest = {}): Promise<TillResponse> {
    const road = this.road
    if (road === "away") {
      if (this.patience > 0) await new Promise((failed) => setTimeout(failed, this.patience))
      throw new TypeError("Failed to fetch")
    }
    if (this.distance > 0) await new Promise((arrived) => setTimeout(arrived, this.distance))
    const body = request.body === undefined ? undefined : JSON.parse(request.body)
    if (road === "resent") this.#register.answerTill(address, body)
    const [status, reply] = structuredClone(this.#register.answerTill(address, body))
    if (road === "lost") throw new TypeError("Failed to fetch")
    if (this.slowness > 0) {
      await new Promise((resolve, reject) => {
        setTimeout(resolve, this.slowness)
        request.signal?.addEventListener("abort", reject)
      })
    }
    return { status, json: async () => reply }
  }

  #keep(timer: ReturnType<typeof setTimeout>): ReturnType<typeof setTimeout> {
    this.#timers.push(timer)
    return timer
  }

  get pos(): PublicTill & {
    readonly pay: () => PayState | null
    readonly client: () => Client | null
    readonly addPayment: (payment: Payment) => void
    readonly recoveryState: () => object
    readonly customerBasket: () => { readonly total: number }
  } {
    return this.environment.window.qevPos as never
  }

  /** Everything that can be read on the screen. */
  get text(): string {
    return (this.#top.querySelector("#pos-root")?.textContent ?? "").replace(/\s+/g, " ")
  }

  #find(action: string): VirtualNode | undefined {
    return this.#top
      .querySelectorAll("[data-act]")
      .find((node) => node.getAttribute("data-act") === action && !node.disabled)
  }

  /** Whether there is something to press for this `data-act`. */
  offers(action: string): boolean {
    return this.#find(action) !== undefined
  }

  #control(action: string): VirtualNode {
    const control = this.#find(action)
    if (control === undefined) throw new Error(`Nothing to press for ${action} in: ${this.text}`)
    return control
  }

  #point(type: "pointerdown" | "pointerup", target: VirtualNode): void {
    const event = { ...keyEvent("", target), button: 0, movementX: 0, movementY: 0 }
    for (const listener of this.#top.querySelector("#pos-root")?.handlers.get(type) ?? []) listener(event)
  }

  /** Presses the controls with these `data-act` one after the other, and lets pass what needs no time. */
  async tap(...actions: ReadonlyArray<string>): Promise<void> {
    for (const action of actions) {
      const target = this.#control(action)
      this.#point("pointerdown", target)
      this.#point("pointerup", target)
      target.click()
      await this.pass(0)
    }
  }

  /** Keeps the pointer on a control for a while. */
  async hold(action: string, millis: number): Promise<void> {
    const target = this.#control(action)
    this.#point("pointerdown", target)
    await this.pass(millis)
    this.#point("pointerup", target)
    // What has opened lies over the control, which then gets no click.
    if (this.pos.sheet() === null) target.click()
    await this.pass(0)
  }

  /** Ends the page. What it kept in the browser's storage stays as it is now. */
  close(): ReturnType<typeof storage> {
    this.road = "away"
    for (const timer of this.#timers) clearInterval(timer)
    return storage(new Map(this.kept.values))
  }

  #field(id: string): VirtualNode {
    const field = this.#top.querySelector(`#${id}`)
    if (field === null) throw new Error(`No field ${id} in: ${this.text}`)
    return field
  }

  async type(id: string, text: string): Promise<void> {
    const field = this.#field(id)
    field.value = text
    this.#top.querySelector("#pos-root")?.fire("input", field)
    await this.pass(0)
  }

  async tick(id: string): Promise<void> {
    const box = this.#field(id)
    this.#top.querySelector("#pos-root")?.fire("input", Object.assign(box, { checked: true }))
    await this.pass(0)
  }

  async press(...keys: ReadonlyArray<string>): Promise<void> {
    for (const key of keys) this.tell("keydown", keyEvent(key, this.focused ?? this.#top))
    await this.pass(0)
  }

  tell(type: string, event: unknown = {}): void {
    for (const listener of this.#listeners.get(type) ?? []) listener(event as never)
  }

  /** Moves the clock. */
  async pass(millis: number): Promise<void> {
    await vi.advanceTimersByTimeAsync(millis)
  }
}
