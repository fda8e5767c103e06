export { type GalleryMod, galleryManifestFor, galleryModOf, gallerySearch } from "./gallery/index.ts"
export { ModStrip, showsCommands, showsOn } from "./mod-strip.tsx"
export { modWidget } from "./mod-widget.tsx"
