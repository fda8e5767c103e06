import { randomUUID } from "node:crypto"
import {
  DEFAULT_THEME_ID,
  type FolderId,
  type LayoutPrefs,
  type PinnedTree,
  PRESET_THEMES,
  type ProfileId,
  type RadedPreferences,
  type TabId,
  type Theme,
} from "@ferrune/protocol"
import type { ProfileMeta } from "../../core/profiles/saved-profiles.ts"
import type { ProfileRecord, TabRecord } from "../../core/state/records.ts"
import { placeOf } from "../../core/tabs/browser-model.ts"
import { DEVICE_ID, type Item, type ItemOf, itemsIn, labelOf, type Mutation, portableUrl, validate } from "./items.ts"
import { refuse } from "./problem.ts"
import type { SyncedSidebar } from "./sidebar.ts"

type SharedPrefs = Pick<LayoutPrefs, "addressBar" | "confirmQuit">

/** The part of the browser that devices share. */
export interface SyncModel {
  readonly profiles: ReadonlyArray<ProfileRecord>
  readonly tabs: ReadonlyMap<TabId, TabRecord>
  readonly themes: ReadonlyArray<Theme>
  readonly prefs: SharedPrefs
  readonly orbit: ReadonlyMap<ProfileId, RadedPreferences>
}

/** What all devices together have come to. */
export interface Synced {
  readonly metas: ReadonlyArray<ProfileMeta>
  readonly themes: ReadonlyArray<Theme>
  readonly sidebars: ReadonlyMap<ProfileId, SyncedSidebar>
  readonly prefs: Partial<SharedPrefs>
  readonly radedPreferences: ReadonlyMap<ProfileId, RadedPreferences>
}

/** Gives the tab its identity among the devices, or takes it away when its address must stay here. */
const pinOf = (tab: TabRecord): ItemOf<"Pin"> | undefined => {
  if (!portableUrl(tab.pinnedUrl ?? "")) tab.pinnedUrl = placeOf(tab).url
  const url = tab.pinnedUrl ?? ""
  if (!portableUrl(url)) tab.syncId = undefined
  else if (!DEVICE_ID.test(tab.syncId ?? "")) tab.syncId = randomUUID()
  const { syncId: id, name } = tab
  return id === undefined ? undefined : { _tag: "Pin", profile: tab.profile.id, id, url, name: name && labelOf(name) }
}

/** A restart knows only where the tabs were last: where they were pinned is what the devices share. */
export const recallPins = ({ tabs }: Pick<SyncModel, "tabs">, shared: ReadonlyArray<Item>): void => {
  const urls = new Map(shared.flatMap((item) => (item._tag === "Pin" ? [[item.id, item.url]] : [])))
  for (const tab of tabs.values()) tab.pinnedUrl ??= urls.get(tab.syncId ?? "")
}

/** A backup can be older than the identities of its tabs: those would come back beside themselves. */
export const adoptPins = ({ profiles, tabs }: SyncModel, lost: ReadonlyArray<Item>): void => {
  const known = new Set(Array.from(tabs.values(), ({ syncId }) => syncId))
  const pinned = profiles.flatMap(({ order }) => order.filter(({ zone }) => zone === "Pinned"))
  const strangers = pinned.flatMap(({ id }) => tabs.get(id) ?? []).filter(({ syncId }) => syncId === undefined)
  for (const item of lost) {
    if (item._tag !== "Pin" || known.has(item.id)) continue
    const isIt = (tab: TabRecord) => tab.profile.id === item.profile && (tab.pinnedUrl ?? placeOf(tab).url) === item.url
    const tab = strangers.find((tab) => tab.syncId === undefined && isIt(tab))
    if (tab) Object.assign(tab, { syncId: item.id, pinnedUrl: item.url })
  }
}

const sidebarItems = (owner: ProfileRecord, tabs: SyncModel["tabs"]): ReadonlyArray<Item> => {
  const profile = owner.id
  const tabOf = (id: TabId) => {
    const tab = tabs.get(id)
    return tab?.profile === owner ? tab : refuse("Unsettled sidebar")
  }
  const itemsOf = (level: PinnedTree, parent: FolderId | null): ReadonlyArray<Item> => {
    let at = 0
    return level.flatMap((node): ReadonlyArray<Item> => {
      const position = (id: string): Item => ({ _tag: "Position", profile, id, parent, at: at++ })
      if (node._tag === "Folder") {
        const { id, name, collapsed } = node
        return [
          { _tag: "Folder", profile, id, name: labelOf(name), collapsed },
          position(id),
          ...itemsOf(node.children, id),
        ]
      }
      const pin = pinOf(tabOf(node.id))
      return pin === undefined ? [] : [pin, position(pin.id)]
    })
  }
  return itemsOf(owner.pinnedTree, null)
}

const profileItems = (profile: ProfileRecord, model: SyncModel): ReadonlyArray<Item> => {
  const { id, name, icon, themeId } = profile
  const orbit = model.orbit.get(id)
  return [
    { _tag: "Profile", id, name: labelOf(name), icon },
    { _tag: "Appearance", id, themeId, ...(orbit && { orbit }) },
    ...sidebarItems(profile, model.tabs),
  ]
}

export const snapshot = (model: SyncModel): ReadonlyArray<Item> =>
  validate([
    { _tag: "AddressBar", place: model.prefs.addressBar },
    { _tag: "ConfirmQuit", confirm: model.prefs.confirmQuit },
    ...model.themes.map((theme): Item => ({ _tag: "Theme", theme })),
    ...model.profiles.flatMap((profile) => (profile.private ? [] : profileItems(profile, model))),
  ])

const byId = <Value extends { readonly id: string }>(values: ReadonlyArray<Value>, twice: string) => {
  const found = new Map<string, Value>(values.map((value) => [value.id, value]))
  return found.size === values.length ? found : refuse(twice)
}

const sidebarsOf = (items: ReadonlyArray<ItemOf<"Folder" | "Pin" | "Position">>): Synced["sidebars"] => {
  byId(
    items.filter((item) => item._tag === "Folder"),
    "Duplicate folder",
  )
  const sidebarOf = (own: typeof items): SyncedSidebar => ({
    nodes: byId(
      own.filter((item) => item._tag !== "Position"),
      "Duplicate node",
    ),
    positions: new Map(own.filter((item) => item._tag === "Position").map((position) => [position.id, position])),
  })
  return new Map([...Map.groupBy(items, ({ profile }) => profile)].map(([id, own]) => [id, sidebarOf(own)]))
}

export const materialize = (changes: ReadonlyArray<Mutation>): Synced => {
  const items = itemsIn(changes)
  const all = <Tag extends Item["_tag"]>(...tags: ReadonlyArray<Tag>) =>
    items.filter((item): item is ItemOf<Tag> => tags.includes(item._tag as Tag))
  const themes = all("Theme").map(({ theme }) => theme)
  const appearances = all("Appearance")
  const themeIdOf = (profile: ProfileId) => {
    const wanted = appearances.find(({ id }) => id === profile)?.themeId
    return [...PRESET_THEMES, ...themes].find(({ id }) => id === wanted)?.id ?? DEFAULT_THEME_ID
  }
  const [[addressBar], [confirmQuit]] = [all("AddressBar"), all("ConfirmQuit")]
  return {
    metas: all("Profile").map(({ id, name, icon }) => ({ id, name, icon, themeId: themeIdOf(id) })),
    themes,
    sidebars: sidebarsOf(all("Folder", "Pin", "Position")),
    prefs: {
      ...(addressBar && { addressBar: addressBar.place }),
      ...(confirmQuit && { confirmQuit: confirmQuit.confirm }),
    },
    radedPreferences: new Map(appearances.flatMap(({ id, orbit }) => (orbit ? [[id, orbit] as const] : []))),
  }
}
