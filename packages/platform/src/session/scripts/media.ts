import type { PagePort } from "./page-port.ts"

/** Chromium asks for cameras and microphones without saying which of them a page wants. */
export const askForMedia = ({ ask, replace, apply, refusal }: PagePort): void => {
  if (!globalThis.MediaDevices) return
  const Later = Promise
  const wanted = (value: unknown) => (typeof value === "object" && value !== null ? value : !!value)
  replace(MediaDevices.prototype, "getUserMedia", (native, self, args) => {
    const constraints = args[0] as MediaStreamConstraints | undefined
    // Read once: what is asked for is what the page then gets.
    const audio = wanted(constraints?.audio)
    const video = wanted(constraints?.video)
    if (!audio && !video) return apply(native, self, args)
    return new Later((resolve, reject) =>
      ask(`media ${audio ? "audio" : ""} ${video ? "video" : ""}`, (answer) => {
        if (answer === "granted") resolve(apply(native, self, [{ __proto__: null, audio, video }]))
        else reject(refusal())
      }),
    )
  })
}
