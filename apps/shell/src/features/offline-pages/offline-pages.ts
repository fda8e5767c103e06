import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { TitledWindows } from "../titled-windows/titled-windows.ts"
import { checkPages } from "./checked-pages.ts"
import { PAGE_DIGESTS } from "./page-digests.ts"
import { makePageWindows } from "./page-windows.ts"
import { PAGES_FOLDER } from "./pages-folder.ts"

const SCHEME = "ferrune-quarn"

/** The three business pages that need no network. */
export const makeOfflinePages = (
  browser: Pick<Cores, "engine" | "tabs" | "uiHost" | "window">,
  titledWindows: TitledWindows,
) => {
  const pages = checkPages({ folder: PAGES_FOLDER, digests: PAGE_DIGESTS })
  const windows = makePageWindows(browser, titledWindows, pages.answer)
  browser.uiHost.serveUi(SCHEME, (request) => Effect.promise(() => pages.answer(request)))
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
