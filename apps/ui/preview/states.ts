/*
 * Keeps a table of browser states under the names that `?state=` takes, each for one situation of
 * the interface. Apart from `empty`, the entries start from `day` and replace the fields that
 * matter to them. The copies are shallow: lists that aren't replaced are the same objects in
 * several states, so nothing may change them in place. An entry with other tabs also has to empty
 * the folders, groups and splits, as `many` and `private` do, because those of `day` point to tabs
 * by id.
 */
import {
  type BrowserState,
  DownloadId,
  type LiveFolder,
  LiveFolderId,
  type ModView,
  ProfileId,
  TabId,
  ThemeId,
} from "@ferrune/protocol"
import { someProfile, someState, someTab } from "../../../packages/protocol/src/testing.ts"
import { galleryMods } from "../src/mods/gallery/samples.ts"
import { day, site } from "./sample-day.ts"

/**
 * Changes one tab of `day` and makes it the active one, so that its page is what shows. Fields in
 * `over` win: "musee" sleeps in `day`, and `waking` sets `asleep` to false. An id that `day`
 * doesn't have would change no tab and still become the active id.
 */
const withTab = (id: string, over: Parameters<typeof someTab>[1]): BrowserState => ({
  ...day,
  tabs: day.tabs.map((tab) => (tab.id === id ? { ...tab, ...over } : tab)),
  activeTabId: TabId.make(id),
})

/**
 * The status serves as the id too, so a state can hold one live folder for each status without a
 * clash. An item's address is made from its number: 214 ends in "/pull/214".
 */
const liveFolder = (
  status: LiveFolder["status"],
  items: ReadonlyArray<Pick<LiveFolder["items"][number], "title" | "number" | "role" | "draft">>,
): LiveFolder => ({
  id: LiveFolderId.make(status),
  profile: ProfileId.make("default"),
  source: "GitHubPullRequests",
  name: "Pull Requests",
  collapsed: false,
  status,
  error: null,
  items: items.map((item) => ({
    ...item,
    repository: "refuges/atlas",
    url: `https://github.com/refuges/atlas/pull/${item.number}`,
  })),
})

/**
 * Read once, when the module loads, so the start times below keep exact distances from each other.
 */
const now = Date.now()

/**
 * Each download starts 3,700,000 ms, or 1 h 1 min 40 s, before the one above it: "atlas.zip", at
 * index 3, began 3 h 5 min ago. Inside the array literal `state` widens to a plain string; the
 * cast narrows it again, but a misspelt state would then pass the type check.
 */
export const downloads: BrowserState["downloads"] = [
  { name: "refuges-2026.pdf", state: "Progressing", receivedBytes: 3_400_000, totalBytes: 8_100_000 },
  { name: "traces.gpx", state: "Completed", receivedBytes: 48_200, totalBytes: 48_200 },
  { name: "panorama.jpeg", state: "Completed", receivedBytes: 12_600_000, totalBytes: 12_600_000 },
  { name: "atlas.zip", state: "Interrupted", receivedBytes: 91_000_000, totalBytes: 240_000_000 },
  { name: "carte.tiff", state: "Paused", receivedBytes: 20_000_000, totalBytes: 64_000_000 },
].map((download, at) => ({
  ...download,
  state: download.state as BrowserState["downloads"][number]["state"],
  id: DownloadId.make(`download-${at}`),
  url: `https://atlas.example/${download.name}`,
  startedAt: now - at * 3_700_000,
}))

/** What `?state=` may name. */
export const states: Readonly<Record<string, BrowserState>> = {
  day,
  empty: someState({ addressBar: "Unified" }),
  /** No active tab: the new-tab page. */
  "new-tab": { ...day, activeTabId: null },
  many: someState({
    ...day,
    folders: [],
    groups: [],
    splits: [],
    tabs: Array.from({ length: 1000 }, (_, at) =>
      someTab(`tab-${at}`, { title: `Page ${at}`, zone: at < 40 ? "Pinned" : "Today" }),
    ),
    activeTabId: TabId.make("tab-50"),
  }),
  split: { ...day, activeTabId: TabId.make("meteo") },
  problem: withTab("terres", { problem: { _tag: "LoadFailed", code: -105, description: "ERR_NAME_NOT_RESOLVED" } }),
  crashed: withTab("terres", { problem: { _tag: "Crashed" } }),
  waking: withTab("musee", { asleep: false, waking: true, snapshot: "/preview/sample/ridges.svg" }),
  private: {
    ...day,
    profiles: [...day.profiles, someProfile({ id: ProfileId.make("private"), name: "Private", private: true })],
    activeProfileId: ProfileId.make("private"),
    tabs: [site("lexique", "Lexique")],
    activeTabId: TabId.make("lexique"),
    folders: [],
    groups: [],
    splits: [],
    themeId: ThemeId.make("private"),
  },
  /** Every status row of the sidebar at once. */
  busy: {
    ...day,
    downloads,
    agent: { enabled: true, clients: 1, driving: [TabId.make("terres")] },
    update: { version: "1.0.0", status: { _tag: "Ready", version: "1.1.0" }, manual: false },
    nowPlaying: ["radio", "fil"].map((id) => ({
      tabId: TabId.make(id),
      title: id === "radio" ? "Nuit blanche sur les crêtes" : "Le journal de midi",
      artist: "Radio Brume",
      site: `${id}.example`,
      artwork: "/preview/sample/ridges.svg",
      favicon: null,
      playing: id === "radio",
      muted: false,
      canPrevious: false,
      canNext: true,
    })),
  },
  /** Live folders in each state, mods of every kind, and extensions. */
  additions: {
    ...day,
    extensions: ["Lexique", "Traduire", "Coffre", "Notes", "Météo", "Lire plus tard"].map((name) => ({
      id: name,
      origin: `chrome-extension://${name}`,
      name,
      version: "1",
      pinned: true,
    })),
    mods: galleryMods.slice(0, 3).map(({ manifest }, at): ModView => {
      // Picks a text by position: the first mod gets the weather, the second the headline, and the
      // third finds `undefined`.
      const text = ["21.5 °C · Wind 9.4 km/h", "Un refuge rouvre après trois ans de travaux"][at]
      // Without a text the list is empty, which shows a mod that has nothing to tell.
      const rows = text === undefined ? [] : [{ text, url: "https://fil.example/refuge" }]
      // The mod at index 1 has failed but keeps its row, so the two can be seen together.
      return { manifest, enabled: true, rows, status: at === 1 ? "Failed" : "Ready", instance: "one" }
    }),
    liveFolders: [
      liveFolder("Ready", [
        { title: "Tracer les itinéraires hors ligne", number: 214, role: "Reviewer", draft: false },
        { title: "Réduire la taille des cartes", number: 198, role: "Author", draft: true },
      ]),
      liveFolder("SignedOut", []),
    ],
  },
  "side-panel": {
    ...day,
    sidePanel: {
      extension: "lexique",
      name: "Lexique",
      icon: "/preview/sample/sites.svg#lexique",
      frame: { x: 1072, y: 78, width: 360, height: 814 },
    },
  },
}
