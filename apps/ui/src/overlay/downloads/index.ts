export { Downloads } from "./downloads.tsx"
