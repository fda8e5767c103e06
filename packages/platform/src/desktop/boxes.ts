export type { BoxAnswer, BoxContent } from "../shared/host-requests.ts"

import type { HostDocument } from "../host/host-document.ts"
import type { BoxAnswer, BoxContent } from "../shared/host-requests.ts"
import type { NativeView } from "../window/view.ts"

interface BoxOptions {
  /** Takes the question back. */
  readonly signal?: AbortSignal
  /** It comes before all questions that the window still has. */
  readonly isUrgent?: boolean
  /** Runs once the box is on screen, where one after the other is shown. */
  readonly onShown?: (() => void) | undefined
}

let lastId = 0

/** Asks the user something in a window. Nothing when the box could not be shown, or its window is gone. */
export const askInWindow = async (
  { host }: { readonly host?: HostDocument | undefined },
  content: BoxContent,
  { signal, isUrgent = false, onShown }: BoxOptions = {},
): Promise<BoxAnswer | undefined> => {
  if (!host || host.isClosed || signal?.aborted) return undefined
  const id = ++lastId
  const takeBack = () => host.tell("boxes.takeBack", { id })
  signal?.addEventListener("abort", takeBack, { once: true })
  const stop = onShown && host.on("boxes.shown", (shown) => shown.id === id && onShown())
  try {
    const answer = await host.call("boxes.ask", { id, content, isUrgent }, { timeout: 0 })
    return answer ?? undefined
  } catch (cause) {
    if (!host.isClosed) console.error("A question could not be shown", cause)
    return undefined
  } finally {
    stop?.()
    signal?.removeEventListener("abort", takeBack)
  }
}

/** The same for what a view shows. The question ends with that, whoever closes it, and when it moves to another window. */
export const askForView = async (view: NativeView, content: BoxContent, signal: AbortSignal) => {
  const left = new AbortController()
  const stops = (["hosted", "destroyed"] as const).map((event) => view.on(event, () => left.abort()))
  const answer = await askInWindow(view, content, { signal: AbortSignal.any([signal, left.signal]) })
  for (const stop of stops) stop()
  return answer
}
