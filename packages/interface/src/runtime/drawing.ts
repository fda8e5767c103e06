import { options } from "preact"
import { command } from "./command.ts"
import { followTransition } from "./pass-presses.ts"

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

// The browser takes a picture of the old state first; until it has, nothing new may be drawn.
const holdForTransition = (type: string): void => {
  if (held || document.startViewTransition === undefined) return
  if (document.hidden || matchMedia("(prefers-reduced-motion: reduce)").matches) return
  // While a transition runs, Chromium draws nothing of other sites' frames, such as those of mods.
  if (document.querySelector("iframe")) return
  held = true
  let released = false
  const release = () => {
    if (released) return
    released = true
    clearTimeout(deadline)
    held = false
    flush()
  }
  // An element's own transition would cost less, but Chromium gives it up as soon as one of its rows is removed.
  const transition = document.startViewTransition({ update: release, types: [type] })
  // A document that isn't painted takes its picture late; it must not stand still for that.
  const deadline = setTimeout(() => {
    transition.skipTransition()
    release()
  }, LONGEST_HOLD)
  followTransition(transition)
  transition.ready.catch(ignoreSkipped)
  transition.updateCallbackDone.catch(reportError)
}

const ignoreSkipped = (reason: unknown): void => {
  if (reason instanceof DOMException && ["AbortError", "InvalidStateError", "TimeoutError"].includes(reason.name))
    return
  reportError(reason)
}

const transitionCommand = command("drawing/Transition", {
  run: ({ type }: { readonly type: string }) => holdForTransition(type),
})
/** Draws what this update changed inside a view transition of the type. */
export const drawInTransition = (type: string) => transitionCommand({ type })
