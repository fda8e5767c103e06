/*
 * Searches the sample mods by words and readies a sample's manifest for the user's site. Both work
 * on the fixed list of samples and leave it unchanged.
 */
import type { ModManifest } from "@ferrune/protocol"
import { type GalleryMod, galleryMods } from "./samples.ts"

export { type GalleryMod, galleryMods, type TileTint } from "./samples.ts"

/** The places that a mod shows up in, as people search for them. */
const placesOf = ({ content, sidebar, ui, commands }: ModManifest): ReadonlyArray<string | false> => [
  content !== undefined && "site",
  (sidebar !== undefined || ui?.sidebar !== undefined) && "sidebar",
  ui?.toolbar !== undefined && "toolbar",
  ui?.newTab !== undefined && "new tab",
  ui?.commands?.some(({ contextMenu }) => contextMenu !== undefined) === true && "context menu",
  ui?.razaziVav !== undefined && "razazi vav",
  ui?.commands !== undefined && "palette pop out window",
  commands !== undefined && "palette",
]

const textOf = ({ manifest, summary, detail }: GalleryMod): string =>
  [manifest.name, summary, detail, ...placesOf(manifest).filter((place) => place !== false)].join(" ").toLowerCase()

/**
 * Each word must occur somewhere in the sample's text, in any order and even inside a longer word.
 * An empty query splits into one empty word, which every text includes, so it finds the whole
 * gallery.
 */
export const gallerySearch = (query: string): ReadonlyArray<GalleryMod> => {
  const words = query.toLowerCase().trim().split(/\s+/)
  return galleryMods.filter((mod) => words.every((word) => textOf(mod).includes(word)))
}

export const galleryModOf = (id: string): GalleryMod | undefined =>
  galleryMods.find(({ manifest }) => manifest.id === id)

/** The sample's manifest, aimed at the user's site where it changes one. */
export const galleryManifestFor = (id: string, site: string): ModManifest | undefined => {
  const manifest = galleryModOf(id)?.manifest
  // Covers an unknown id, which gives undefined, as well as a sample without content, whose
  // manifest is returned as it is.
  if (manifest?.content === undefined) return manifest
  const host = site
    .trim()
    .toLowerCase()
    .replace(/^www\./, "")
  // Copies both levels, since the manifest belongs to the shared list.
  return { ...manifest, content: { ...manifest.content, host } }
}
