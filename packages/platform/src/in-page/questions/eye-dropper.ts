import type { PagePort } from "../../shared/page-port.ts"

/** In a controlled frame Chromium itself fails at once, as it does when the user chooses no colour. */
export const pickColors = ({ ask, replace, apply }: PagePort): void => {
  const activation = navigator.userActivation
  const { EyeDropper } = globalThis as unknown as { readonly EyeDropper?: { readonly prototype: object } }
  if (!EyeDropper) return
  replace(EyeDropper.prototype, "open", (native, self, args) => {
    const { signal } = (args[0] ?? {}) as { readonly signal?: AbortSignal }
    if (!activation.isActive || signal?.aborted) return apply(native, self, args)
    return new Promise((resolve, reject) => {
      signal?.addEventListener("abort", () => {
        ask("endColor", true, () => {})
        reject(signal.reason)
      })
      ask("color", true, (sRGBHex) => resolve(sRGBHex === "denied" ? apply(native, self, args) : { sRGBHex }))
    })
  })
}
