export { RazaziVav } from "./razazi-vav.tsx"
