export { SplitDrop } from "./split-drop.tsx"
