export { fuzzyScore } from "./fuzzy-score.ts"
export { backToTop, keepFocus, onPointing, stepThroughList } from "./list.ts"
export { bareUrl, bestEntries, bestScore, type Ranked, rankByScore, scoreEntry } from "./rank.ts"
export { SearchField } from "./search-field.tsx"
