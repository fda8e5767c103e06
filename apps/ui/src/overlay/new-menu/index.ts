export { NewMenu } from "./new-menu.tsx"
