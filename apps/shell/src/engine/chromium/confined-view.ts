import { randomUUID } from "node:crypto"
import type { Engine } from "@ferrune/engine"
import { captureTop, confineTo } from "@ferrune/platform"
import { Effect } from "effect"
import type { ChromiumPlatform } from "./chromium-platform.ts"
import { viewOf } from "./page-view.ts"
import { pageOf } from "./pages.ts"

export const makeConfinedViews = ({
  pages,
  sessions,
}: ChromiumPlatform["Service"]): Engine["Service"]["createConfinedView"] =>
  Effect.fnUntraced(function* (host) {
    const session = yield* Effect.acquireRelease(
      Effect.sync(() => sessions.from(`ferrune-preview-${randomUUID()}`)),
      (own) => Effect.promise(() => sessions.forget(own).catch(() => {})),
    )
    const native = yield* Effect.acquireRelease(
      Effect.sync(() => pages.create(session.partition)),
      ({ view }) => Effect.sync(() => view.destroy()),
    )
    sessions.questions.refuseAll(native)
    confineTo(native, host)
    const page = pageOf(native)
    const isInside = (url: string) => URL.parse(url)?.protocol === "http:" && URL.parse(url)?.host === host
    page.handle({
      openWindow: () => "Deny",
      navigate: (url) => (isInside(url) ? "Allow" : "Deny"),
    })
    return viewOf(native.view, page, (width, height) => captureTop(native, width, height))
  })
