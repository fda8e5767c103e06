export { makeHandOff } from "./hand-off.ts"
export { makeHybridPages } from "./hybrid-pages.ts"
export { savedSiteEngines } from "./site-engines.ts"
