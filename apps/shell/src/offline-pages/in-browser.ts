import type { BrowserContext } from "../browser/context.ts"
import { makeOfflinePages } from "./offline-pages.ts"
import { PAGE_DIGESTS } from "./page-digests.ts"
import { PAGES_FOLDER } from "./pages-folder.ts"

export const offlinePagesOf = ({ uiHost }: BrowserContext) =>
  makeOfflinePages(uiHost, { folder: PAGES_FOLDER, digests: PAGE_DIGESTS })
