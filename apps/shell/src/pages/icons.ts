import { createHash } from "node:crypto"
import type { Session } from "@ferrune/engine"

export const ICON_SCHEME = "vesk-icon"

/** The session that fetches an icon, under its profile's id. */
export interface IconOwner {
  readonly key: string
  readonly value: Session
}

export interface IconSource {
  readonly src: string
  readonly owner?: Session | undefined
}

interface Icon {
  readonly url: string
  /** The last state that used it. */
  round: number
}

const MAX_ICONS = 1000
const MAX_ICON_CHARS = 8 * 1024 * 1024

const addressOf = (key: string) => `${ICON_SCHEME}://${createHash("sha1").update(key).digest("hex").slice(0, 20)}`

/** Short, stable addresses from which the interface documents load the icons of pages. */
export const makeIcons = ({ icons = MAX_ICONS, chars: maxChars = MAX_ICON_CHARS } = {}) => {
  /** The least recently used first. */
  const kept = new Map<string, Icon>()
  const sources = new Map<string, IconSource>()
  let chars = 0
  let round = 0

  const keep = (key: string, source: IconSource) => {
    const icon = { url: addressOf(key), round }
    kept.set(key, icon)
    sources.set(icon.url, source)
    chars += key.length
    return icon.url
  }

  const use = (key: string, icon: Icon) => {
    icon.round = round
    kept.delete(key)
    kept.set(key, icon)
    return icon.url
  }

  return {
    /** Icons that no session fetches, such as an extension's, keep their own address. */
    url: (src: string, owner?: IconOwner): string => {
      const isData = /^data:/i.test(src)
      const fetcher = !isData && /^https?:\/\//i.test(src) ? owner : undefined
      if (!isData && fetcher === undefined) return src
      const key = fetcher === undefined ? src : `${fetcher.key}\n${src}`
      const known = kept.get(key)
      return known === undefined ? keep(key, { src, owner: fetcher?.value }) : use(key, known)
    },
    source: (url: string): IconSource | undefined => sources.get(url.replace(/\/$/, "")),
    /** Drops the oldest icons beyond the limits once a whole state is built, but none that this state uses. */
    settle: (): void => {
      for (const [key, icon] of kept) {
        if ((kept.size <= icons && chars <= maxChars) || icon.round === round) break
        kept.delete(key)
        sources.delete(icon.url)
        chars -= key.length
      }
      round++
    },
  }
}
