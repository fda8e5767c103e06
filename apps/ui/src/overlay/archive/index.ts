export { Archive } from "./archive.tsx"
