export { Palette } from "./palette.ts"
