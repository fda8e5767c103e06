/*
 * Opens a bypass and ends it when the next load stops, or after a minute at most. Callers await it
 * before they start that load.
 */
import type { DevTools } from "../../devtools.ts"
import type { ControlledFrame } from "../frames/controlled-frame.ts"
import { bypassWorkers } from "./service-workers.ts"

const LOAD_LIMIT_MS = 60_000

/** Has the frame's next load go past the cache and the site's service worker. */
export const bypassCacheOnce = async (devtools: DevTools, { targetId, session }: ControlledFrame): Promise<void> => {
  const bypass = await bypassWorkers(devtools, targetId, true)
  await bypass.taken
  let hasStarted = false
  const end = () => {
    clearTimeout(limit)
    for (const stop of stops) stop()
    bypass.end()
  }
  const limit = setTimeout(end, LOAD_LIMIT_MS).unref()
  const stops = [
    session.on("Page.frameStartedNavigating", ({ frameId }) => {
      // An earlier load may still report its stop, which would end the bypass too soon.
      hasStarted ||= frameId === targetId
    }),
    session.on("Page.frameStoppedLoading", ({ frameId }) => hasStarted && frameId === targetId && end()),
  ]
}
