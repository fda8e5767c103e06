/*
 * Defines the choice of a search engine as a tagged union, with a default and a table of the
 * built-in ones. The table's names equal the union's tags, which is how a row is found for a
 * value.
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

/**
 * Custom has no row, since its template is part of the value. The %s marks the place of the search
 * text.
 */
export const SEARCH_ENGINES = [
  { name: "Google", label: "Google", template: GOOGLE_TEMPLATE },
  { name: "DuckDuckGo", label: "DuckDuckGo", template: "https://duckduckgo.com/?q=%s" },
  { name: "Bing", label: "Bing", template: "https://www.bing.com/search?q=%s" },
  { name: "Brave", label: "Brave Search", template: "https://search.brave.com/search?q=%s" },
  { name: "Kagi", label: "Kagi", template: "https://kagi.com/search?q=%s" },
  { name: "Ecosia", label: "Ecosia", template: "https://www.ecosia.org/search?q=%s" },
  { name: "Perplexity", label: "Perplexity", template: "https://www.perplexity.ai/search?q=%s" },
] as const
