export { TitleBar } from "./title-bar.tsx"
export { TitledWindow } from "./titled-window.tsx"
