export { FindBar } from "./find-bar.tsx"
export { beginFinding, FindField, type FindMessage, updateQuery } from "./find-field.tsx"
