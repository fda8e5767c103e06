import { urlOf } from "../browser/browser-model.ts"
import type { BrowserContext } from "../browser/context.ts"
import type { ProfileRecord } from "../browser/records.ts"

/** What needn't be imported: the tabs' addresses, and those that they were imported by, which may lead elsewhere. */
export const knownAddresses = ({ tabs }: Pick<BrowserContext, "tabs">, owner: ProfileRecord): ReadonlySet<string> =>
  new Set(
    tabs
      .values()
      .filter(({ profile }) => profile === owner)
      .flatMap((tab) => [urlOf(tab), ...(tab.importedAs === undefined ? [] : [tab.importedAs])]),
  )
