/*
 * Decides whether a page with an untrusted certificate may load, and which client certificate a
 * site gets. Loads that meet the same certificate on the same host share one `Question`: each
 * counts itself in `waiting` and awaits the same deferred. The user's answer settles that deferred
 * for all of them, and so does the last load that gives up. Consent is kept in memory only, per
 * host and fingerprint.
 */
import type { UntrustedCertificate } from "@ferrune/engine"
import { Deferred, Effect } from "effect"
import type { Around } from "./permissions.ts"

const VISIT_ANYWAY = 1

/**
 * Keeps the port, so a.test:8443 and a.test are different hosts. An address that can't be parsed
 * or has no host stands for itself.
 */
const hostOf = (url: string): string => (URL.canParse(url) && new URL(url).host) || url

interface Question {
  readonly host: string
  readonly answer: Deferred.Deferred<boolean>
  /** How many loads wait for the answer. */
  waiting: number
}

/** Which certificates the user trusts although no authority vouches for them, until the browser quits. */
export const makeCertificateTrust = (browser: Around) => {
  const { desktop, runFork } = browser
  const untrustedHosts = new Set<string>()
  const trustedAnyway = new Set<string>()
  const asking = new Map<string, Question>()

  const askToTrust = (host: string, { error, window = browser.window.host }: UntrustedCertificate) =>
    desktop
      .ask(window, {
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
  const ask = (key: string, host: string, certificate: UntrustedCertificate) => {
    // `waiting` starts at 0 because `untrusted` counts the asking load itself, just like those
    // that join later.
    const question: Question = { host, answer: Deferred.makeUnsafe(), waiting: 0 }
    asking.set(key, question)
    const settle = (trusted: boolean) => {
      asking.delete(key)
      if (trusted) {
        trustedAnyway.add(key)
        untrustedHosts.add(host)
        browser.window.publish()
      }
      return Deferred.succeed(question.answer, trusted)
    }
    const asked = Effect.flatMap(askToTrust(host, certificate), settle)
    // The race ends the dialog when the answer comes from elsewhere: once `leave` fills the
    // deferred with false, the await wins and `asked` is interrupted.
    runFork(Effect.raceFirst(asked, Deferred.await(question.answer)))
    return question
  }

  const leave = (key: string, question: Question) =>
    Effect.suspend(() => {
      question.waiting--
      if (question.waiting > 0) return Effect.void
      // A load may leave after its question was settled and another was opened under the same key;
      // that newer one has to stay.
      if (asking.get(key) === question) asking.delete(key)
      return Deferred.succeed(question.answer, false)
    })

  return {
    /** The hosts whose pages are shown as not secure. */
    untrustedHosts: untrustedHosts as ReadonlySet<string>,
    untrusted: (certificate: UntrustedCertificate) => {
      const { url, fingerprint, mainFrame } = certificate
      const host = hostOf(url)
      const key = JSON.stringify([host, fingerprint])
      if (trustedAnyway.has(key)) return Effect.succeed(true)
      // Frames can't raise a question, so the caller gets undefined instead of an effect.
      if (!mainFrame) return undefined
      // Suspended, so that the question is looked up and the load counted when the effect runs,
      // not when it is created.
      return Effect.suspend(() => {
        const question = asking.get(key) ?? ask(key, host, certificate)
        question.waiting++
        return Effect.onInterrupt(Deferred.await(question.answer), () => leave(key, question))
      })
    },

    /** What the user is asked about the certificate of a page's site. */
    trustQuestionFor: (url: string): object | undefined => asking.values().find(({ host }) => host === hostOf(url)),

    // "Send None" comes after the certificates, so its index equals their number: with three of
    // them, buttons 0 to 2 pick one and 3 gives undefined.
    chooseClient: (url: string, certificates: ReadonlyArray<{ subject: string; issuer: string }>) =>
      desktop
        .ask(browser.window.host, {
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
