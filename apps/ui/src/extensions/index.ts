export { ExtensionButton } from "./extension-button.ts"
export { PinnedExtensions } from "./pinned-extensions.tsx"

/** Where extensions are found; a build may name another store. */
export const WEB_STORE_URL = "https://chromewebstore.google.com/category/extensions"
