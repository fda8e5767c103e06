export { ChromiumImport } from "./chromium-import.tsx"
export * from "./profiles.ts"
