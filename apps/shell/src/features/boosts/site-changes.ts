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

/** What the user's boosts and mods do to the documents of an address. */
export const siteChanges = (
  boosts: ReadonlyArray<Boost>,
  mods: ReadonlyArray<ModView>,
  url: string,
  isMain: boolean,
): SiteChanges => {
  const boost = boostFor(boosts, url)
  const content = contentFor(mods, url)
  return {
    css: [boostCss(boost, isMain), ...content.map(({ css }) => css)].filter(written).join("\n"),
    scripts: [boostJsOf(boost), ...content.map(({ js }) => js)].filter(written),
  }
}
