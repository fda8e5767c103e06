export { LittleWindow } from "./little-window.tsx"
