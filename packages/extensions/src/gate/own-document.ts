import type { Asker } from "../content/world.ts"
import { tellTab } from "./told-tabs.ts"
import type { WholePartition } from "./whole-partition.ts"

export type OwnDocument = NonNullable<ReturnType<typeof ownDocument>>

/** A document of the extension's own that lies in a tab. Its word counts only for pages that show this extension. */
export const ownDocument = (
  { tabs }: Pick<WholePartition, "tabs">,
  { extension, place, frameId, documentId }: Asker,
) => {
  const page = tabs.pageWith(Number(place?.page))
  const isHere = () => page?.here.startsWith(`${extension.origin}/`) === true
  if (page === undefined || !isHere()) return undefined
  // As a side panel does, it may lie beside the tabs.
  const tab = () => (tabs.placeOf(tabs.ofPage(page)).index < 0 ? undefined : tabs.ofPage(page))
  return {
    name: String(place?.document),
    isHere,
    tab,
    /** What those are told of it who hear from it. */
    sender: (): object => {
      const own = tab()
      const where = { frameId: place?.isInner ? frameId : 0, documentId, documentLifecycle: "active" }
      return own ? { ...where, tab: tellTab(tabs, own, extension) } : {}
    },
  }
}
