/*
 * Describes the search engines to choose from and turns a search text into an address. An engine
 * is a tagged value; templateOf finds its template, and searchUrl puts the encoded text in place
 * of each %s. Only Custom carries its own template, which is checked at each use and gives way to
 * Google's when it can't be searched with.
 */
import { Schema } from "effect"

export const SearchEngine = Schema.TaggedUnion({
  Google: {},
  DuckDuckGo: {},
  Bing: {},
  Brave: {},
  Kagi: {},
  Ecosia: {},
  Perplexity: {},
  Custom: { template: Schema.String },
})
export type SearchEngine = typeof SearchEngine.Type

export const DEFAULT_SEARCH_ENGINE: SearchEngine = { _tag: "Google" }

const GOOGLE_TEMPLATE = "https://www.google.com/search?q=%s"

export const SEARCH_ENGINES = [
  { name: "Google", label: "Google", template: GOOGLE_TEMPLATE },
  { name: "DuckDuckGo", label: "DuckDuckGo", template: "https://duckduckgo.com/?q=%s" },
  { name: "Bing", label: "Bing", template: "https://www.bing.com/search?q=%s" },
  { name: "Brave", label: "Brave Search", template: "https://search.brave.com/search?q=%s" },
  { name: "Kagi", label: "Kagi", template: "https://kagi.com/search?q=%s" },
  { name: "Ecosia", label: "Ecosia", template: "https://www.ecosia.org/search?q=%s" },
  { name: "Perplexity", label: "Perplexity", template: "https://www.perplexity.ai/search?q=%s" },
] as const

/**
 * Captures the host and rules out spaces and an @ before the path, so an address with a user name
 * doesn't match.
 */
const SEARCH_TEMPLATE = /^https?:\/\/([^\s/?#@]+)(?:[/?#]\S*)?$/i

export const isSearchTemplate = (template: string): boolean => {
  const host = SEARCH_TEMPLATE.exec(template.trim())?.[1]
  return host !== undefined && !host.includes("%s") && template.includes("%s")
}

export const templateOf = (engine: SearchEngine): string => {
  if (engine._tag === "Custom") return isSearchTemplate(engine.template) ? engine.template.trim() : GOOGLE_TEMPLATE
  return SEARCH_ENGINES.find(({ name }) => name === engine._tag)?.template ?? GOOGLE_TEMPLATE
}

/**
 * toWellFormed replaces lone surrogates, on which encodeURIComponent would throw. Encoding also
 * turns "$" into "%24", so the text can't act as a replacement pattern in replaceAll.
 */
export const searchUrl = (engine: SearchEngine, text: string): string =>
  templateOf(engine).replaceAll("%s", encodeURIComponent(text.trim().toWellFormed()))

/**
 * Two custom engines are the same only when their templates match to the character.
 */
export const sameSearchEngine = (a: SearchEngine, b: SearchEngine): boolean =>
  a._tag === "Custom" ? b._tag === "Custom" && a.template === b.template : a._tag === b._tag

/** The engine as it is stored, or nothing when its template can't be searched with. */
export const keptSearchEngine = (engine: SearchEngine): SearchEngine | undefined => {
  if (engine._tag !== "Custom") return engine
  return isSearchTemplate(engine.template) ? { _tag: "Custom", template: engine.template.trim() } : undefined
}
