/** Draws the icons that the application can have. Run it after a change: the pictures are kept, as they take seconds. */

import { mkdir } from "node:fs/promises"
import { join } from "node:path"
import type { AppIcon } from "@ferrune/protocol"
import sharp from "sharp"

/** As large as docks show them, on a screen with small pixels. */
const SIZE = 256

/** Colours from the upper left to the lower right. */
type Sheen = ReadonlyArray<string>

/**
 * The colours of one icon. The tile and the mark are gradients, the dot is plain. Colours may
 * carry an alpha: Glass starts its ground with #ffffffe0, about 88 percent opaque.
 */
type Finish = {
  readonly ground: Sheen
  readonly mark: Sheen
  readonly dot: string
}

/**
 * The dot of both default icons; the icon named Ember has its own colours.
 */
const EMBER = "#ff9d66"
/**
 * Shared as a ground by the two Onyx icons, whose marks take the metal colours below.
 */
const ONYX = ["#39373b", "#17161a", "#0b0a0d"]
/**
 * Serves as the ground of Gold and as the mark of GoldOnyx, so a change here alters both.
 */
const GOLD = ["#fff0b8", "#e3b04a", "#a87522", "#f3d27a"]
const SILVER = ["#ffffff", "#b9c1cc", "#868f9c", "#e6eaef"]
const ROSE = ["#ffe9e0", "#e6a794", "#b06a5a", "#f3c7b8"]

/** `Default` has one picture for light desktops, and one for dark ones. */
const FINISHES: Readonly<Record<AppIcon | "Default-Dark", Finish>> = {
  Default: { ground: ["#ffffff", "#d5e0f5"], mark: ["#3f74e0", "#1b2c52"], dot: EMBER },
  "Default-Dark": { ground: ["#2d3445", "#10131b"], mark: ["#a8c2ff", "#4a78e0"], dot: EMBER },
  Gold: { ground: GOLD, mark: ["#5b3f0c", "#2c1c02"], dot: "#fff0b8" },
  GoldOnyx: { ground: ONYX, mark: GOLD, dot: "#17161a" },
  Chrome: { ground: SILVER, mark: ["#434d5b", "#12161d"], dot: "#ffffff" },
  ChromeOnyx: { ground: ONYX, mark: SILVER, dot: "#17161a" },
  RoseGold: { ground: ROSE, mark: ["#6d2f24", "#3b130c"], dot: "#ffe9e0" },
  Pearl: { ground: ["#ffffff", "#f6eefb", "#e2f0f3", "#fdf3e6"], mark: ["#8f89b4", "#4a4670"], dot: "#ffffff" },
  Holo: {
    ground: ["#ff9fe2", "#a5bfff", "#8ff0d8", "#fff1a3", "#ffb3a6"],
    mark: ["#3b2a78", "#1d1442"],
    dot: "#ffffff",
  },
  Obsidian: { ground: ["#4b5262", "#0d0f14", "#272c38", "#07080b"], mark: ["#9aa4ba", "#4a5163"], dot: "#0d0f14" },
  Glass: { ground: ["#ffffffe0", "#cfe3ff80", "#ffffffb0"], mark: ["#2f6fe8", "#5aa7ff"], dot: "#ffffff" },
  Midnight: { ground: ["#33459c", "#141c4c", "#070a20"], mark: ["#f1f4ff", "#93a8f4"], dot: "#141c4c" },
  Ember: { ground: ["#ffb385", "#e2601c", "#8f2c04"], mark: ["#fffaf6", "#ffd9c0"], dot: "#b03a06" },
  Forest: { ground: ["#4fa274", "#1c5a3b", "#0a2c1c"], mark: ["#f3fbe9", "#a9d8a2"], dot: "#1c5a3b" },
}

/**
 * Drawn on a grid of roughly 100 units, which the group in the picture enlarges 6 times and moves
 * by 212: x 20 lands at 332 of 1024. The dot's centre is on the same grid and has to move along
 * with the path.
 */
const MARK =
  "M20 33C20 23 22 16 25.5 12.5C24.5 7 27.5 4 31.5 5.5C35 6.8 37 9.5 38 12.5C56 13 74 19 84 27C90.5 32.5 87 41 79 41.5C66 42 54 42 44 43.5V53.5C52 52.5 60 53 66 55C73.5 57.5 72.5 68 65 69C58 69.8 51 70 44 70V84C44 90.5 39.5 95 32 95S20 90.5 20 84Z"

/**
 * Spreads the colours evenly from corner to corner: four of them stop at 0, 1/3, 2/3 and 1. At
 * least two are needed, as a single one would divide 0 by 0. The id is what the shapes refer to in
 * their fill or stroke.
 */
const gradient = (id: string, sheen: Sheen): string =>
  `<linearGradient id="${id}" x2="1" y2="1">${sheen
    .map((colour, at) => `<stop offset="${at / (sheen.length - 1)}" stop-color="${colour}"/>`)
    .join("")}</linearGradient>`

/** A tile with the room round it that docks expect. */
const drawn = ({
  ground,
  mark,
  dot,
}: Finish): string => `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}" viewBox="0 0 1024 1024">
<defs>${gradient("ground", ground)}${gradient("mark", mark)}${gradient("rim", ["#ffffffb0", "#ffffff10", "#00000030"])}
<radialGradient id="lamp" cx=".2" cy="0" r=".9"><stop stop-color="#fff" stop-opacity=".45"/><stop offset="1" stop-color="#fff" stop-opacity="0"/></radialGradient>
<filter id="shade" x="-20%" y="-20%" width="140%" height="150%"><feDropShadow dy="12" stdDeviation="14" flood-opacity=".3"/></filter>
<filter id="relief" x="-20%" y="-20%" width="140%" height="140%"><feDropShadow dy=".8" stdDeviation=".9" flood-opacity=".3"/></filter></defs>
<rect x="100" y="100" width="824" height="824" rx="186" fill="url(#ground)" filter="url(#shade)"/>
<rect x="100" y="100" width="824" height="824" rx="186" fill="url(#lamp)"/>
<rect x="103" y="103" width="818" height="818" rx="183" fill="none" stroke="url(#rim)" stroke-width="6"/>
<g transform="translate(212 212) scale(6)" filter="url(#relief)"><path fill="url(#mark)" d="${MARK}"/><circle cx="31.7" cy="27.3" r="4" fill="${dot}"/></g></svg>`

/**
 * Starts from this script's place, so it can be run from any folder.
 */
const root = join(import.meta.dirname, "..")
const forSettings = join(root, "packages", "interface", "src", "look", "app-icons")
const forDock = join(root, "apps", "shell", "src", "dock-icons")
// Must be done before the loop, since sharp doesn't create the folder of a file that it writes.
// Folders that exist already are no error.
await Promise.all([forSettings, forDock].map((folder) => mkdir(folder, { recursive: true })))

// One icon after the other, each written twice: as WebP for the settings and as PNG for the dock.
for (const [name, finish] of Object.entries(FINISHES)) {
  // The SVG states its own size, so its 1024 units come out as 256 pixels, and the tile of 824 as
  // 206.
  const picture = sharp(Buffer.from(drawn(finish)))
  // Only the dock's file is renamed, to pair with Default-Dark; the settings keep Default.webp.
  const docked = name === "Default" ? "Default-Light" : name
  // Each output works on a clone, so the format chosen for one doesn't carry over to the other.
  await picture
    .clone()
    .webp({ quality: 90 })
    .toFile(join(forSettings, `${name}.webp`))
  // A palette limits the PNG to 256 colours, and the highest effort trades time for a smaller
  // file.
  await picture
    .clone()
    .png({ palette: true, effort: 10 })
    .toFile(join(forDock, `${docked}.png`))
}
