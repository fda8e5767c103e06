import type { PagePort } from "../../shared/page-port.ts"

/**
 * Controlled frames can't share screens. The window's document can, and sends what the user chose there over a connection
 * within this machine.
 */
export const shareScreen = ({ ask, replace, refusal }: PagePort): void => {
  if (!globalThis.MediaDevices || !globalThis.RTCPeerConnection) return
  const { parse } = JSON
  const [Connection, Stream] = [RTCPeerConnection, MediaStream]
  const activation = navigator.userActivation

  const whenGathered = (connection: RTCPeerConnection) =>
    new Promise<void>((resolve) => {
      const check = () => connection.iceGatheringState === "complete" && resolve()
      connection.addEventListener("icegatheringstatechange", check)
      check()
    })

  /** The tracks look and end like those of a real capture. */
  const dress = (track: MediaStreamTrack, surface: object, close: () => void) => {
    const [stop, getSettings] = [track.stop.bind(track), track.getSettings.bind(track)]
    track.stop = () => {
      stop()
      close()
    }
    track.getSettings = () => ({ ...getSettings(), ...(track.kind === "video" ? surface : {}) })
  }

  const receive = async (audio: boolean): Promise<MediaStream> => {
    const connection = new Connection()
    const stream = new Stream()
    connection.addEventListener("track", ({ track }) => stream.addTrack(track))
    const life = connection.createDataChannel("life")
    for (const kind of audio ? ["video", "audio"] : ["video"])
      connection.addTransceiver(kind, { direction: "recvonly" })
    await connection.setLocalDescription()
    await whenGathered(connection)
    const answer = await new Promise<string>((resolve) =>
      ask("screen", { audio, offer: connection.localDescription?.sdp ?? "" }, resolve),
    )
    if (answer === "denied") {
      connection.close()
      throw refusal()
    }
    const { sdp, surface } = parse(answer) as { sdp: string; surface: object }
    await connection.setRemoteDescription({ type: "answer", sdp })
    const tracks = stream.getTracks()
    const close = () => tracks.every(({ readyState }) => readyState === "ended") && connection.close()
    for (const track of tracks) dress(track, surface, close)
    life.addEventListener("close", () => {
      const running = tracks.filter(({ readyState }) => readyState === "live")
      for (const track of running) track.stop()
      for (const track of running) track.dispatchEvent(new Event("ended"))
    })
    return stream
  }

  replace(MediaDevices.prototype, "getDisplayMedia", async (_native, _self, [options]) => {
    if (!activation.isActive) throw new DOMException("A user gesture is required", "InvalidStateError")
    return receive(Boolean((options as DisplayMediaStreamOptions | undefined)?.audio))
  })
}
