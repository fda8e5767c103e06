import { options } from "preact"
import { passPresses } from "./pass-presses.ts"

let waiting: (() => void) | undefined
let held = false
let onceDrawn: Array<() => void> = []

const flush = (): void => {
  if (held) return
  const draw = waiting
  waiting = undefined
  try {
    draw?.()
  } finally {
    const told = onceDrawn
    onceDrawn = []
    for (const tell of told) tell()
  }
}

options.debounceRendering = (draw) => {
  waiting = draw
  queueMicrotask(flush)
}

/** Resolves once the document shows every model changed so far. */
export const drawn = (): Promise<void> =>
  waiting === undefined ? Promise.resolve() : new Promise((tell) => onceDrawn.push(tell))

const LONGEST_HOLD = 250

/** Elements have it as documents do, which the DOM's types don't know yet. */
type Scope = Element & Partial<Pick<Document, "startViewTransition">>

/** The browser takes a picture of the old state first; until it has, nothing new may be drawn. */
export const holdForTransition = (type: string, scope: Scope | null): void => {
  if (held || scope?.startViewTransition === undefined) return
  if (document.hidden || matchMedia("(prefers-reduced-motion: reduce)").matches) return
  held = true
  let released = false
  const release = () => {
    if (released) return
    released = true
    clearTimeout(deadline)
    held = false
    flush()
  }
  const transition = scope.startViewTransition({ update: release, types: [type] })
  // A document that nobody paints takes its picture late; it must not stand still for that.
  const deadline = setTimeout(() => {
    transition.skipTransition()
    release()
  }, LONGEST_HOLD)
  passPresses(transition)
  transition.ready.catch(ignoreSkipped)
  transition.updateCallbackDone.catch(reportError)
}

const ignoreSkipped = (reason: unknown): void => {
  if (reason instanceof DOMException && ["AbortError", "InvalidStateError", "TimeoutError"].includes(reason.name))
    return
  reportError(reason)
}
