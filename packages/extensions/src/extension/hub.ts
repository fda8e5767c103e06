import { setImmediate as nextTurn } from "node:timers/promises"
import { type Chromium, type DevTools, type DevToolsSession, pageInEach, relay, resultOf } from "@ferrune/platform"
import type { Place } from "../shared/place.ts"
import type { Sent } from "../shared/sent.ts"
import { escaped } from "./ascii.ts"
import { RELAY_SCRIPT } from "./context-scripts.ts"
import { StoredItems } from "./stored-items.ts"
import { hearFailedWorkers } from "./worker-failures.ts"

/** Where a call comes from, as Chromium says it. */
export interface Sender {
  readonly id: string
  readonly url?: string
  readonly frameId?: number
  readonly documentId?: string
  /** The user's click or key led to the call. */
  readonly isByUser: boolean
  /** This alone the document says itself. */
  readonly place?: Place
}

export type Answer = (sender: Sender, name: string, args: ReadonlyArray<unknown>) => Promise<unknown>
type HearFailure = Parameters<typeof hearFailedWorkers>[1]

type Ask = readonly [
  isByUser: boolean,
  call: readonly [
    id: number,
    sender: Omit<Sender, "isByUser" | "place">,
    name: string,
    args: ReadonlyArray<unknown>,
    place?: Place,
  ],
]

const BINDING = "ferruneExtensions"

/**
 * As a text within the text: in an object literal `__proto__` would be no key like others. A single character that isn't ASCII
 * would make each process on the road take three times as long over a large text.
 */
export const literal = (value: unknown): string =>
  value === undefined
    ? "undefined"
    : `JSON.parse(${JSON.stringify(JSON.stringify(value).replace(/[^\0-\x7f]/g, escaped))})`

/**
 * The road between the main process and all extensions. They talk to our helper extension by Chromium's own messages, which
 * wake a worker that rests and let it rest again.
 */
export class Hub {
  readonly #chromium: Chromium
  readonly #answer: Answer
  readonly #hearFailure: HearFailure
  readonly stored: StoredItems
  readonly #page = pageInEach((devtools) => this.#open(devtools))

  constructor(chromium: Chromium, answer: Answer, hearFailure: HearFailure) {
    this.#chromium = chromium
    this.#answer = answer
    this.#hearFailure = hearFailure
    this.stored = new StoredItems(chromium)
  }

  /** Gives the first answer of the extension's contexts; nothing when none of them has one. */
  async send(id: string, message: Sent): Promise<{ readonly value: unknown } | undefined> {
    const page = await this.open()
    const { result } = await page.send(
      "Runtime.evaluate",
      { expression: `ferruneSend(${literal(id)}, ${literal(message)})`, awaitPromise: true, returnByValue: true },
      { timeout: 0 },
    )
    const answer = result.value as { value?: unknown; error?: string } | undefined
    if (answer?.error !== undefined) throw new Error(answer.error)
    return answer && { value: answer.value }
  }

  /** Runs a function of Chromium's own in our extension. */
  async run(name: string, args: ReadonlyArray<unknown>): Promise<unknown> {
    const page = await this.open()
    const expression = `chrome.${name}(...${literal(args)})`
    return resultOf(await page.send("Runtime.evaluate", { expression, awaitPromise: true, returnByValue: true })).value
  }

  open(): Promise<DevToolsSession> {
    return this.#page(this.#chromium.devtools)
  }

  async #open(devtools: DevTools): Promise<DevToolsSession> {
    const page = await relay.page(devtools)
    page.on("Runtime.bindingCalled", ({ name, payload }) => {
      if (name === BINDING) for (const ask of JSON.parse(payload) as ReadonlyArray<Ask>) void this.#hear(page, ask)
    })
    await page.send("Runtime.enable")
    await page.send("Runtime.addBinding", { name: BINDING })
    await page.send("Runtime.evaluate", { expression: RELAY_SCRIPT })
    await hearFailedWorkers(page, this.#hearFailure)
    return page
  }

  async #hear(page: DevToolsSession, [isByUser, [id, from, name, args, place]]: Ask): Promise<void> {
    // What the extension answered before that is on its way first.
    await nextTurn()
    const sender = { ...from, isByUser, ...(place ? { place } : {}) }
    const answer = await this.#answer(sender, name, args).then(
      (value) => ({ value }),
      (cause: unknown) => ({ error: cause instanceof Error ? cause.message : String(cause) }),
    )
    await page.send("Runtime.evaluate", { expression: `ferruneAnswer(${id}, ${literal(answer)})` }).catch(() => {})
  }
}
