/*
 * Answers an extension's search by asking the profile for the address that searches for the text,
 * then leading an existing tab there or opening a new active one.
 */
import type { PartitionContext } from "../gate/partition-context.ts"
import type { ApiFunctions } from "./api.ts"

interface Query {
  readonly text: string
  readonly disposition?: "CURRENT_TAB" | "NEW_TAB" | "NEW_WINDOW"
  readonly tabId?: number
}

export const searchApi = ({ profile }: PartitionContext): ApiFunctions => ({
  "search.query": ({ tabs }, { text, disposition, tabId }: Query) => {
    if (!text) throw new Error("Empty text parameter.")
    if (disposition !== undefined && tabId !== undefined) throw new Error("Cannot set both 'disposition' and 'tabId'.")
    const url = profile.searchUrl(text)
    const tab = typeof tabId === "number" ? tabs.get(tabId) : tabs.active()
    // With neither option set, the active tab is led, and a new one opens only where there is
    // none.
    if (disposition !== "NEW_TAB" && disposition !== "NEW_WINDOW" && tab) return tab.lead(url)
    return void tabs.open(url, true)
  },
})
