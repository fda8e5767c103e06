import { type Boost, boostFor, boostHostOf, boostJsOf, coversHost, type ModView } from "@ferrune/protocol"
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

const isDark = (boost: Boost | undefined): boolean => boost?.enabled === true && boost.colors === "Dark"

/** What the user's boosts and mods do to the documents of an address, in a frame of the page at `pageUrl` or in none. */
export const siteChanges = (
  boosts: ReadonlyArray<Boost>,
  mods: ReadonlyArray<ModView>,
  url: string,
  pageUrl?: string,
): SiteChanges => {
  const found = boostFor(boosts, url)
  // A frame shows what is behind it, and would write in pale letters on a page that is bright.
  const isAlone = found !== undefined && pageUrl !== undefined && isDark(found) && !isDark(boostFor(boosts, pageUrl))
  const boost: Boost | undefined = isAlone ? { ...found, colors: "Original" } : found
  const content = contentFor(mods, url)
  return {
    css: [boostCss(boost, pageUrl === undefined), ...content.map(({ css }) => css)].filter(written).join("\n"),
    scripts: [boostJsOf(boost), ...content.map(({ js }) => js)].filter(written),
  }
}
