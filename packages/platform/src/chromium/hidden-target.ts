import { setTimeout as wait } from "node:timers/promises"
import { type DevTools, DevToolsError } from "../devtools.ts"

const OPEN_TRIES = 500
const OPEN_PAUSE_MS = 20
const PATIENCE = { timeout: 60_000 }

/** In its first moments Chromium can say that remote debugging is off, over the very pipe that shows it is on. */
export const openHidden = async ({ browser }: DevTools, url: string): Promise<string> => {
  for (let tries = 1; ; tries++)
    try {
      const { targetId } = await browser.send("Target.createTarget", { url, hidden: true }, PATIENCE)
      return targetId
    } catch (cause) {
      if (!(cause instanceof DevToolsError) || cause.failure !== "Refused" || tries === OPEN_TRIES) throw cause
      await wait(OPEN_PAUSE_MS)
    }
}
