import type { Automation } from "@ferrune/engine"
import { Effect } from "effect"
import type { ChromiumPlatform } from "./chromium-platform.ts"
import { pageOf } from "./pages.ts"
import { nativeSession } from "./session.ts"

/** Makes pages that render at a size of their own, out of sight, for as long as the caller's scope lives. */
export const makeOffscreenPages = ({
  pages,
  sessions,
}: ChromiumPlatform["Service"]): Automation["createOffscreenPage"] =>
  Effect.fnUntraced(function* (session, { width, height }) {
    const native = yield* Effect.acquireRelease(
      Effect.sync(() => pages.create(nativeSession(session).partition)),
      ({ view }) => Effect.sync(() => view.destroy()),
    )
    native.view.drawOffscreen(width, height)
    // Else it would only be drawn while the window is on the screen, and never reach its size before.
    native.setThrottled(false)
    sessions.questions.refuseAll(native)
    const page = pageOf(native)
    page.handle({ openWindow: () => "Deny" })
    return { page, resize: (next) => native.view.drawOffscreen(next.width, next.height) }
  })
