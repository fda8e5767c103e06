import type { PagePort } from "../../../shared/page-port.ts"

export type Video = HTMLVideoElement & { readonly captureStream: () => MediaStream }

const MAX_WIDTH = 1280
const MAX_BITRATE = 8_000_000
const GATHERING_PATIENCE_MS = 2_000
const REDRAWN_MS = 100

/** A stream without movement sends no picture, and would never be seen. */
const drawAgain = (video: Video) => {
  const canvas = document.createElement("canvas")
  canvas.width = video.videoWidth
  canvas.height = video.videoHeight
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

/** Settles when the connection knows all its addresses. */
const gatherAddresses = async (connection: RTCPeerConnection): Promise<void> => {
  const gathered = new Promise<void>((resolve) => {
    connection.addEventListener("icecandidate", ({ candidate }) => candidate ?? resolve())
    // On a machine without any network Chromium gives a page no address, and never says so.
    setTimeout(resolve, GATHERING_PATIENCE_MS)
  })
  await connection.setLocalDescription()
  await gathered
}

/** Sends a video's picture to the window's document. Gives whether it is shown there. */
export const sendVideo = async (
  ask: PagePort["ask"],
  video: Video,
  connection: RTCPeerConnection,
  stream: MediaStream,
): Promise<boolean> => {
  const sendEncodings = [{ maxBitrate: MAX_BITRATE, scaleResolutionDownBy: Math.max(1, video.videoWidth / MAX_WIDTH) }]
  const { sender } = connection.addTransceiver("video", { direction: "sendonly", sendEncodings })
  // Each new source of the video brings new tracks.
  const takeNewest = () => sender.replaceTrack(stream.getVideoTracks().at(-1) ?? null)
  stream.addEventListener("addtrack", () => connection.connectionState === "closed" || takeNewest())
  await takeNewest()
  await sender.setParameters({ ...sender.getParameters(), degradationPreference: "maintain-resolution" })
  await gatherAddresses(connection)
  const sdp = await new Promise<string>((resolve) => ask("float", connection.localDescription?.sdp ?? "", resolve))
  if (sdp === "denied") return false
  await connection.setRemoteDescription({ type: "answer", sdp })
  const still = drawAgain(video)
  await sender.replaceTrack(still.track)
  const isShown = (await new Promise<string>((resolve) => ask("floating", "show", resolve))) === "granted"
  still.end()
  await takeNewest()
  return isShown
}
