export interface Canvas {
  readonly width: number
  readonly height: number
}

/** Where a styled shot will be posted, in pixels. */
export const CANVASES = {
  twitter: { width: 1600, height: 900 },
  linkedin: { width: 1200, height: 627 },
  og: { width: 1200, height: 630 },
  instagram: { width: 1080, height: 1080 },
  "instagram-portrait": { width: 1080, height: 1350 },
  story: { width: 1080, height: 1920 },
  "product-hunt": { width: 1270, height: 760 },
  dribbble: { width: 1600, height: 1200 },
  youtube: { width: 1280, height: 720 },
  github: { width: 1280, height: 640 },
} as const satisfies Record<string, Canvas>

export type ShotCanvasPreset = keyof typeof CANVASES

export const CANVAS_ALIASES: Readonly<Record<string, ShotCanvasPreset>> = {
  x: "twitter",
  tweet: "twitter",
  "16:9": "twitter",
  opengraph: "og",
  "open-graph": "og",
  facebook: "og",
  square: "instagram",
  "1:1": "instagram",
  portrait: "instagram-portrait",
  "4:5": "instagram-portrait",
  tiktok: "story",
  reel: "story",
  "9:16": "story",
  producthunt: "product-hunt",
  "4:3": "dribbble",
  thumbnail: "youtube",
}

/** The bounds of each side of a canvas that is given as a size. */
export const CANVAS_MIN = 200
export const CANVAS_MAX = 4096

const SIZE = /^(\d{2,5})\s*[x×]\s*(\d{2,5})$/
const isSide = (side: number) => side >= CANVAS_MIN && side <= CANVAS_MAX

/** The size of a preset, of one of its other names, or of a text like "1200x630"; `auto` wraps the canvas around the shot. */
export const canvasOf = (name: string): Canvas | "auto" | undefined => {
  const asked = name.trim().toLowerCase()
  if (asked === "auto") return "auto"
  const preset = new Map(Object.entries(CANVAS_ALIASES)).get(asked) ?? asked
  const known = new Map<string, Canvas>(Object.entries(CANVASES)).get(preset)
  if (known !== undefined) return known
  const [, width, height] = (SIZE.exec(asked) ?? []).map(Number)
  return width !== undefined && height !== undefined && isSide(width) && isSide(height) ? { width, height } : undefined
}
