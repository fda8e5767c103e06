import type { Cores } from "../../core/cores.ts"
import type { ProfileRecord } from "../../core/state/records.ts"
import { urlOf } from "../../core/tabs/browser-model.ts"

/** What needn't be imported: the tabs' addresses, and those that they were imported by, which may lead elsewhere. */
export const knownAddresses = ({ tabs }: Pick<Cores, "tabs">, owner: ProfileRecord): ReadonlySet<string> =>
  new Set(
    tabs.all
      .values()
      .filter(({ profile }) => profile === owner)
      .flatMap((tab) => [urlOf(tab), ...(tab.importedAs === undefined ? [] : [tab.importedAs])]),
  )
