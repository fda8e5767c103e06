export { TitledWindow } from "./titled-window.tsx"
