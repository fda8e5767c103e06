import type { PagePort } from "./page-port.ts"

/** Chromium fails to look for saved passwords in a controlled frame. There are none, which is no failure. */
export const answerWithoutPasswords = ({ replace, apply }: PagePort): void => {
  if (!globalThis.CredentialsContainer) return
  replace(CredentialsContainer.prototype, "get", async (native, self, args) => {
    const { password, signal, mediation, ...others } = (args[0] ?? {}) as Record<string, unknown>
    return password === true && Object.keys(others).length === 0 ? null : apply(native, self, args)
  })
}
