import type { ModView } from "@ferrune/protocol"

const MOD_SURFACES = ["sidebar", "toolbar", "razaziVav", "newTab", "command", "window"] as const
export type ShownSurface = (typeof MOD_SURFACES)[number]

/** What a mod's frame is told of the window's colours. */
export const MOD_THEME_VARIABLES = [
  "color-scheme",
  "--text",
  "--text-muted",
  "--accent",
  "--key",
  "--line",
  "--card",
  "--card-shadow",
  "--field",
  "--field-shadow",
  "--hover",
  "--pressed",
  "--palette",
] as const

export type ModTheme = Readonly<Record<string, string>>

export type ModData = Pick<ModView, "rows" | "status"> & { readonly shared: string | null }

/** The first message to a frame, which brings the port for its answers. */
export type ModStart = {
  readonly source: string
  readonly surface: ShownSurface
  readonly command: string
  readonly theme: ModTheme
  readonly data: ModData
}

export type ModNews = { readonly theme: ModTheme } | { readonly data: ModData }

/** What a frame posts to leave the command bar's view of it; every other text is its state. */
export const BACK = "back"
