/*
 * Turns what is remembered for a place and its profile into a look and puts it on the document's
 * root element. `lookOf` reads the colour under the place's key and the density and hidden icons
 * under the profile. `WearLook` writes the result on the root as classes, a custom property and a
 * data attribute, rewrites it when the look changes and clears it at the end. The root is shared
 * by the whole page, so clearing touches just the names that begin with "qx-" here.
 */
import type { Glyph } from "@ferrune/interface/kit"
import { mount } from "@ferrune/interface/runtime"
import { sitesKey } from "../domains/site-domains.ts"
import type { Memory } from "../memory.ts"
import type { Place } from "../place.ts"
import { storedPreferences } from "./preferences.ts"

/** Saved by their places in these lists. */
export const SPACE_COLORS = [
  { title: "Bleu", color: "#2867ef" },
  { title: "Violet", color: "#9252de" },
  { title: "Sarcelle", color: "#008476" },
  { title: "Orange", color: "#c95320" },
  { title: "Framboise", color: "#c12469" },
] as const

export const SPACE_SYMBOLS = [
  { title: "Espaces", glyph: "space" },
  { title: "Dossier", glyph: "folder" },
  { title: "Site", glyph: "globe" },
  { title: "Création", glyph: "brush" },
  { title: "Code", glyph: "code" },
] as const satisfies ReadonlyArray<{ readonly title: string; readonly glyph: Glyph }>

/**
 * A missing entry counts as 0. Text that is no number, or a position outside the list, finds
 * nothing and falls back to the first choice too: "2" gives the third, "9" and "x" the first.
 */
const chosen = <Choice>(choices: ReadonlyArray<Choice>, stored: string | undefined): Choice | undefined =>
  choices[Number(stored ?? 0)] ?? choices[0]

type Look = {
  readonly accent: string
  readonly density: "normal" | "compact"
  /** The hidden apps' icons, joined by blanks. */
  readonly hidden: string
}

export const spaceSymbol = (memory: Memory, place: Place): Glyph =>
  chosen(SPACE_SYMBOLS, memory[`${sitesKey(place)}.symbol`])?.glyph ?? "space"

export const lookOf = (memory: Memory, place: Pick<Place, "profile" | "scope">): Look => {
  const { density, hidden } = storedPreferences(memory, place.profile)
  const accent = chosen(SPACE_COLORS, memory[`${sitesKey(place)}.color`])?.color ?? ""
  return { accent, density, hidden: hidden.join(" ") }
}

const HIDDEN_MARK = "qx-hide-"

const takeOff = ({ classList, style, dataset }: HTMLElement): void => {
  // The live class list is copied before filtering; classes without the prefix stay on the root.
  classList.remove(...[...classList].filter((name) => name.startsWith(HIDDEN_MARK)))
  style.removeProperty("--qx-accent")
  delete dataset.qxDensity
}

const putOn = (root: HTMLElement, { accent, density, hidden }: Look): void => {
  // Adding classes never removes any, so without this an icon shown again would keep its class
  // from the look before.
  takeOff(root)
  // Splitting an empty `hidden` gives one empty string, which would add the bare prefix as a
  // class; "a b" becomes "qx-hide-a" and "qx-hide-b".
  root.classList.add(...hidden.split(" ").flatMap((icon) => (icon === "" ? [] : [HIDDEN_MARK + icon])))
  root.style.setProperty("--qx-accent", accent)
  root.dataset.qxDensity = density
}

/** Marks the whole document with the workspace's look, for as long as the element is there. */
export const WearLook = mount("workspace/WearLook", (_, look: Look) => {
  const root = document.documentElement
  putOn(root, look)
  return { follow: (next) => putOn(root, next), end: () => takeOff(root) }
})
