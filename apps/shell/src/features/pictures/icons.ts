import { createHash } from "node:crypto"
import type { Session, WebAnswer } from "@ferrune/engine"
import { Effect } from "effect"

export const ICON_SCHEME = "vesk-icon"

/** A page may name anything as its icon; and the icons of sleeping tabs are wanted without their servers too. */
const ICON_REQUEST = { cached: true, maxBytes: 8 * 1024 * 1024 } as const

/** The session that fetches an icon, under its profile's id. */
interface IconOwner {
  readonly key: string
  readonly value: Session
}

export interface IconSource {
  readonly src: string
  readonly owner?: Session | undefined
  /** The first page that named it. */
  readonly page?: string | undefined
}

/** A page may name any address as its icon's, and gets it with its own cookies alone. */
export const fetchIcon = ({ src, owner, page = "" }: IconSource): Effect.Effect<WebAnswer, unknown> =>
  owner
    ? owner.fetch(src, { ...ICON_REQUEST, forPage: page })
    : Effect.tryPromise((signal): Promise<WebAnswer> => fetch(src, { signal }))

interface Icon {
  readonly url: string
  readonly source: IconSource
  /** The last state that used it. */
  round: number
}

const MAX_ICONS = 1000
const MAX_ICON_CHARS = 8 * 1024 * 1024
/** What every profile shares, because the icon's own address holds it. */
const NOBODY = ""

const addressOf = (owner: string, src: string) => {
  const key = owner === NOBODY ? src : `${owner}\n${src}`
  return `${ICON_SCHEME}://${createHash("sha1").update(key).digest("hex").slice(0, 20)}`
}

/** Short, stable addresses from which the interface documents load the icons of pages. */
export const makeIcons = ({ icons: maxIcons = MAX_ICONS, chars: maxChars = MAX_ICON_CHARS } = {}) => {
  /** By owner and source: each state asks for the icon of every tab, so finding one must cost next to nothing. */
  const kept = new Map<string, Map<string, Icon>>()
  const sources = new Map<string, Icon>()
  let chars = 0
  let round = 0

  const keep = (owner: string, source: IconSource) => {
    const icon = { url: addressOf(owner, source.src), source, round }
    const owned = kept.get(owner) ?? new Map<string, Icon>()
    kept.set(owner, owned.set(source.src, icon))
    sources.set(icon.url, icon)
    chars += source.src.length
    return icon.url
  }

  const drop = ({ url, source: { src, owner } }: Icon) => {
    kept.get(owner?.profile ?? NOBODY)?.delete(src)
    sources.delete(url)
    chars -= src.length
  }

  return {
    /** Icons that no session fetches, such as an extension's, keep their own address. */
    url: (src: string, owner?: IconOwner, page?: string): string => {
      const known = kept.get(owner?.key ?? NOBODY)?.get(src) ?? kept.get(NOBODY)?.get(src)
      if (known !== undefined) {
        known.round = round
        return known.url
      }
      if (/^data:/i.test(src)) return keep(NOBODY, { src })
      return owner !== undefined && /^https?:\/\//i.test(src) ? keep(owner.key, { src, owner: owner.value, page }) : src
    },
    source: (url: string): IconSource | undefined => sources.get(url.replace(/\/$/, ""))?.source,
    /** Drops the oldest icons beyond the limits once a whole state is built, but none that this state uses. */
    settle: (): void => {
      const isOver = () => sources.size > maxIcons || chars > maxChars
      if (isOver()) {
        const unused = [...sources.values()].filter((icon) => icon.round < round)
        for (const icon of unused.sort((one, other) => one.round - other.round)) if (isOver()) drop(icon)
      }
      round++
    },
  }
}
