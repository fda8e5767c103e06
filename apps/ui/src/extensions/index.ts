export { ExtensionButton } from "./extension-button.ts"
export { PinnedExtensions } from "./pinned-extensions.tsx"
