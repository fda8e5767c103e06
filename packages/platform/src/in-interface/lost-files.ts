import type { Port } from "../shared/port.ts"
import { LOST_CHANNEL } from "../shared/port.ts"

const IMPORTED = /dynamically imported module: (\S+)/

const lostFile = ({ target, error }: ErrorEvent): string | undefined => {
  if (target instanceof HTMLScriptElement) return target.src
  if (target instanceof HTMLLinkElement && target.rel === "stylesheet") return target.href
  return IMPORTED.exec(String(error))?.[1]
}

/** For the first page of each partition, Chromium renews the connection to our files. What is asked for just then fails. */
export const tellLostFiles = (port: Port): void => {
  const tell = (event: ErrorEvent) => {
    const file = lostFile(event)
    if (file !== undefined) port.send(LOST_CHANNEL, file)
  }
  // The errors of elements don't bubble.
  addEventListener("error", tell, { capture: true })
}
