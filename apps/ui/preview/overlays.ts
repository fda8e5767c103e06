/*
 * Supplies the sample data that opens an overlay in the preview. Each entry of the table is a
 * patch: spread over a base state it sets `overlay` together with fields that go with it, while
 * the toast entries set only `toast`. `initialState` applies an entry by name when the page loads,
 * and `respond` does so when a command opens something. The objects are built once, when the
 * module loads, and the states made from them share their nested parts, so they must be copied and
 * not mutated.
 */
import {
  ArchivedTabId,
  type ArcLibrary,
  BoostId,
  type BrowserState,
  emptyBoost,
  MenuId,
  ProfileId,
  PromptId,
  SignInId,
  TabId,
} from "@ferrune/protocol"
import { downloads } from "./states.ts"

/**
 * A field left out keeps the value of the state below, whereas a field set to null overwrites it.
 */
type Change = Partial<BrowserState>

/**
 * Shared by `SiteControls` and `Boost`. It counts when they are opened by name; for an
 * `OpenSiteControls` command `respond` puts the command's own anchor in its place.
 */
const anchor = { x: 448, y: 6, width: 26, height: 30 }

/**
 * The permissions include each of the answers Ask, Block and Allow. The `Boost` entry spreads this
 * object and replaces only `boost`, so the two entries differ in nothing else of the site.
 */
const site: NonNullable<BrowserState["site"]> = {
  origin: "https://www.hautes-terres.example",
  permissions: { Camera: "Ask", Microphone: "Block", Location: "Allow", Notifications: "Ask", Apps: "Ask" },
  muted: false,
  zoom: 100,
  boostHost: "hautes-terres.example",
  boost: null,
}

/**
 * Holds a header, actions, a separator and a submenu, with a disabled action and with `checked` as
 * null, true and false. The action ids run on through the submenu, 1 to 5, so an id names one
 * action in the whole menu. `x` and `y` hold when the menu is opened by name; `respond` overwrites
 * them with the position in the command.
 */
const menu: NonNullable<BrowserState["menu"]> = {
  id: MenuId.make(1),
  label: "Tab",
  x: 120,
  y: 420,
  viewport: { width: 1440, height: 900 },
  items: [
    { _tag: "Header", label: "Radio Brume" },
    { _tag: "Action", id: 1, label: "Pin Tab", enabled: true, checked: null },
    { _tag: "Action", id: 2, label: "Duplicate Tab", enabled: false, checked: null },
    { _tag: "Separator" },
    {
      _tag: "Submenu",
      label: "Move to Profile",
      enabled: true,
      items: [
        { _tag: "Action", id: 3, label: "Atelier", enabled: true, checked: true },
        { _tag: "Action", id: 4, label: "Maison", enabled: true, checked: false },
      ],
    },
    { _tag: "Action", id: 5, label: "Close Tab", enabled: true, checked: null },
  ],
}

const archived = ["Carnet de route", "Billets de train", "Météo", "Musée des Arts, expositions"].map((title, at) => ({
  id: ArchivedTabId.make(`archived-${at}`),
  url: `https://www.${title.split(" ")[0]?.toLowerCase()}.example/`,
  title,
  favicon: null,
  archivedAt: Date.now() - at ** 3 * 5_000_000,
  reason: at === 1 ? ("Cleared" as const) : ("Archived" as const),
}))

/**
 * `as const` keeps "Chrome" as a literal type, where it would otherwise widen to `string`. The
 * entries spread this first and their own fields after it; the other way round, these values would
 * win.
 */
const chromiumProfile = { browser: "Chrome", bookmarks: 1204, bookmarksProblem: null, history: true } as const

/**
 * Sets the overlay and its data together, so the stages of the import, from scanning to done,
 * differ only in the state passed in.
 */
const chromiumImport = (state: NonNullable<BrowserState["chromiumImport"]>): Change => ({
  overlay: { _tag: "ChromiumImport" },
  chromiumImport: state,
})

const arcItem = (title: string, folder?: string) => ({
  id: title,
  title,
  url: `https://${title.toLowerCase()}.example/`,
  favicon: null,
  folders: folder === undefined ? [] : [{ id: folder, name: folder }],
})

/**
 * The arrow passes on the title alone. Given to `map` directly, `arcItem` would also receive the
 * position as its folder.
 */
const arcItems = ["Mail", "Atlas", "Radio", "Météo", "Musée", "Billets", "Carnet"].map((title) => arcItem(title))

const arcImport = (state: NonNullable<BrowserState["arcImport"]>): Change => ({
  overlay: { _tag: "ArcImport" },
  arcImport: state,
})

/**
 * The seven items appear twice to make 14 favorites, so each takes its position as a new id, "0"
 * to "13". The spaces pin 8, 1 and 0 items, which covers an empty space and makes 9 in all;
 * `ArcImported` reports the same 14 and 9, so keep them in step. Only the last extension counts as
 * installed already.
 */
const arcLibrary: ArcLibrary = {
  favorites: [...arcItems, ...arcItems].map((item, at) => ({ ...item, id: String(at) })),
  spaces: [
    {
      id: "work",
      title: "Work",
      icon: "🧰",
      colors: ["#3139fb", "#ff5060"],
      pinned: [...arcItems, arcItem("Plans", "A")],
    },
    { id: "home", title: "Home", icon: null, colors: [], pinned: [arcItem("Jardin")] },
    { id: "empty", title: "Empty", icon: null, colors: ["#f6e8b0"], pinned: [] },
  ],
  cookies: { count: 240, sites: 38 },
  extensions: ["Dark pages", "Word keeper", "Reader"].map((name, at) => ({
    id: name,
    name,
    icon: null,
    installed: at === 2,
  })),
}

/** What `?overlay=` may name: the fields that the main process sets to open it. */
export const overlays: Readonly<Record<string, Change>> = {
  Palette: { overlay: { _tag: "Palette", mode: "NewTab" } },
  SiteControls: { overlay: { _tag: "SiteControls", anchor }, site },
  Boost: {
    overlay: { _tag: "SiteControls", anchor },
    site: {
      ...site,
      boost: {
        ...emptyBoost(BoostId.make("boost"), "hautes-terres.example"),
        font: "Serif",
        tint: "Amber",
        zaps: ["#ad", "aside"],
        css: "body { max-width: 60em }",
      },
    },
  },
  ThemeEditor: { overlay: { _tag: "ThemeEditor" } },
  EditProfile: {
    overlay: { _tag: "EditProfile", id: ProfileId.make("default"), anchor: { x: 16, y: 260, width: 90, height: 32 } },
  },
  NewMenu: { overlay: { _tag: "NewMenu", anchor: { x: 224, y: 864, width: 28, height: 28 } } },
  Menu: { overlay: { _tag: "Menu" }, menu },
  Downloads: {
    overlay: { _tag: "Downloads", anchor: { x: 8, y: 864, width: 28, height: 28 }, expanded: false },
    downloads,
  },
  AllDownloads: {
    overlay: { _tag: "Downloads", anchor: { x: 8, y: 864, width: 28, height: 28 }, expanded: true },
    downloads,
  },
  Archive: { overlay: { _tag: "Archive" }, archive: { after: "12Hours", tabs: archived } },
  Shortcuts: { overlay: { _tag: "Shortcuts" } },
  Intro: { overlay: { _tag: "Intro", onboarding: false } },
  Onboarding: { overlay: { _tag: "Intro", onboarding: true }, usageAsked: false, defaultBrowser: false },
  Feedback: { overlay: { _tag: "Feedback", sending: false, failed: false } },
  ArcImport: arcImport({ _tag: "Ready", library: arcLibrary }),
  ArcNotFound: arcImport({ _tag: "NotFound" }),
  ArcFailed: arcImport({ _tag: "Failed", reason: "Arc's sidebar is in a format Ferrune Browser doesn't know." }),
  ArcImporting: arcImport({ _tag: "Importing", step: "Cookies", finished: 1, total: 4 }),
  ArcImported: arcImport({
    _tag: "Done",
    favorites: 14,
    pinned: 9,
    profiles: 1,
    skipped: 2,
    cookies: 240,
    extensions: 1,
    problems: ["Word keeper couldn't be installed from the Chrome Web Store."],
  }),
  ChromiumScanning: chromiumImport({ _tag: "Scanning" }),
  ChromiumImport: chromiumImport({
    _tag: "Ready",
    profiles: [
      { ...chromiumProfile, id: "1", name: "Ada" },
      { ...chromiumProfile, id: "2", name: "Work", bookmarks: 1, history: false },
      {
        ...chromiumProfile,
        id: "3",
        browser: "Edge",
        name: "Profile 1",
        bookmarks: 0,
        bookmarksProblem: "Couldn't read Edge's bookmarks file.",
      },
    ],
  }),
  ChromiumImporting: chromiumImport({ _tag: "Importing", step: "Bookmarks" }),
  ChromiumImported: chromiumImport({
    _tag: "Done",
    browser: "Chrome",
    pinned: 1200,
    skipped: 4,
    history: 931,
    problems: ["Couldn't read Chrome's history. Quitting Chrome and importing again may help."],
  }),
  Settings: { overlay: { _tag: "Settings", section: null } },
  Privacy: { overlay: { _tag: "Settings", section: "Privacy" } },
  Agents: { overlay: { _tag: "Settings", section: "Agents" }, agent: { enabled: true, clients: 2, driving: [] } },
  About: { overlay: { _tag: "Settings", section: "About" } },
  Extensions: { overlay: { _tag: "Settings", section: "Extensions" } },
  Appearance: { overlay: { _tag: "Settings", section: "Appearance" } },
  Find: { overlay: { _tag: "Find", request: 1, searched: true, matches: 12, active: 3 } },
  Peek: {
    overlay: { _tag: "Peek" },
    peek: {
      url: "https://atlas.example/",
      title: "Atlas",
      loading: false,
      frame: { x: 380, y: 120, width: 940, height: 680 },
    },
  },
  PermissionPrompt: {
    overlay: { _tag: "PermissionPrompt" },
    prompt: {
      id: PromptId.make("1"),
      origin: "https://www.hautes-terres.example",
      embedder: null,
      permissions: ["Camera", "Microphone"],
      link: null,
    },
  },
  SignIn: {
    overlay: { _tag: "SignIn" },
    signIn: { id: SignInId.make("1"), host: "refuge.example", realm: "Gardiens", proxy: false },
  },
  SplitDrop: { overlay: { _tag: "SplitDrop", tab: TabId.make("radio") } },
  Toast: { toast: { id: 1, kind: "CopiedUrl" } },
  Zoomed: { toast: { id: 1, kind: "Zoomed", zoom: 110 } },
}
