import type { PagePort } from "./page-port.ts"

/** Chromium asks for cameras and microphones without saying which of them a page wants: so the user is asked first. */
export const askForMedia = ({ ask, replace, apply, refusal }: PagePort): void => {
  if (!globalThis.MediaDevices) return
  const Later = Promise
  replace(MediaDevices.prototype, "getUserMedia", (native, self, args) => {
    const { audio, video } = (args[0] ?? {}) as MediaStreamConstraints
    if (!audio && !video) return apply(native, self, args)
    return new Later((resolve, reject) =>
      ask(`media ${audio ? "audio" : ""} ${video ? "video" : ""}`, (answer) => {
        if (answer === "granted") resolve(apply(native, self, args))
        else reject(refusal())
      }),
    )
  })
  for (const name of ["getUserMedia", "webkitGetUserMedia"])
    replace(Navigator.prototype, name, (native, self, args) => {
      if (typeof args[1] !== "function" || typeof args[2] !== "function") return apply(native, self, args)
      const [constraints, succeed, fail] = args as [MediaStreamConstraints, () => void, () => void]
      return void (self as Navigator).mediaDevices.getUserMedia(constraints).then(succeed, fail)
    })
}
