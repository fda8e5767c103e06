/*
 * Listens for the user's edits, for media and for floating windows, and sends on what changes.
 * Edits count once per document, while whatever plays or floats is kept in one set, of which only
 * the size is sent.
 */
import type {} from "./driver.ts"

interface PictureInPictureWindow {
  readonly window?: Window
}

/** Tells whether the document does something that must not be interrupted. */
export const reportActivity = (): void => {
  const { listen, unlisten, send } = ferrune
  const EDITS = ["input", "change"]
  let isEdited = false
  const edit = ({ isTrusted }: Event): void => {
    if (!isTrusted) return
    isEdited = true
    send("edited", true)
    // The first trusted edit settles the matter, so later ones cost nothing.
    for (const type of EDITS) unlisten(document, type, edit)
  }
  for (const type of EDITS) listen(document, type, edit)

  /** What plays in the document or floats outside it. */
  const playing = new Set<EventTarget | string>()
  const play = (what: EventTarget | string, isPlaying: boolean): void => {
    const before = playing.size
    if (isPlaying) playing.add(what)
    else playing.delete(what)
    // A video that plays and is pictured counts as 2; its pause sends 1, and a following "emptied"
    // changes nothing and sends nothing.
    if (playing.size !== before) send("playing", playing.size, "latest")
  }
  for (const type of ["playing", "pause", "ended", "emptied"])
    listen(document, type, ({ target }: Event) => target && play(target, type === "playing"))
  listen(document, "enterpictureinpicture", () => play("pictured", true))
  listen(document, "leavepictureinpicture", () => play("pictured", false))
  // A document that returns from the back/forward cache keeps these variables but fires no new
  // events for them, so its state is told again.
  listen(window, "pageshow", ({ persisted }: PageTransitionEvent) => {
    if (persisted && isEdited) send("edited", true)
    if (persisted && playing.size > 0) send("playing", playing.size, "latest")
  })

  const floating = (globalThis as { documentPictureInPicture?: EventTarget }).documentPictureInPicture
  if (floating)
    listen(floating, "enter", (event: Event & PictureInPictureWindow) => {
      if (!event.isTrusted || !event.window) return
      play("floating", true)
      event.window.addEventListener("pagehide", () => play("floating", false), { once: true })
    })
}
