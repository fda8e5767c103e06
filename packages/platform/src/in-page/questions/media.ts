/*
 * Puts a question to the user before a page's call for a camera or microphone reaches Chromium. A
 * call first passes the check for missing devices, then the question, and only a granted one goes
 * on to the native function with its own arguments. The older callback forms on Navigator lead
 * into the same path.
 */
import type { PagePort } from "../../shared/page-port.ts"

/** Chromium asks for cameras and microphones without saying which of them a page wants: so the user is asked first. */
export const askForMedia = ({ ask, replace, apply, refusal }: PagePort): void => {
  if (!globalThis.MediaDevices) return
  const Later = Promise
  const { enumerateDevices } = MediaDevices.prototype
  /** The user isn't asked about a device that isn't there. */
  const lacks = async (self: unknown, isWanted: Record<string, boolean>): Promise<boolean> => {
    const devices = (await apply(enumerateDevices, self, [])) as ReadonlyArray<MediaDeviceInfo>
    // With audio wanted, video not, and only a "videoinput" present, "audioinput" is missing and
    // this gives true. A kind that isn't wanted never counts as missing.
    return Object.keys(isWanted).some((wanted) => isWanted[wanted] && !devices.some(({ kind }) => kind === wanted))
  }
  replace(MediaDevices.prototype, "getUserMedia", (native, self, args) => {
    const { audio, video } = (args[0] ?? {}) as MediaStreamConstraints
    // Nothing is wanted that could be asked about, so Chromium answers such a call itself.
    if (!audio && !video) return apply(native, self, args)
    const allow = () =>
      new Later((resolve, reject) =>
        ask("media", { audio: Boolean(audio), video: Boolean(video) }, (answer) => {
          if (answer === "granted") resolve(apply(native, self, args))
          else reject(refusal())
        }),
      )
    return lacks(self, { audioinput: Boolean(audio), videoinput: Boolean(video) }).then((isMissing) => {
      if (isMissing) throw new DOMException("Requested device not found", "NotFoundError")
      return allow()
    })
  })
  for (const name of ["getUserMedia", "webkitGetUserMedia"])
    replace(Navigator.prototype, name, (native, self, args) => {
      // Without both callbacks there is nobody to tell the outcome, so the native function deals
      // with the call.
      if (typeof args[1] !== "function" || typeof args[2] !== "function") return apply(native, self, args)
      const [constraints, succeed, fail] = args as [MediaStreamConstraints, () => void, () => void]
      // Goes through the promise form replaced above, which asks the question. The old form
      // returns nothing, hence void.
      return void (self as Navigator).mediaDevices.getUserMedia(constraints).then(succeed, fail)
    })
}
