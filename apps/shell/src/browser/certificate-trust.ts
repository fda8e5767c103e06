/*
 * Settles two questions about certificates by asking the user: whether to visit a host whose
 * certificate isn't trusted, and which certificate to send to a site that wants one. Consent to
 * the first is kept in memory by host and fingerprint, and pages that meet the same certificate
 * while the dialog is open wait for its one answer. A refusal is not kept, so the next visit asks
 * again.
 */
import type { UntrustedCertificate } from "@ferrune/engine"
import { Deferred, Effect } from "effect"
import type { BrowserContext } from "./context.ts"
import type { PromptOperations } from "./operations.ts"

/**
 * The index of "Visit Anyway" in `buttons` below; reordering them without changing this would turn
 * a refusal into consent.
 */
const VISIT_ANYWAY = 1

/**
 * Falls back to the whole address when it can't be parsed or has no host. A port other than the
 * default is part of the host, so it is asked about separately.
 */
const hostOf = (url: string): string => (URL.canParse(url) && new URL(url).host) || url

/** Which certificates the user trusts although nobody vouches for them, until the browser quits. */
export const makeCertificateTrust = (browser: BrowserContext): Pick<PromptOperations, "untrusted" | "chooseClient"> => {
  const trustedAnyway = new Set<string>()
  const asking = new Map<string, Deferred.Deferred<boolean>>()

  const askToTrust = (host: string, error: string) =>
    browser.desktop
      .ask(browser.window, {
        kind: "Warning",
        message: `Your connection to ${host} is not private`,
        detail: `Its certificate is not trusted (${error}). Someone could be trying to read what you send it, such as passwords or card numbers.`,
        buttons: ["Go Back", "Visit Anyway"],
        defaultButton: 0,
        cancelButton: 0,
      })
      .pipe(
        Effect.map((button) => button === VISIT_ANYWAY),
        Effect.catchCause((cause) => Effect.as(Effect.logWarning("Could not ask about a certificate", cause), false)),
      )

  /** One question for all pages that wait for the same certificate. */
  const ask = (key: string, host: string, error: string) => {
    const answer = Deferred.makeUnsafe<boolean>()
    // Entered before the dialog is started, so that the next page finds this question and doesn't
    // open a second one.
    asking.set(key, answer)
    // The question is removed whatever the answer, or later visits would get the old one. Consent
    // is recorded before the waiting pages go on. A dialog that fails counts as a refusal.
    const settle = (trusted: boolean) => {
      asking.delete(key)
      if (trusted) {
        trustedAnyway.add(key)
        browser.untrustedHosts.add(host)
        browser.publish()
      }
      return Deferred.succeed(answer, trusted)
    }
    browser.runFork(Effect.flatMap(askToTrust(host, error), settle))
    return answer
  }

  return {
    untrusted: ({ url, error, fingerprint, mainFrame }: UntrustedCertificate) => {
      const host = hostOf(url)
      // The fingerprint is part of the key, so a host that presents another certificate is asked
      // about again.
      const key = JSON.stringify([host, fingerprint])
      if (trustedAnyway.has(key)) return Effect.succeed(true)
      // Parts of a page, such as its pictures, profit from consent already given but never raise a
      // question themselves.
      if (!mainFrame) return undefined
      // `suspend` puts off the lookup until the effect runs, so that it sees the questions open at
      // that moment.
      return Effect.suspend(() => Deferred.await(asking.get(key) ?? ask(key, host, error)))
    },

    // The buttons are the certificates in order, then "Send None". With two certificates, 0 and 1
    // pick one, while 2, which is also the cancel button, gives undefined.
    chooseClient: (url, certificates) =>
      browser.desktop
        .ask(browser.window, {
          kind: "Question",
          message: `${hostOf(url)} asks for a certificate to identify you`,
          detail: "Choose the certificate to send, or send none.",
          buttons: [...certificates.map(({ subject, issuer }) => `${subject} (${issuer})`), "Send None"],
          defaultButton: 0,
          cancelButton: certificates.length,
        })
        .pipe(Effect.map((button) => (button < certificates.length ? button : undefined))),
  }
}
