import type {} from "./driver.ts"

interface PictureInPictureWindow {
  readonly window?: Window
}

/** Tells whether the document does something that must not be interrupted. */
export const reportActivity = (): void => {
  const { listen, unlisten, send } = ferrune
  const EDITS = ["input", "change"]
  const activity = { edited: false, pictured: false, floating: false }
  let wasInUse = false
  const change = (now: Partial<typeof activity>): void => {
    Object.assign(activity, now)
    const isInUse = Object.values(activity).some(Boolean)
    if (isInUse !== wasInUse) send("inUse", isInUse, "latest")
    wasInUse = isInUse
  }
  const edit = ({ isTrusted }: Event): void => {
    if (!isTrusted) return
    change({ edited: true })
    for (const type of EDITS) unlisten(document, type, edit)
  }
  for (const type of EDITS) listen(document, type, edit)
  listen(document, "enterpictureinpicture", () => change({ pictured: true }))
  listen(document, "leavepictureinpicture", () => change({ pictured: false }))
  listen(
    window,
    "pageshow",
    ({ persisted }: PageTransitionEvent) => persisted && wasInUse && send("inUse", true, "latest"),
  )

  const floating = (globalThis as { documentPictureInPicture?: EventTarget }).documentPictureInPicture
  if (floating)
    listen(floating, "enter", (event: Event & PictureInPictureWindow) => {
      if (!event.isTrusted || !event.window) return
      change({ floating: true })
      event.window.addEventListener("pagehide", () => change({ floating: false }), { once: true })
    })

  const playing = new Set<EventTarget>()
  const play = ({ type, target }: Event): void => {
    if (!target) return
    const before = playing.size
    if (type === "playing") playing.add(target)
    else playing.delete(target)
    if (playing.size !== before) send("playing", playing.size, "latest")
  }
  for (const type of ["playing", "pause", "ended", "emptied"]) listen(document, type, play)
}
