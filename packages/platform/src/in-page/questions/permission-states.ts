import type { PagePort } from "../../shared/page-port.ts"
import type { PageQuestions } from "../../shared/page-questions.ts"

/** Chromium knows nothing of what the user has allowed, and pages look before they ask. */
export const tellPermissionStates = ({ ask, replace, apply }: PagePort): void => {
  if (!globalThis.Permissions) return
  /** By the names that Chromium gives its answers. */
  const OURS: Record<string, PageQuestions["check"]> = {
    video_capture: "camera",
    audio_capture: "microphone",
    geolocation: "geolocation",
    notifications: "notifications",
    display_capture: "display",
  }
  /** No site gets these. */
  const REFUSED = [
    "midi",
    "local_fonts",
    "window-management",
    "idle_detection",
    "clipboard_read",
    "local-network-access",
    "local-network",
    "loopback-network",
  ]
  const FEATURES: Record<string, string> = { video_capture: "camera", audio_capture: "microphone" }
  /** The page that embeds a document decides what it may ask for at all. */
  const mayAsk = (name: string): boolean => {
    const { featurePolicy } = document as {
      featurePolicy?: { features: () => ReadonlyArray<string>; allowsFeature: (name: string) => boolean }
    }
    const feature = FEATURES[name] ?? name.replaceAll("_", "-")
    return !featurePolicy?.features().includes(feature) || featurePolicy.allowsFeature(feature)
  }
  const states = new WeakMap<object, string>()
  replace(Permissions.prototype, "query", (native, self, args) =>
    (apply(native, self, args) as Promise<PermissionStatus>).then(async (status) => {
      const name = OURS[status.name]
      const answer =
        REFUSED.includes(status.name) || !mayAsk(status.name)
          ? "denied"
          : name && (await new Promise<string>((resolve) => ask("check", name, resolve)))
      if (answer) states.set(status, answer === "default" ? "prompt" : answer)
      return status
    }),
  )
  const stateOf = (native: () => unknown, self: unknown) => states.get(self as object) ?? apply(native, self, [])
  replace(PermissionStatus.prototype, "state", stateOf, "get")
}
