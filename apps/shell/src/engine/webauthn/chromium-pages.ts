/*
 * Answers a page's questions for security key credentials. A page gets its runner with the first
 * question that passes the checks and keeps it for later ones, so a cancellation reaches the
 * request it belongs to. Leaving the document cancels too.
 */
import type { NativePage, NativePageEvent, OwnQuestion } from "@ferrune/platform"
import { CHROMIUM_KEYS_SCRIPT } from "./document-scripts.ts"
import { NO_CREDENTIAL, type SecurityKeyRunner } from "./host.ts"
import { SUBJECT } from "./shared/subject.ts"

/** The document that asked is gone, or will be. */
const isLeaving = (event: NativePageEvent): boolean =>
  event._tag === "Navigated" ||
  event._tag === "RendererGone" ||
  event._tag === "Destroyed" ||
  (event._tag === "StartedNavigation" && event.mainFrame && !event.sameDocument)

/** Lets the pages of Chromium ask for credentials of USB security keys. */
export const keyQuestion = (
  makeRunner: () => SecurityKeyRunner,
  isDistrusted: (url: string) => boolean,
): OwnQuestion => {
  // Weak keys let a page that is gone be collected together with its runner.
  const runners = new WeakMap<NativePage, SecurityKeyRunner>()

  const runnerOf = (page: NativePage): SecurityKeyRunner => {
    const known = runners.get(page)
    if (known) return known
    const runner = makeRunner()
    runners.set(page, runner)
    page.on("event", (event) => isLeaving(event) && runner.cancel())
    return runner
  }

  return {
    subject: SUBJECT,
    script: CHROMIUM_KEYS_SCRIPT,
    answer: async (page, frame, request) => {
      const origin = URL.parse(frame.url)?.origin
      if (frame.parentId !== undefined || page.isDestroyed || origin === undefined) return NO_CREDENTIAL
      const isSound = page.view.isFocused && !isDistrusted(page.url) && URL.parse(page.url)?.origin === origin
      // The empty request only cancels, so it passes even without focus. Others need a focused
      // page that isn't distrusted and shares the frame's origin.
      return request === "" || isSound ? runnerOf(page).request(origin, request) : NO_CREDENTIAL
    },
  }
}
