import type { DevToolsSession } from "../../devtools.ts"
import { PageFrame } from "../frames/frame-tree.ts"
import { runIsolated } from "../scripts/frame-scripts.ts"
import { DRIVER_WORLD } from "../scripts/page-scripts.ts"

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
  readonly frame: PageFrame

  constructor(session: DevToolsSession, frameId: string) {
    this.frame = new PageFrame(frameId, undefined, session)
    // The driver doesn't run there, but what is searched for is kept under its name.
    void this.#run("globalThis.ferrune = {}")
  }

  get isHere(): boolean {
    return !this.frame.session.isClosed
  }

  /** True once the user has done something there, false when it went away before. */
  async whenTouched(): Promise<boolean> {
    return (await this.#run(until("pointerdown keydown input change"), 0)) === true
  }

  async whenEdited(): Promise<boolean> {
    return (await this.#run(until("input change"), 0)) === true
  }

  /** Chromium asks no frame that is removed with what it lies in. */
  async objects(): Promise<boolean> {
    return (await this.#run(OBJECTS, PATIENCE_MS)) === true
  }

  /** Settles when the preview closes. */
  async print(): Promise<void> {
    await this.#run("print()", 0)
  }

  async #run(expression: string, timeout = PATIENCE_MS): Promise<unknown> {
    // Nothing comes of a document that goes away meanwhile.
    return this.isHere ? runIsolated(this.frame, DRIVER_WORLD, expression, timeout).catch(() => undefined) : undefined
  }
}
