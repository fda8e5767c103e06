import {
  type Boost,
  BoostId,
  boostFor,
  boostHostOf,
  boostJsOf,
  coversHost,
  emptyBoost,
  type ModView,
} from "@ferrune/protocol"
import { boostCss } from "./boost-css.ts"

export interface SiteChanges {
  readonly css: string
  /** The texts of the scripts, in the order in which they run. */
  readonly scripts: ReadonlyArray<string>
}

const contentFor = (mods: ReadonlyArray<ModView>, url: string) => {
  const host = boostHostOf(url)
  if (host === null) return []
  return mods.flatMap(({ enabled, manifest: { content } }) =>
    enabled && content !== undefined && coversHost(content.host, host) ? [content] : [],
  )
}

const written = (text: string | undefined): text is string => text !== undefined && text.trim() !== ""

export const isDark = (boost: Boost | undefined): boolean => boost?.enabled === true && boost.colors === "Dark"

const NONE = emptyBoost(BoostId.make("none"), "")

/** A frame shows what is behind it: it would write in pale letters on a page that is bright, or in black ones on a dark page. */
const inPage = (boost: Boost | undefined, isPageDark: boolean, isSeeThrough: boolean): Boost | undefined => {
  if (isDark(boost) === isPageDark) return boost
  if (!isPageDark) return boost && { ...boost, colors: "Original" }
  return isSeeThrough ? { ...(boost?.enabled ? boost : NONE), colors: "Dark" } : boost
}

/**
 * What the user's boosts and mods do to the documents of an address, in a frame of the page at `pageUrl` or in none. A frame is
 * see-through when it has no ground of its own.
 */
export const siteChanges = (
  boosts: ReadonlyArray<Boost>,
  mods: ReadonlyArray<ModView>,
  url: string,
  pageUrl?: string,
  isSeeThrough = false,
): SiteChanges => {
  const found = boostFor(boosts, url)
  const isPageDark = pageUrl !== undefined && isDark(boostFor(boosts, pageUrl))
  const boost = pageUrl === undefined ? found : inPage(found, isPageDark, isSeeThrough)
  const content = contentFor(mods, url)
  return {
    css: [boostCss(boost, pageUrl === undefined), ...content.map(({ css }) => css)].filter(written).join("\n"),
    scripts: [boostJsOf(boost), ...content.map(({ js }) => js)].filter(written),
  }
}
