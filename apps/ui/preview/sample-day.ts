/*
 * Builds one fixed browser state out of made-up sites, for the interface to be drawn from. `site`
 * turns a name into a tab, the three lists sort the tabs by zone, and `day` joins them with
 * profiles, folders, groups and splits. These refer to tabs by id, so a name given to `site` must
 * match the `TabId.make` calls in `day`: "garde" in the group, "meteo" in the split.
 */
import { type BrowserState, FolderId, GroupId, ProfileId, SplitId, type Tab, TabId, ThemeId } from "@ferrune/protocol"
import { someProfile, someState, someTab } from "../../../packages/protocol/src/testing.ts"

/**
 * The browser keeps the part after `#` to itself: the icons share one request path, and the name
 * picks the drawing.
 */
const picture = (site: string) => `/preview/sample/sites.svg#${site}`

/** A tab whose id and icon are those of a made-up site. */
export const site = (name: string, title: string, over: Partial<Tab> = {}): Tab =>
  someTab(name, { title, url: `https://www.${name}.example/`, favicon: picture(name), ...over })

/**
 * Used by the pinned tabs and by the folder's own entry in `day`, so that both hold the same id.
 */
const folder = FolderId.make("ecrins")

/**
 * `zone` is spread last and so wins over one given through `over`.
 */
const favorites = [
  site("courrier", "Courrier"),
  site("agenda", "Agenda", { tint: "#c2503a" }),
  site("fil", "Le Fil"),
  site("grille", "Grille"),
  site("comptoir", "Comptoir"),
  site("depot", "Dépôt", { tint: "#111111" }),
].map((tab) => ({ ...tab, zone: "Favorite" as const }))

const pinned = [
  site("carnet", "Carnet de route", { folder }),
  site("atlas", "Carte des refuges", { folder }),
  site("rail", "Billets de train", { folder }),
  site("four", "Pain au levain, pas à pas", { asleep: true }),
].map((tab) => ({ ...tab, zone: "Pinned" as const }))

/**
 * No zone is set here, so the one from `someTab` stays. "terres" replaces its address but keeps
 * its icon, because `over` is spread after the defaults.
 */
const today = [
  site("garde", "Comparatif de tentes"),
  site("lexique", "Panier, 3 articles"),
  site("terres", "Trois jours entre lacs et bruyères · Hautes Terres", {
    url: "https://www.hautes-terres.example/recits/lacs-et-bruyeres",
    canGoBack: true,
    color: "#fffdfa",
  }),
  site("meteo", "Météo"),
  site("lumen", "Lumen", { loading: true }),
  site("radio", "Radio Brume, en direct", { audible: true }),
  site("musee", "Musée des Arts, expositions", { asleep: true }),
  someTab("nofavicon", { title: "🏔️ Refuge sans icône", url: "https://refuge.example:8443/" }),
]

/**
 * "home" has tabs of its own, whose ids "fil" and "agenda" also occur among the favourites.
 */
const profiles = [
  someProfile({ id: ProfileId.make("default"), name: "Atelier", icon: { _tag: "Glyph", name: "leaf" } }),
  someProfile({
    id: ProfileId.make("home"),
    name: "Maison",
    themeId: ThemeId.make("sunset"),
    tabs: [site("fil", "Le Fil"), site("agenda", "Agenda familial")],
  }),
  someProfile({ id: ProfileId.make("study"), name: "Études", icon: { _tag: "Emoji", emoji: "📚" } }),
]

/** An ordinary day: favourites, a folder, a group, a split, sleeping and sounding tabs. */
export const day: BrowserState = someState({
  profiles,
  activeProfileId: ProfileId.make("default"),
  tabs: [...favorites, ...pinned, ...today],
  activeTabId: TabId.make("terres"),
  folders: [
    {
      id: folder,
      profile: ProfileId.make("default"),
      name: "Traversée des Écrins",
      collapsed: false,
      parent: null,
      at: 0,
    },
    {
      id: FolderId.make("clients"),
      profile: ProfileId.make("default"),
      name: "Clients",
      collapsed: true,
      parent: null,
      at: 1,
    },
  ],
  groups: [
    {
      id: GroupId.make("gear"),
      name: "Matériel",
      color: "Green",
      collapsed: false,
      tabs: [TabId.make("garde"), TabId.make("lexique")],
    },
  ],
  splits: [{ id: SplitId.make("split"), tabs: [TabId.make("meteo"), TabId.make("lumen")], sizes: [0.5, 0.5] }],
  closedTabs: 2,
  addressBar: "Unified",
})
