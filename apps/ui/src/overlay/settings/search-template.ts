import { type BrowserState, isSearchTemplate, SEARCH_ENGINES, type SearchEngine } from "@ferrune/protocol"

/** The text in the field of a custom search. */
export const searchTemplateDraft = (browser: BrowserState, draft: string | null): string =>
  draft ?? (browser.searchEngine._tag === "Custom" ? browser.searchEngine.template : "")

export const presetEngine = (name: string): SearchEngine | null => {
  const preset = SEARCH_ENGINES.find((engine) => engine.name === name)
  return preset === undefined ? null : { _tag: preset.name }
}

/** What the field holds of an address that searches; `Saved` when it is the one in use. */
export const templateState = (browser: BrowserState, text: string): "Empty" | "Wrong" | "Ready" | "Saved" => {
  const { searchEngine } = browser
  const template = text.trim()
  if (template === "") return "Empty"
  if (!isSearchTemplate(template)) return "Wrong"
  return searchEngine._tag === "Custom" && searchEngine.template === template ? "Saved" : "Ready"
}
