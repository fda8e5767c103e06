export { BrowserCards } from "./browser-cards.tsx"
export { ChromiumImport } from "./chromium-import.tsx"
export * from "./profiles.ts"
export { chromiumTold } from "./told.ts"
