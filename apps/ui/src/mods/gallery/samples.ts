/*
 * The catalogue of sample mods. Each entry joins a manifest, which says what the mod does, with
 * the icon, tint and texts that present it. The manifests cover feeds shown as sidebar rows,
 * palette commands, styles or scripts for a site, and one bundle that draws its own interface.
 * Search and lookup by id both read this one list.
 */
import type { Glyph } from "@ferrune/interface/kit"
import type { ModManifest } from "@ferrune/protocol"
import { FOCUS_TRACKER } from "./focus-tracker.ts"
import { EXTERNAL_LINKS, FILE_LINKS } from "./site-scripts.ts"

export type TileTint = "blue" | "orange" | "green" | "pink" | "indigo" | "cyan" | "cedar" | "graphite"

/**
 * The name shown for a sample is the manifest's, so it is not repeated here.
 */
export type GalleryMod = {
  /**
   * Its id is what galleryModOf looks for, and the first match wins, so ids must be unique. A host
   * under content is replaced by galleryManifestFor.
   */
  readonly manifest: ModManifest
  readonly glyph: Glyph
  readonly tint: TileTint
  /**
   * Searched together with the detail, the name and the places, so a change of wording can change
   * which queries find the sample.
   */
  readonly summary: string
  /**
   * Also searched, and words match inside longer ones: "sidebar" finds Clean print because its
   * detail mentions sidebars, though that mod adds nothing to the sidebar.
   */
  readonly detail: string
}

/** Stands for the site that the user chooses. */
const SITE = "docs.example.com"

/**
 * The rows link to home, while the feed is fetched from api.
 */
const WEATHER = { home: "https://open-meteo.com/", api: "https://api.open-meteo.com" }
/**
 * home is what the palette command opens, and api serves the feed. The feed asks for three hits
 * because the mod has three rows, at 0, 1 and 2, so the two counts have to change together.
 */
const NEWS = { home: "https://news.ycombinator.com/", api: "https://hn.algolia.com" }
/**
 * Has no slash at the end, because the commands add their own: "/recent" gives ".../drive/recent".
 */
const DRIVE = "https://drive.google.com/drive"

/**
 * Named like the manifest's field, so that each sample can take it in by shorthand.
 */
const manifestVersion = 1

/**
 * Search results keep this order, and the gallery's tests rely on it as well as on there being
 * nine samples. Manifests have to be plain JSON data, since those tests write each one out as text
 * and parse it again. Row texts hold paths into the feed's answer in braces: the first news row
 * becomes "{hits.0.title}" with "{hits.0.url}" as its address. The focus tracker's toolbar and
 * razaziVav widths of 52 equal the width of the compact button its bundle draws there, so a change
 * to one calls for the other.
 */
export const galleryMods: ReadonlyArray<GalleryMod> = [
  {
    manifest: {
      manifestVersion,
      id: "weather.rome",
      name: "Rome weather",
      sidebar: {
        source: {
          url: `${WEATHER.api}/v1/forecast?latitude=41.90&longitude=12.50&current=temperature_2m,wind_speed_10m`,
          minutes: 30,
        },
        rows: [{ text: "{current.temperature_2m} °C · Wind {current.wind_speed_10m} km/h", url: WEATHER.home }],
      },
    },
    glyph: "sun",
    tint: "blue",
    summary: "Temperature and wind in your sidebar.",
    detail:
      "Uses fixed coordinates for Rome. Open the manifest to change the city or units. Your device location stays private.",
  },
  {
    manifest: {
      manifestVersion,
      id: "news.hacker",
      name: "Hacker News",
      sidebar: {
        position: "belowPins",
        source: { url: `${NEWS.api}/api/v1/search?tags=front_page&hitsPerPage=3`, minutes: 15 },
        rows: [0, 1, 2].map((at) => ({ text: `{hits.${at}.title}`, url: `{hits.${at}.url}` })),
      },
      commands: [{ title: "Open Hacker News", url: NEWS.home }],
    },
    glyph: "chat",
    tint: "orange",
    summary: "Three top stories, refreshed every 15 minutes.",
    detail: "Read headlines below your pins and open stories in a new tab. Also adds Open Hacker News to the palette.",
  },
  {
    manifest: {
      manifestVersion,
      id: "vesk.focus",
      name: "Focus tracker",
      ui: {
        source: FOCUS_TRACKER,
        state: "profile",
        sidebar: { height: 76 },
        toolbar: { width: 52 },
        newTab: { height: 52 },
        razaziVav: { width: 52 },
        commands: [
          {
            id: "sessions",
            title: "Track focus sessions",
            contextMenu: "page",
            keywords: ["pomodoro", "productivity"],
            height: 196,
          },
        ],
      },
    },
    glyph: "check",
    tint: "green",
    summary: "Log sessions from any Ferrune window.",
    detail:
      "Log a session in the toolbar or Razazi Vav. Search for Track focus sessions to adjust your goal progress, undo a session or pop the tracker out. Your count lasts until you disable the mod or quit Ferrune.",
  },
  {
    manifest: {
      manifestVersion,
      id: "vesk.sponsors",
      name: "Hide sponsored slots",
      content: {
        host: SITE,
        css: ".sponsored, .ad-slot, [data-ad-slot], ins.adsbygoogle { display: none !important }",
      },
    },
    glyph: "zap",
    tint: "pink",
    summary: "Hide common ad slots on a site.",
    detail: "Hides elements matching common sponsorship selectors. Ads and tracking requests can still load.",
  },
  {
    manifest: {
      manifestVersion,
      id: "vesk.print",
      name: "Clean print",
      content: {
        host: SITE,
        css: `@media print {
  nav, aside, footer, [role="banner"], [role="navigation"] { display: none !important }
  article, main { width: auto !important; max-width: none !important }
}`,
      },
    },
    glyph: "archive",
    tint: "indigo",
    summary: "Remove page clutter when saving a PDF.",
    detail: "Hides navigation, sidebars and footers in print layouts. Use Print and choose Save as PDF.",
  },
  {
    manifest: { manifestVersion, id: "vesk.files", name: "File links", content: { host: SITE, js: FILE_LINKS } },
    glyph: "downloads",
    tint: "cyan",
    summary: "Gather media, archives and documents.",
    detail: "Lists up to 100 unique file links in the corner of the page. Links open only when you choose them.",
  },
  {
    manifest: {
      manifestVersion,
      id: "vesk.drive",
      name: "Drive shortcuts",
      commands: [
        { title: "Open Google Drive", url: `${DRIVE}/my-drive` },
        { title: "Recent Drive files", url: `${DRIVE}/recent` },
        { title: "Starred Drive files", url: `${DRIVE}/starred` },
      ],
    },
    glyph: "folder",
    tint: "green",
    summary: "Jump to recent and starred files from the palette.",
    detail: "Opens Google Drive in a new tab. Ferrune does not request access to your files.",
  },
  {
    manifest: {
      manifestVersion,
      id: "vesk.external",
      name: "External links",
      content: { host: SITE, js: EXTERNAL_LINKS },
    },
    glyph: "link",
    tint: "cedar",
    summary: "See which links leave the current site.",
    detail:
      "Adds an arrow to external text links. Hover over the arrow to see the destination host. Links are not checked for safety.",
  },
  {
    manifest: {
      manifestVersion,
      id: "vesk.read",
      name: "Reading width",
      content: {
        host: SITE,
        css: `article { max-width: 68ch !important; margin-inline: auto !important }
article p { line-height: 1.65 !important }`,
      },
    },
    glyph: "brush",
    tint: "graphite",
    summary: "Shorter lines and more space for articles.",
    detail: "Centers article elements at a comfortable reading width and increases paragraph spacing.",
  },
]
