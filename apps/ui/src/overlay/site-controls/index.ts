export { SiteControls } from "./site-controls.tsx"
