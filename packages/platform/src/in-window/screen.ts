import { createFloating } from "./boxes/modal.ts"
import { whenGathered } from "./connections.ts"
import { register } from "./registry.ts"

/** Text stays readable, whatever it costs on the way within this machine. */
const MAX_BITRATE = 30_000_000

/** What pages read off the settings of a shared screen. */
interface Surface {
  readonly displaySurface?: string
  readonly cursor?: string
  readonly logicalSurface?: boolean
}

interface Sharing {
  readonly sdp: string
  readonly surface: Surface
}

const send = async (connection: RTCPeerConnection, track: MediaStreamTrack, stream: MediaStream): Promise<void> => {
  if (track.kind === "video") track.contentHint = "text"
  const sender = connection.addTrack(track, stream)
  const parameters = sender.getParameters()
  for (const encoding of parameters.encodings) encoding.maxBitrate = MAX_BITRATE
  await sender.setParameters(parameters)
}

/** Chromium's chooser names this window's document, which asks in the page's place. */
const choose = async (site: string, options: DisplayMediaStreamOptions): Promise<MediaStream> => {
  const notice = createFloating("box notice")
  notice.textContent = `What you choose is shown to ${site}`
  try {
    return await navigator.mediaDevices.getDisplayMedia(options)
  } finally {
    notice.remove()
  }
}

interface Wish {
  readonly site: string
  readonly offer: string
  readonly audio: boolean
}

/** Lets the user choose a screen or window and sends it to the page that made the offer, until either side ends it. */
const shareScreen = async ({ site, offer, audio }: Wish): Promise<Sharing> => {
  const options = { video: { displaySurface: "monitor" }, audio, selfBrowserSurface: "exclude" }
  const stream = await choose(site, options)
  const connection = new RTCPeerConnection()
  const end = () => {
    for (const track of stream.getTracks()) track.stop()
    connection.close()
  }
  connection.addEventListener("datachannel", ({ channel }) => channel.addEventListener("close", end))
  connection.addEventListener("connectionstatechange", () => connection.connectionState === "failed" && end())
  await connection.setRemoteDescription({ type: "offer", sdp: offer })
  for (const track of stream.getTracks()) {
    track.addEventListener("ended", end)
    await send(connection, track, stream)
  }
  await connection.setLocalDescription()
  await whenGathered(connection)
  const { displaySurface, cursor, logicalSurface } = { ...stream.getVideoTracks()[0]?.getSettings() } as Surface
  return { sdp: connection.localDescription?.sdp ?? "", surface: { displaySurface, cursor, logicalSurface } }
}

interface EyeDropper {
  readonly open: (options: { readonly signal: AbortSignal }) => Promise<{ readonly sRGBHex: string }>
}
declare const EyeDropper: new () => EyeDropper

let picking: AbortController | undefined

/** Gives nothing when the user chooses none. */
const pickColor = async (): Promise<string | undefined> => {
  picking?.abort()
  picking = new AbortController()
  const picked = await new EyeDropper().open({ signal: picking.signal }).catch(() => undefined)
  return picked?.sRGBHex
}

export const functions = register({
  "screen.share": shareScreen,
  "screen.pickColor": pickColor,
  "screen.endPicking": () => picking?.abort(),
})
