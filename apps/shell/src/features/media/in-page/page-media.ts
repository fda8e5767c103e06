/*
 * Finds and drives the video and audio elements of the document it runs in. The exported functions
 * answer with one word for what they did, and "None" means that there was nothing to do, which
 * lets the caller try another frame. `pauseAudible` and `playPaused` work as a pair through a list
 * kept on the window, so that list lasts only as long as the document.
 */
import type { MediaAnswer } from "../shared/media-answer.ts"

/** Where a page keeps what was paused in it. */
const PAUSED = Symbol.for("vesk.paused")

const allMedia = () => [...document.querySelectorAll<HTMLMediaElement>("video, audio")]

/**
 * An element without a box, such as an audio element without controls, has area 0 and so sorts
 * behind any visible video.
 */
const areaOf = (media: HTMLMediaElement) => {
  const { width, height } = media.getBoundingClientRect()
  return width * height
}

/** Floats the largest video. `automatically` leaves alone what is muted, small or stopped. */
export const enterPictureInPicture = async (automatically: boolean): Promise<MediaAnswer> => {
  if (document.pictureInPictureElement !== null) return "None"
  // Videos without metadata or with floating disabled are left out, since the request would be
  // rejected for them. Playing counts before size: a playing 320×180 video beats a paused 1280×720
  // one.
  const videos = [...document.querySelectorAll("video")]
    .filter((video) => video.readyState > 0 && !video.disablePictureInPicture)
    .map((video) => {
      const { width, height } = video.getBoundingClientRect()
      return { video, width, height, playing: !video.paused && !video.ended }
    })
    .filter(
      ({ video, width, height, playing }) =>
        !automatically || (playing && !video.muted && width >= 200 && height >= 120),
    )
    // The sort keeps the order of the document among equals.
    .sort(
      (one, other) =>
        Number(other.playing) - Number(one.playing) || other.width * other.height - one.width * one.height,
    )
  if (videos[0] === undefined) return "None"
  await videos[0].video.requestPictureInPicture()
  return "Entered"
}

export const leavePictureInPicture = async (): Promise<MediaAnswer> => {
  if (document.pictureInPictureElement === null) return "None"
  await document.exitPictureInPicture()
  return "Exited"
}

export const leaveFullScreen = async (): Promise<MediaAnswer> => {
  if (document.fullscreenElement === null) return "None"
  await document.exitFullscreen()
  return "Exited"
}

/** Pauses what can be heard, and remembers it for `playPaused`. */
export const pauseAudible = (): MediaAnswer => {
  const heard = allMedia().filter((media) => !media.paused && !media.ended && !media.muted && media.volume > 0)
  // Leaving before the list is written keeps an earlier one, so a second pause in a silent page
  // doesn't forget what the first one stopped.
  if (heard.length === 0) return "None"
  Object.assign(window, { [PAUSED]: heard })
  for (const media of heard) media.pause()
  return "Paused"
}

export const playPaused = async (): Promise<MediaAnswer> => {
  const kept = (Reflect.get(window, PAUSED) ?? []) as ReadonlyArray<HTMLMediaElement>
  // The list is removed before anything plays, so it is used once even if a `play` is rejected.
  Reflect.deleteProperty(window, PAUSED)
  // Elements that have left the document or were started again since are passed over.
  const paused = kept.filter((media) => media.isConnected && media.paused)
  if (paused.length === 0) return "None"
  await Promise.all(paused.map((media) => media.play()))
  return "Played"
}

/** Plays the largest of what was begun and stopped. */
export const playStarted = async (): Promise<MediaAnswer> => {
  const [largest] = allMedia()
    .filter((media) => media.paused && media.currentTime > 0)
    .sort((one, other) => areaOf(other) - areaOf(one))
  if (largest === undefined) return "None"
  await largest.play()
  return "Played"
}
