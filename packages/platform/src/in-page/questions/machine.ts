import type { PagePort } from "../../shared/page-port.ts"

/** Chromium refuses these to every controlled frame without asking, until it is told that the site may: so we ask first. */
export const askForMachine = ({ ask, replace, apply }: PagePort): void => {
  const FOCUS_PATIENCE_MS = 2_000
  const activation = navigator.userActivation
  const isAllowed = (permission: string) =>
    new Promise<boolean>((resolve) => ask(`machine ${permission}`, (answer) => resolve(answer === "granted")))

  const askFirst = (holder: object, name: string, permission: string) =>
    replace(holder, name, async (native, self, args) => {
      await isAllowed(permission)
      return apply(native, self, args)
    })
  askFirst(Navigator.prototype, "requestMIDIAccess", "midi")
  askFirst(globalThis, "queryLocalFonts", "local-fonts")
  askFirst(globalThis, "getScreenDetails", "window-management")

  /** The keyboard comes back from the question a moment after the answer. */
  const whenFocused = () =>
    new Promise<unknown>((resolve) => {
      if (document.hasFocus()) return resolve(undefined)
      addEventListener("focus", resolve, { once: true })
      setTimeout(resolve, FOCUS_PATIENCE_MS)
    })
  if (globalThis.Clipboard)
    for (const name of ["read", "readText"])
      replace(Clipboard.prototype, name, async (native, self, args) => {
        if (document.hasFocus() && (await isAllowed("clipboard-read"))) await whenFocused()
        return apply(native, self, args)
      })

  const { hasStorageAccess } = Document.prototype
  replace(Document.prototype, "requestStorageAccess", async (native, self, args) => {
    const hasAccess = await apply(hasStorageAccess, self, [])
    // Chromium would refuse what the document has already.
    if (hasAccess && args.length === 0) return undefined
    await isAllowed("storage-access")
    return apply(native, self, args)
  })

  const { IdleDetector, EyeDropper } = globalThis as unknown as Record<
    string,
    { readonly prototype: object } | undefined
  >
  if (IdleDetector)
    replace(IdleDetector, "requestPermission", async (native, self, args) => {
      // Chromium wants a fresh click, which is an old one once the user has answered.
      if (!activation.isActive) return apply(native, self, args)
      return (await isAllowed("idle-detection")) ? "granted" : "denied"
    })
  if (EyeDropper)
    replace(EyeDropper.prototype, "open", (native, self, args) => {
      const { signal } = (args[0] ?? {}) as { readonly signal?: AbortSignal }
      if (!activation.isActive || signal?.aborted) return apply(native, self, args)
      return new Promise((resolve, reject) => {
        signal?.addEventListener("abort", () => {
          ask("color end", () => {})
          reject(signal.reason)
        })
        // In a controlled frame Chromium itself fails at once, as it does when the user chooses nothing.
        ask("color pick", (sRGBHex) => resolve(sRGBHex === "denied" ? apply(native, self, args) : { sRGBHex }))
      })
    })
}
