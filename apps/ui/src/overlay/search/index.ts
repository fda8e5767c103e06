export { fuzzyScore } from "./fuzzy-score.ts"
export { bareUrl, bestScore, type Ranked, rankByScore, scoreEntry } from "./rank.ts"
export { SearchField, stepThroughList } from "./search-field.tsx"
