/*
 * Runs the certificate questions against a fixture browser. Loads are forked so that they can wait
 * side by side, `browser.pass()` lets them get on, and `browser.answer` presses a button of the
 * open question by its index.
 */
import type { UntrustedCertificate } from "@ferrune/engine"
import { Effect, Fiber } from "effect"
import { expect, it } from "vitest"
import { inBrowser, type TestBrowser } from "../../core/browser-fixture.ts"

const SITE = { url: "https://a.test:8443/x", error: "expired", fingerprint: "f", mainFrame: true }

/**
 * Returns at once with an object that stays empty until the load is decided. When `untrusted`
 * gives no effect at all, as for a frame without a trusted certificate, the load counts as
 * refused.
 */
const load = (browser: TestBrowser, certificate: UntrustedCertificate) => {
  const outcome: { trusted?: boolean } = {}
  const question = browser.services.permissions.untrusted(certificate) ?? Effect.succeed(false)
  browser.runFork(Effect.map(question, (trusted) => Object.assign(outcome, { trusted })))
  return outcome
}

it(
  "asks once for all pages with a certificate, again after going back, and no more once it is trusted",
  inBrowser(function* (browser) {
    const [first, second] = [load(browser, SITE), load(browser, SITE)]
    yield* browser.pass()
    expect(browser.question()).toMatchObject({ message: "Your connection to a.test:8443 is not private" })
    browser.answer(0)
    yield* browser.pass()
    expect([first, second, browser.question()]).toEqual([{ trusted: false }, { trusted: false }, undefined])

    const third = load(browser, SITE)
    yield* browser.pass()
    browser.answer(1)
    yield* browser.pass()
    // Frames are never asked about. The first passes because its host and fingerprint were just
    // trusted, the second fails because "g" is another certificate on the same host.
    const [frame, other] = [
      load(browser, { ...SITE, mainFrame: false }),
      load(browser, { ...SITE, mainFrame: false, fingerprint: "g" }),
    ]
    yield* browser.pass()
    expect([third, frame, other]).toEqual([{ trusted: true }, { trusted: true }, { trusted: false }])
    expect([[...browser.services.permissions.untrustedHosts], browser.question()]).toEqual([["a.test:8443"], undefined])
  }),
)

it(
  "asks no more once no load waits for the answer",
  inBrowser(function* (browser) {
    const wait = () => browser.runFork(browser.services.permissions.untrusted(SITE)!)
    const pages = [wait(), wait()]
    // The question outlives the first interrupted load, since the second still waits, and goes
    // away with the second.
    for (const page of pages) {
      yield* browser.pass()
      expect(browser.question()).toBeDefined()
      yield* Fiber.interrupt(page)
    }
    expect([browser.question(), browser.services.permissions.trustQuestionFor(SITE.url)]).toEqual([
      undefined,
      undefined,
    ])
    // A later load has to raise a question of its own instead of joining the abandoned one.
    wait()
    yield* browser.pass()
    expect(browser.question()).toBeDefined()
  }),
)

it(
  "sends the chosen certificate or none",
  inBrowser(function* (browser) {
    const certificates = [
      { subject: "Ada", issuer: "One" },
      { subject: "Ada", issuer: "Two" },
    ]
    const chosen: Array<number | undefined> = []
    for (const button of [1, 2]) {
      browser.runFork(
        Effect.map(browser.services.permissions.chooseClient(SITE.url, certificates), (index) => chosen.push(index)),
      )
      yield* browser.pass()
      // With two certificates "Send None" is button 2, so button 1 yields index 1 and button 2
      // yields undefined.
      expect(browser.question()).toMatchObject({ buttons: ["Ada (One)", "Ada (Two)", "Send None"], cancelButton: 2 })
      browser.answer(button)
      yield* browser.pass()
    }
    expect(chosen).toEqual([1, undefined])
  }),
)
