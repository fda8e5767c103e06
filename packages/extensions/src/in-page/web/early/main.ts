import type { Condition } from "../../../shared/condition.ts"
import { isMeantHere } from "./meant-here.ts"

export { isMeantHere }

type Run = () => void

/**
 * An observer hears of the root after the first piece of the page, and the platform says it at once. A blank frame is whole before
 * either, and its page may use it.
 */
const ROOTED = ["ferrunerooted", "readystatechange"]

/** Extensions expect the document's root, which comes just before the page's first script. */
const whenRooted = (run: Run): void => {
  if (document.documentElement) {
    run()
    return
  }
  const observer = new MutationObserver(() => begin())
  const begin = () => {
    if (!document.documentElement) return
    observer.disconnect()
    for (const event of ROOTED) document.removeEventListener(event, begin)
    run()
  }
  observer.observe(document, { childList: true })
  for (const event of ROOTED) document.addEventListener(event, begin)
}

/**
 * What a page reaches of a frame or window that is still to load is a document that never shows. It hands its world on to the
 * next one, for which Chromium runs nothing anew.
 */
const inEachDocument = (run: Run): void => {
  const passing = document
  const isPassing = passing.URL === "about:blank" && passing.readyState === "complete"
  if (!isPassing) run()
  const { scheduler } = globalThis as unknown as {
    scheduler: { postTask: (task: Run, options: { priority: string }) => Promise<void> }
  }
  // The next document is there by then, but nothing of it has been read.
  const renew = () => void scheduler.postTask(() => document !== passing && run(), { priority: "user-blocking" })
  if (isPassing) addEventListener("pagehide", renew)
}

/** A script that fails keeps no other from running. */
const attempt = (run: Run): void => {
  try {
    run()
  } catch (cause) {
    queueMicrotask(() => {
      throw cause
    })
  }
}

/** What lies on a shelf, by its name. */
type Parts = Readonly<Record<string, (whenRooted: (run: Run) => void) => void>>

interface MeantScript {
  /** Nothing for every document. */
  readonly condition: Condition | null
  /** The names of its parts. */
  readonly parts: ReadonlyArray<string>
  /** The name of what runs in the page's own world. */
  readonly inPage: string | null
}

/** Clears a world's shelf before the page could look, and runs what is meant for the document. */
export const runMeant = (shelf: string, scripts: ReadonlyArray<MeantScript>): void => {
  const shelves = globalThis as unknown as Record<string, Parts | undefined>
  const shelved = shelves[shelf]
  delete shelves[shelf]
  if (shelved === undefined) return
  inEachDocument(() => {
    for (const { condition, parts, inPage } of scripts)
      attempt(() => {
        if (condition !== null && !isMeantHere(condition)) return
        for (const part of parts) shelved[part]!(whenRooted)
        if (inPage !== null) whenRooted(() => void dispatchEvent(new Event(inPage)))
      })
  })
}
