import type { UiHost } from "@ferrune/engine"
import { Effect } from "effect"
import type { Feature } from "../feature.ts"
import { checkPages } from "./checked-pages.ts"
import { makePageWindows, type PageWindowsOptions } from "./page-windows.ts"
import type { QuarnFiles } from "./quarn-document.ts"

const SCHEME = "ferrune-quarn"

export interface OfflinePagesOptions extends PageWindowsOptions {
  readonly uiHost: Pick<UiHost["Service"], "createUiView" | "loadUi" | "serveUi">
}

/** The three business pages that need no network. */
export const makeOfflinePages = (options: OfflinePagesOptions, files: QuarnFiles) => {
  const pages = checkPages(files)
  const windows = makePageWindows(options)
  options.uiHost.serveUi(SCHEME, (request) => Effect.promise(() => pages.answer(request)))
  return {
    documents: windows.documents,
    catalogue: pages.catalogue,
    /** Opens a page in its own window and gives its title; fails when its files aren't those that were built. */
    launch: async (id: string): Promise<string> => {
      const pilot = await pages.verified(id)
      windows.show(pilot)
      return pilot.title
    },
  } satisfies Feature & Record<string, unknown>
}

export type OfflinePages = ReturnType<typeof makeOfflinePages>
