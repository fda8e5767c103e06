export { ArcImport, keychainNote } from "./arc-import.tsx"
export * from "./library.ts"
