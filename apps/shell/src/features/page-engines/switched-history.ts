import type { PageHistory } from "@ferrune/engine"
import { trialUrl } from "./site-engines.ts"

/** What a page takes along into the other engine, if there is anything to go back to. What the pages held stays behind. */
export const switchedHistory = (history: PageHistory | null, destination: string): PageHistory | null => {
  const current = history?.entries[history.index]
  if (!history || !current || !trialUrl(destination)) return null
  const stays = current.url === destination
  const kept = stays ? history.entries : history.entries.slice(0, history.index + 1)
  if (kept.length + (stays ? 0 : 1) < 2 || !kept.every(({ url }) => trialUrl(url))) return null
  const entries = kept.map(({ url, title }) => ({ url, title }))
  if (stays) return { entries, index: history.index }
  return { entries: [...entries, { url: destination, title: "" }], index: entries.length }
}
