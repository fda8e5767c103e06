import type {} from "./driver.ts"

/** Where we are about to take the page; nothing for a reload or a close. */
export interface Departure {
  readonly url?: string
  readonly step?: -1 | 1
}

/** Finds out whether the document objects to being left, for departures that can't be held once they have begun. */
export const holdDepartures = (): void => {
  const { listen, on, send } = ferrune
  if (window !== top) return

  const objects = (): boolean => {
    if (!navigator.userActivation.hasBeenActive) return false
    const event = document.createEvent("BeforeUnloadEvent")
    event.initEvent("beforeunload", false, true)
    return !dispatchEvent(event) || event.returnValue !== ""
  }
  const keepsDocument = ({ url, step }: Departure): boolean => {
    if (step) return navigation.entries()[(navigation.currentEntry?.index ?? 0) + step]?.sameDocument ?? false
    return url?.startsWith(`${location.href.replace(/#.*/s, "")}#`) ?? false
  }
  on("objects", (departure: Departure) => !keepsDocument(departure) && objects())

  // What a service worker answers never pauses on its way.
  let held: NavigateEvent | undefined
  let isReleased = false
  listen(navigation as EventTarget, "navigate", (event: NavigateEvent) => {
    const { destination, navigationType } = event
    const isRepeatable = event.cancelable && !event.formData && navigationType !== "traverse"
    const leaves = !destination.sameDocument && event.downloadRequest === null
    if (!event.isTrusted || isReleased || !isRepeatable || !leaves) return
    if (!destination.url.startsWith(`${origin}/`) || !navigator.serviceWorker?.controller || !objects()) return
    event.preventDefault()
    held = event
    send("leaving", true, "latest")
  })
  on("leave", () => {
    if (!held) return
    isReleased = true
    if (held.navigationType === "reload") location.reload()
    else location[held.navigationType === "replace" ? "replace" : "assign"](held.destination.url)
    isReleased = false
  })
}
