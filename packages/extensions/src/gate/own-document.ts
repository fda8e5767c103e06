import type { Asker } from "../content/world.ts"
import { tellTab } from "./told-tabs.ts"
import type { WholePartition } from "./whole-partition.ts"

export type OwnDocument = NonNullable<ReturnType<typeof ownDocument>>

/** A document of the extension's own that lies in a tab. Its word counts only for pages that show this extension. */
export const ownDocument = (
  { tabs }: Pick<WholePartition, "tabs">,
  { extension, place, frameId, documentId }: Asker,
) => {
  if (place === undefined) return undefined
  const page = tabs.pageWith(Number(place.page))
  const isHere = () => page?.here.startsWith(`${extension.origin}/`) === true
  const tab = () => {
    const found = page && isHere() ? tabs.ofPage(page) : undefined
    // As a side panel does, it may lie beside the tabs.
    return found && tabs.placeOf(found).index >= 0 ? found : undefined
  }
  return {
    name: String(place.document),
    isHere,
    tab,
    /** What those are told of it who hear from it. */
    sender: (): object => {
      const own = tab()
      const where = { frameId: place.isInner ? frameId : 0, documentId, documentLifecycle: "active" }
      return own ? { ...where, tab: tellTab(tabs, own, extension) } : {}
    },
  }
}
