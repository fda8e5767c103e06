import type { PagePort } from "../../shared/page-port.ts"

declare const PasswordCredential: typeof Credential
declare const FederatedCredential: typeof Credential

/** Chromium has no saved passwords for a controlled frame and fails. That there are none, and none are kept, is no failure. */
export const answerWithoutPasswords = ({ replace, apply }: PagePort): void => {
  if (!globalThis.CredentialsContainer) return
  replace(CredentialsContainer.prototype, "get", async (native, self, args) => {
    const { password, signal, mediation, ...others } = (args[0] ?? {}) as Record<string, unknown>
    return password === true && Object.keys(others).length === 0 ? null : apply(native, self, args)
  })
  replace(CredentialsContainer.prototype, "store", async (native, self, args) => {
    const isSignIn = args[0] instanceof PasswordCredential || args[0] instanceof FederatedCredential
    return isSignIn ? undefined : apply(native, self, args)
  })
  replace(CredentialsContainer.prototype, "preventSilentAccess", async () => undefined)
}
