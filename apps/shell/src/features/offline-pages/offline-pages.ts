import type { UiHost } from "@ferrune/engine"
import { Effect } from "effect"
import { checkPages } from "./checked-pages.ts"
import { makePageWindows, type PageWindowsOptions } from "./page-windows.ts"
import type { QuarnFiles } from "./quarn-document.ts"

const SCHEME = "ferrune-quarn"

interface OfflinePagesOptions extends PageWindowsOptions {
  readonly uiHost: Pick<UiHost["Service"], "serveUi">
}

/** The three business pages that need no network. */
export const makeOfflinePages = (options: OfflinePagesOptions, files: QuarnFiles) => {
  const pages = checkPages(files)
  const windows = makePageWindows(options, pages.answer)
  options.uiHost.serveUi(SCHEME, (request) => Effect.promise(() => pages.answer(request)))
  return {
    catalogue: pages.catalogue,
    /** Opens a page in its own window and gives its title; fails when its files aren't those that were built. */
    launch: Effect.fnUntraced(function* (id: string) {
      const pilot = yield* Effect.tryPromise(() => pages.verified(id))
      yield* windows.show(pilot)
      return pilot.title
    }),
  }
}

export type OfflinePages = ReturnType<typeof makeOfflinePages>
