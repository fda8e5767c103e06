import type { BrowserState, Tab } from "@ferrune/protocol"

/** A tab, an archived tab or a visit: whatever has a title, an address and an icon. */
export type Entry = {
  readonly title: string
  readonly url: string
  readonly favicon: string | null
  readonly name?: string | null
  readonly loading?: boolean
}

export const activeTab = (state: BrowserState | null): Tab | null =>
  state?.tabs.find(({ id }) => id === state.activeTabId) ?? null

const HOST_LABEL_CACHE_LIMIT = 4096
const hostLabels = new Map<string, string>()

const computeHostLabel = (address: string): string => {
  if (address === "about:blank") return ""
  const url = URL.parse(address)
  return url && /^https?:$/.test(url.protocol) ? url.host.replace(/^www\./, "") : address
}

/** What names a site in a list. Kept, since every row asks on every drawing and parsing is slow. */
export const hostLabel = (address: string): string => {
  const known = hostLabels.get(address)
  if (known !== undefined) return known
  if (hostLabels.size >= HOST_LABEL_CACHE_LIMIT) hostLabels.clear()
  const label = computeHostLabel(address)
  hostLabels.set(address, label)
  return label
}

/**
 * A site's name that is too long loses its beginning, since its end says whose it is. Any other address may end as somebody
 * wishes, and says at its beginning what it is.
 */
export const ownerDirection = (address: string): "ltr" | "rtl" => (/^https?:/.test(address) ? "rtl" : "ltr")

/** How a site is named where it asks for something: a site without encryption keeps its scheme. */
export const promptHost = (origin: string): string => {
  const url = URL.parse(origin)
  return url?.protocol === "https:" ? url.host : origin
}

export const tabLabel = ({ name, title, url }: Pick<Entry, "name" | "title" | "url">): string =>
  name ?? (title || hostLabel(url) || "New Tab")

/** Making it takes longer than loading all the rest of a document. */
let characters: Intl.Segmenter | undefined

/** The first whole character, however many code units that takes. */
export const firstCharacter = (text: string): string => {
  // Nothing joins two plain characters, and asking costs more than the rest of a row.
  if (/^[!-~](?:[ -~]|$)/.test(text)) return text.charAt(0)
  characters ??= new Intl.Segmenter()
  const [first] = characters.segment(text.trim())
  return first?.segment ?? ""
}

/** What stands for an entry without an icon. */
export const initialOf = (entry: Entry): string => firstCharacter(tabLabel(entry)).toUpperCase()

/** Whether the system draws the window's buttons; shortcuts are then written the system's way too. */
export const systemWindowButtons = (state: BrowserState | null): boolean =>
  state === null || state.windowButtons === "System" || state.windowButtons === "FullScreen"
