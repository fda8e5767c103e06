import type { Protocol } from "devtools-protocol"
import type { DevToolsSession } from "../../devtools.ts"
import { unlessGone } from "../../unless-gone.ts"

/** Out of reach of the document's own scripts. */
const WORLD = "ferruneCover"
/** One that hangs is left unasked. */
const PATIENCE_MS = 2_000

const until = (types: string): string => `new Promise((resolve) => {
  for (const type of ${JSON.stringify(types.split(" "))})
    addEventListener(type, ({ isTrusted }) => isTrusted && resolve(true), { capture: true, passive: true })
})`

const OBJECTS = `(() => {
  if (!navigator.userActivation.hasBeenActive) return false
  const event = document.createEvent("BeforeUnloadEvent")
  event.initEvent("beforeunload", false, true)
  dispatchEvent(event)
  return event.defaultPrevented || event.returnValue !== ""
})()`

/** The document of an extension that lies above the frame of its page: the user works in it, and the frame hears nothing of that. */
export class CoveringDocument {
  readonly #session: DevToolsSession
  readonly #world: Promise<number | undefined>

  constructor(session: DevToolsSession, frameId: string) {
    this.#session = session
    this.#world = unlessGone(session.send("Page.createIsolatedWorld", { frameId, worldName: WORLD })).then(
      (world) => world?.executionContextId,
    )
  }

  /** Whether the user has done something there; never settles before, and not with true once it is gone. */
  whenTouched(): Promise<boolean> {
    return this.#ask(until("pointerdown keydown input change"), 0)
  }

  whenEdited(): Promise<boolean> {
    return this.#ask(until("input change"), 0)
  }

  /** Chromium asks no frame that is removed with what it lies in. */
  objects(): Promise<boolean> {
    return this.#ask(OBJECTS, PATIENCE_MS)
  }

  async #ask(expression: string, timeout: number): Promise<boolean> {
    const contextId = await this.#world
    if (contextId === undefined || this.#session.isClosed) return false
    const asked = { expression, contextId, awaitPromise: true, returnByValue: true }
    const answer = await unlessGone<Protocol.Runtime.EvaluateResponse>(
      this.#session.send("Runtime.evaluate", asked, { timeout }),
    )
    return answer?.result.value === true
  }
}
