/*
 * Makes two kinds of page view, each on a page that is confined to one address. Both take their
 * page from one scoped helper, so page and session last as long as the caller's scope.
 */
import { randomUUID } from "node:crypto"
import type { Engine } from "@ferrune/engine"
import { captureTop, confineTo, type NativePage } from "@ferrune/platform"
import { Effect } from "effect"
import type { ChromiumPlatform } from "./chromium-platform.ts"
import { viewOf } from "./page-view.ts"
import { pageOf } from "./pages.ts"

const viewOfPage = (native: NativePage) =>
  viewOf(native.view, pageOf(native), (width, height) => captureTop(native, width, height))

export const makeConfinedViews = ({
  pages,
  sessions,
}: ChromiumPlatform["Service"]): Pick<Engine["Service"], "createConfinedView" | "createServedView"> => {
  // Finalizers run in reverse order, so the view is destroyed before its session is forgotten. A
  // failure to forget is swallowed and can't break the closing of the scope.
  const createPage = Effect.fnUntraced(function* (partition: string) {
    const session = yield* Effect.acquireRelease(
      Effect.sync(() => sessions.from(partition)),
      (own) => Effect.promise(() => sessions.forget(own).catch(() => {})),
    )
    const native = yield* Effect.acquireRelease(
      Effect.sync(() => pages.create(session.partition, true)),
      ({ view }) => Effect.sync(() => view.destroy()),
    )
    sessions.questions.refuseAll(native)
    return native
  })

  return {
    createConfinedView: Effect.fnUntraced(function* (host) {
      const native = yield* createPage(`ferrune-preview-${randomUUID()}`)
      const address = `http://${host}/`
      confineTo(native, address)
      native.handlers = {
        openWindow: () => "Deny",
        navigate: (url) => (url.startsWith(address) ? "Allow" : "Deny"),
      }
      return viewOfPage(native)
    }),

    createServedView: Effect.fnUntraced(function* (partition, document) {
      const native = yield* createPage(partition)
      pages.served.serve(native, document)
      confineTo(native, pages.toLoaded(document.url))
      return viewOfPage(native)
    }),
  }
}
