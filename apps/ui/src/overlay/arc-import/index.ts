export { ArcImport } from "./arc-import.tsx"
export * from "./library.ts"
export { arcTold } from "./told.tsx"
