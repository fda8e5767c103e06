export { ModWindow } from "./mod-window.tsx"
