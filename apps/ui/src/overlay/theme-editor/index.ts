export { hexToOklab } from "./oklab.ts"
export { ThemeEditor } from "./theme-editor.tsx"
