import type { PagePort } from "../../../session/scripts/page-port.ts"

type Video = HTMLVideoElement & { readonly captureStream: () => MediaStream }

/**
 * Chromium floats no video of a controlled frame. The window's document can float one of its own, to which the page's
 * picture is sent over a connection within this machine. The sound stays in the page.
 */
export const floatVideos = ({ ask, hear, replace, apply }: PagePort): void => {
  if (!globalThis.RTCPeerConnection || !("pictureInPictureElement" in document)) return
  const MAX_WIDTH = 1280
  const MAX_BITRATE = 8_000_000
  const GATHERING_PATIENCE_MS = 2_000
  const REDRAWN_MS = 100
  const [Connection, Target, { assign, setPrototypeOf }] = [RTCPeerConnection, EventTarget, Object]
  type Floating = { readonly video: Video; readonly window: PictureInPictureWindow; readonly end: () => void }
  let floating: Floating | undefined

  const answerTo = (question: string) => new Promise<string>((resolve) => ask(question, resolve))
  /** Pages can make no such window. This one answers by its own members. */
  const windowFor = ({ videoWidth: width, videoHeight: height }: Video): PictureInPictureWindow =>
    setPrototypeOf(assign(new Target(), { width, height, onresize: null }), PictureInPictureWindow.prototype)
  const tell = ({ video, window: pictureInPictureWindow }: Floating, type: string) =>
    video.dispatchEvent(assign(new Event(type, { bubbles: true, composed: true }), { pictureInPictureWindow }))
  const tellPlaying = () => floating && ask(`floating ${floating.video.paused ? "paused" : "playing"}`, () => {})

  /** A stream without movement sends no picture, and would never be seen. */
  const drawAgain = (video: Video) => {
    const canvas = assign(document.createElement("canvas"), { width: video.videoWidth, height: video.videoHeight })
    const pen = canvas.getContext("2d")
    const draw = () => pen?.drawImage(video, 0, 0)
    draw()
    const timer = setInterval(draw, REDRAWN_MS)
    const [track = null] = canvas.captureStream().getTracks()
    return {
      track,
      end: () => {
        clearInterval(timer)
        track?.stop()
      },
    }
  }

  const send = async (video: Video, connection: RTCPeerConnection, stream: MediaStream): Promise<boolean> => {
    const sendEncodings = [
      { maxBitrate: MAX_BITRATE, scaleResolutionDownBy: Math.max(1, video.videoWidth / MAX_WIDTH) },
    ]
    const { sender } = connection.addTransceiver("video", { direction: "sendonly", sendEncodings })
    // Each new source of the video brings new tracks.
    const takeNewest = () => sender.replaceTrack(stream.getVideoTracks().at(-1) ?? null)
    stream.addEventListener("addtrack", () => connection.connectionState === "closed" || takeNewest())
    await takeNewest()
    await sender.setParameters({ ...sender.getParameters(), degradationPreference: "maintain-resolution" })
    const gathered = new Promise<void>((resolve) => {
      connection.addEventListener("icecandidate", ({ candidate }) => candidate ?? resolve())
      // On a machine without any network Chromium gives a page no address, and never says so.
      setTimeout(resolve, GATHERING_PATIENCE_MS)
    })
    await connection.setLocalDescription()
    await gathered
    const sdp = await answerTo(`float ${connection.localDescription?.sdp}`)
    if (sdp === "denied") return false
    await connection.setRemoteDescription({ type: "answer", sdp })
    const still = drawAgain(video)
    await sender.replaceTrack(still.track)
    const isShown = (await answerTo("floating show")) === "granted"
    still.end()
    await takeNewest()
    return isShown
  }

  const float = async (video: Video): Promise<PictureInPictureWindow> => {
    // The capture of a stream shares its tracks, which would end with it.
    const stream = video.srcObject instanceof MediaStream ? video.srcObject.clone() : video.captureStream()
    const connection = new Connection()
    const end = () => {
      for (const type of ["play", "pause"]) video.removeEventListener(type, tellPlaying)
      for (const track of stream.getTracks()) track.stop()
      connection.close()
    }
    if (!(await send(video, connection, stream).catch(() => false))) {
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
    ask("floating ended", () => {})
    land()
  })
  replace(Document.prototype, "pictureInPictureElement", () => floating?.video ?? null, "get")
}
