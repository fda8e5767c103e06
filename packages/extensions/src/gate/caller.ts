/*
 * Gathers what one call of an extension may reach: its own document, the tabs, site data and
 * scripts, each bound to that extension. The calling tab comes from the content part's page if
 * there is one, otherwise from the extension's own document, and may be missing.
 */
import type { Caller } from "../api/api.ts"
import type { Asker } from "../content/world.ts"
import { handTabs } from "./caller-tabs.ts"
import { ownDocument } from "./own-document.ts"
import { partOf } from "./part.ts"
import { handData } from "./site-data.ts"
import type { WholePartition } from "./whole-partition.ts"

/** Hands an extension's call what it may reach, and nothing else. */
export const callerOf = (partition: WholePartition, asker: Asker): Caller => {
  const { extension, url, content, isByUser = false } = asker
  const { worlds, tabs } = partition
  const document = ownDocument(partition, asker)
  const scripts = worlds.scriptsOf(extension)
  return {
    extension,
    url,
    content: content && partOf(partition, content),
    document,
    isByUser,
    tabs: handTabs(partition, extension, content ? tabs.ofPage(content.page) : document?.tab()),
    data: handData(partition.session, extension),
    scripts: {
      read: (files) => scripts.read(files),
      readEach: (sources) => scripts.readEach(sources),
      // Arguments travel as JSON text spread into the call, so [1,"a"] gives (func)(...[1,"a"]),
      // and an undefined among them arrives as null.
      callOf: (func, args) => `(${func})(...${worlds.addresses.forPage(extension, JSON.stringify(args))})`,
      changed: () => worlds.refresh(extension),
    },
  }
}
