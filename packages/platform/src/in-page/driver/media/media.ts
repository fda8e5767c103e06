/*
 * Links the page's media to the browser's controls. Played elements and changes to the page's
 * media session lead to one queued report, and a standing question brings back actions, run by the
 * page's own handler or else on the known elements. Separately, the streams that the page captures
 * are counted.
 */
import type { PagePort } from "../../../shared/page-port.ts"
import type { MediaReport } from "../../../shared/page-questions.ts"
import { followMedia } from "./known-media.ts"

const MAX_TEXT = 1000
const MAX_ADDRESS = 100_000

/**
 * Takes the largest of the listed sizes: "16x16 64x64" gives 4096. A size of another form, such as
 * "any", counts as 0.
 */
const areaOf = ({ sizes = "" }: MediaImage): number =>
  Math.max(
    0,
    ...sizes.split(/\s+/).map((size) => {
      const [, width = 0, height = 0] = /^(\d+)x(\d+)$/i.exec(size) ?? []
      return Number(width) * Number(height)
    }),
  )

/**
 * Of equal areas the earlier image wins. When the winner's address is too long the result is null,
 * and no smaller image is tried.
 */
const largestOf = (images: ReadonlyArray<MediaImage>): string | null => {
  const largest = images.reduce<MediaImage | undefined>(
    (best, image) => (best && areaOf(best) >= areaOf(image) ? best : image),
    undefined,
  )
  return largest && largest.src.length < MAX_ADDRESS ? largest.src : null
}

/** Tells what the page plays, and runs what the browser's media controls ask of it. */
export const watchMedia = ({ ask, replace, apply }: PagePort): void => {
  if (window !== top || !navigator.mediaSession) return
  const session = navigator.mediaSession
  // The session offers no way to read its handlers back, so they are noted here as the page sets
  // them.
  const handlers = new Map<string, MediaSessionActionHandler>()
  let isQueued = false

  const report = (): void => {
    isQueued = false
    const { title = "", artist = "", album = "", artwork = [] } = session.metadata ?? {}
    const found: MediaReport = {
      title: title.slice(0, MAX_TEXT),
      artist: artist.slice(0, MAX_TEXT),
      album: album.slice(0, MAX_TEXT),
      artwork: largestOf(artwork),
      playing: media.isPlaying() ?? session.playbackState === "playing",
      canPlay: handlers.has("play"),
      canPause: handlers.has("pause"),
      canPrevious: handlers.has("previoustrack"),
      canNext: handlers.has("nexttrack"),
    }
    ask("mediaReport", found, () => {})
  }
  const change = (): void => {
    if (!isQueued) queueMicrotask(report)
    isQueued = true
  }
  const media = followMedia(change)

  // A play event doesn't bubble, so the window hears it only while capturing.
  addEventListener(
    "play",
    ({ target }) => {
      if (target instanceof HTMLMediaElement) media.hear(target)
      change()
    },
    true,
  )
  // An element outside the document sends no event through the window; the call itself is what
  // gives it away.
  replace(HTMLMediaElement.prototype, "play", (native, self, args) => {
    if (self instanceof HTMLMediaElement) media.hear(self)
    return apply(native, self, args)
  })
  replace(MediaSession.prototype, "setActionHandler", (native, self, args) => {
    const result = apply(native, self, args)
    const [action, handler] = args as [string, MediaSessionActionHandler | null]
    if (handler) handlers.set(action, handler)
    else handlers.delete(action)
    change()
    return result
  })
  const set = (native: () => unknown, self: unknown, args: ReadonlyArray<unknown>) => {
    apply(native, self, args)
    change()
  }
  for (const name of ["metadata", "playbackState"]) replace(MediaSession.prototype, name, set, "set")

  const awaitAction = (): void =>
    ask("mediaAction", true, (action) => {
      // Asks again before acting, so that a handler that throws doesn't end the chain.
      awaitAction()
      const handler = handlers.get(action)
      if (handler) handler({ action: action as MediaSessionAction })
      else if (action === "pause") media.pause()
      else if (action === "play") media.play()
    })
  awaitAction()
}

/** Tells whether the page has a camera, a microphone or a screen. */
export const watchCapture = ({ ask, replace, apply }: PagePort): void => {
  if (!globalThis.MediaDevices) return
  let streams = 0
  const count = (change: 1 | -1): void => {
    streams += change
    // Tells only the first start and the last end: from 0 to 1 and from 1 to 0, but not from 1 to
    // 2 or back.
    if (streams === (change === 1 ? 1 : 0)) ask("capturing", streams > 0, () => {})
  }
  const follow = (stream: MediaStream): void => {
    if (!stream.active) return
    count(1)
    stream.addEventListener("inactive", () => count(-1), { once: true })
  }
  for (const name of ["getUserMedia", "getDisplayMedia"])
    replace(MediaDevices.prototype, name, (native, self, args) => {
      const answer = apply(native, self, args) as Promise<MediaStream>
      answer.then(follow, () => {})
      return answer
    })
}
