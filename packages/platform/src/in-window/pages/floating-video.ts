/*
 * Takes a page's video over a peer connection and floats it as picture-in-picture. An offer is
 * answered first, and only then can the video be shown. Both steps share `floating`, which holds
 * one video at a time, so a new offer ends the last. The buttons and the leaving of the picture go
 * out as `floating.action`.
 */
import type { FloatingAction } from "../../shared/host-events.ts"
import { whenGathered } from "../connections.ts"
import { emit, register } from "../registry.ts"

const PICTURE_PATIENCE_MS = 4_000
/** The cross ends the floating, and then pauses the video. */
const PAUSE_FOLLOWS_MS = 250

let floating: { readonly video: HTMLVideoElement; readonly connection: RTCPeerConnection } | undefined

const tell = (action: FloatingAction): void => emit("floating.action", action)

const end = (): void => {
  floating?.connection.close()
  // Cleared before the exit, so the leave event that follows finds another video or none, and
  // tells nothing.
  floating = undefined
  if (document.pictureInPictureElement) void document.exitPictureInPicture()
  for (const action of ["play", "pause"] as const) navigator.mediaSession.setActionHandler(action, null)
}

const follow = (video: HTMLVideoElement): void => {
  // Without these a video of a stream gets no button for it.
  for (const action of ["play", "pause"] as const) navigator.mediaSession.setActionHandler(action, () => tell(action))
  video.addEventListener("leavepictureinpicture", () =>
    setTimeout(() => {
      if (floating?.video !== video) return
      tell(video.paused ? "closed" : "left")
      end()
    }, PAUSE_FOLLOWS_MS),
  )
}

/** Takes the picture that a page offers, and gives the answer for it. */
const receive = async ({ offer }: { offer: string }): Promise<string> => {
  end()
  const video = Object.assign(document.createElement("video"), { muted: true, autoplay: true })
  const connection = new RTCPeerConnection()
  floating = { video, connection }
  connection.addEventListener("track", ({ track, receiver }) => {
    // The sound doesn't wait for it.
    receiver.jitterBufferTarget = 0
    if (track.kind === "video") video.srcObject = new MediaStream([track])
  })
  await connection.setRemoteDescription({ type: "offer", sdp: offer })
  await connection.setLocalDescription()
  // The description is read after this wait, as it gains the candidates gathered meanwhile.
  await whenGathered(connection)
  return connection.localDescription?.sdp ?? ""
}

/** Fails when no picture arrives. */
const show = async (): Promise<void> => {
  const video = floating?.video
  if (video?.readyState === HTMLMediaElement.HAVE_NOTHING) {
    await new Promise((resolve) => {
      video.addEventListener("loadedmetadata", resolve)
      // Resolves too: if there is still no metadata, `requestPictureInPicture` rejects, and `show`
      // with it.
      setTimeout(resolve, PICTURE_PATIENCE_MS)
    })
  }
  // During the wait `end` or a newer offer may have taken this video's place.
  if (!video || floating?.video !== video) throw new Error("The video floats no more")
  follow(video)
  await video.requestPictureInPicture()
}

const setPlaying = ({ isPlaying }: { isPlaying: boolean }): void => {
  navigator.mediaSession.playbackState = isPlaying ? "playing" : "paused"
  // A pause that comes before playback starts rejects this promise.
  if (isPlaying) floating?.video.play().catch(() => {})
  else floating?.video.pause()
}

export const functions = register({
  "floating.receive": receive,
  "floating.show": show,
  "floating.play": setPlaying,
  "floating.end": end,
})
