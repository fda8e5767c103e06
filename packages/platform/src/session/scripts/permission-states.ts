import type { PagePort } from "./page-port.ts"

/** Chromium knows nothing of what the user has allowed, and pages look before they ask. */
export const tellPermissionStates = ({ ask, replace, apply }: PagePort): void => {
  if (!globalThis.Permissions) return
  const OURS = ["camera", "microphone", "geolocation", "notifications"]
  replace(Permissions.prototype, "query", (native, self, args) => {
    const name = `${(args[0] as { name?: unknown } | undefined)?.name}`
    const found = apply(native, self, args) as Promise<PermissionStatus>
    if (!OURS.includes(name)) return found
    return found.then(async (status) => {
      const answer = await new Promise((resolve) => ask(`check ${name}`, resolve))
      return Object.defineProperty(status, "state", { value: answer === "default" ? "prompt" : answer })
    })
  })
}
