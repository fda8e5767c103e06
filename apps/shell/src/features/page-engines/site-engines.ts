import type { PageEngine } from "@ferrune/engine"
import { Schema } from "effect"
import { recordFile, type SavedFile } from "../../core/storage/saved-file.ts"

/** The engine of each site, by its host, where the user wants another one than it would have. */
export type SiteEngines = ReadonlyMap<string, PageEngine>

/** Their films and songs play in WebKit alone. */
const DRM_SITES: ReadonlyArray<string> = [
  "netflix.com",
  "primevideo.com",
  "disneyplus.com",
  "max.com",
  "hbomax.com",
  "tv.apple.com",
  "music.apple.com",
  "hulu.com",
  "peacocktv.com",
  "paramountplus.com",
]

const hostOf = (origin: string): string => URL.parse(origin)?.hostname ?? ""
const siteOf = (origin: string): string => hostOf(origin).replace(/^www\./, "")

/** The address, if a page of either engine can show it. */
export const trialUrl = (text: string): URL | undefined => {
  const url = URL.parse(text)
  const isPlain = url?.username === "" && url.password === ""
  return isPlain && (url.protocol === "http:" || url.protocol === "https:") ? url : undefined
}

export const defaultEngineOf = (origin: string): PageEngine => {
  const host = hostOf(origin)
  return DRM_SITES.some((site) => host === site || host.endsWith(`.${site}`)) ? "WebKit" : "Chromium"
}

export const engineOf = (choices: SiteEngines, origin: string): PageEngine =>
  choices.get(siteOf(origin)) ?? defaultEngineOf(origin)

export const otherEngine = (engine: PageEngine): PageEngine => (engine === "WebKit" ? "Chromium" : "WebKit")

/** The choices once the site has changed to the other engine. */
export const toggledEngine = (choices: SiteEngines, origin: string): SiteEngines => {
  const site = siteOf(origin)
  if (site === "") return choices
  const engine = otherEngine(engineOf(choices, origin))
  const others = [...choices].filter(([chosen]) => chosen !== site)
  return new Map(engine === defaultEngineOf(origin) ? others : [...others, [site, engine]])
}

const saved = recordFile("site-engines.json", {
  schema: Schema.Struct({ sites: Schema.Record(Schema.String, Schema.Literals(["Chromium", "WebKit"])) }),
  missing: new Map() as SiteEngines,
  read: ({ sites }): SiteEngines => new Map(Object.entries(sites)),
})

export const savedSiteEngines: SavedFile<SiteEngines> = {
  ...saved,
  write: (choices) => JSON.stringify({ sites: Object.fromEntries(choices) }),
}
