import type { PagePort } from "../../../shared/page-port.ts"
import { sendVideo, type Video } from "./sent-video.ts"

interface Floating {
  readonly video: Video
  readonly window: PictureInPictureWindow
  readonly end: () => void
}

/**
 * Chromium floats no video of a controlled frame. The window's document can float one of its own, to which the page's
 * picture is sent over a connection within this machine. The sound stays in the page.
 */
export const floatVideos = ({ ask, hear, replace, apply }: PagePort): void => {
  if (!globalThis.RTCPeerConnection || !("pictureInPictureElement" in document)) return
  const [Connection, Target, { assign, setPrototypeOf }] = [RTCPeerConnection, EventTarget, Object]
  let floating: Floating | undefined

  /** Pages can make no such window. This one answers by its own members. */
  const windowFor = ({ videoWidth: width, videoHeight: height }: Video): PictureInPictureWindow =>
    setPrototypeOf(assign(new Target(), { width, height, onresize: null }), PictureInPictureWindow.prototype)
  const tell = ({ video, window: pictureInPictureWindow }: Floating, type: string) =>
    video.dispatchEvent(assign(new Event(type, { bubbles: true, composed: true }), { pictureInPictureWindow }))
  const tellPlaying = () => floating && ask("floating", floating.video.paused ? "paused" : "playing", () => {})

  const float = async (video: Video): Promise<PictureInPictureWindow> => {
    // The capture of a stream shares its tracks, which would end with it.
    const stream = video.srcObject instanceof MediaStream ? video.srcObject.clone() : video.captureStream()
    const connection = new Connection()
    const end = () => {
      for (const type of ["play", "pause"]) video.removeEventListener(type, tellPlaying)
      for (const track of stream.getTracks()) track.stop()
      connection.close()
    }
    if (!(await sendVideo(ask, video, connection, stream).catch(() => false))) {
      end()
      throw new DOMException("Picture-in-Picture is not available", "NotSupportedError")
    }
    floating = { video, window: windowFor(video), end }
    for (const type of ["play", "pause"]) video.addEventListener(type, tellPlaying)
    tellPlaying()
    tell(floating, "enterpictureinpicture")
    return floating.window
  }

  const land = (): void => {
    const left = floating
    floating = undefined
    left?.end()
    if (left) tell(left, "leavepictureinpicture")
  }

  hear("floatingVideo", (news) => {
    if (news === "play") floating?.video.play().catch(() => {})
    else if (news === "pause") floating?.video.pause()
    else land()
  })
  replace(HTMLVideoElement.prototype, "requestPictureInPicture", async (native, self) => {
    const video = self as Video
    // Chromium itself would never answer.
    if (video.disablePictureInPicture)
      throw new DOMException(
        `Failed to execute 'requestPictureInPicture' on 'HTMLVideoElement': "disablePictureInPicture" attribute is present.`,
        "InvalidStateError",
      )
    if (video.videoWidth === 0) return apply(native, self, [])
    return floating?.video === video ? floating.window : float(video)
  })
  replace(Document.prototype, "exitPictureInPicture", async (native, self) => {
    if (!floating) return apply(native, self, [])
    ask("floating", "ended", () => {})
    land()
  })
  replace(Document.prototype, "pictureInPictureElement", () => floating?.video ?? null, "get")
}
