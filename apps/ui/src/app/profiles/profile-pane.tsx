/*
 * Draws the whole sidebar of one profile, from the favorites down to today's tabs. ProfilePane
 * sorts the tabs into zones, bundles its props into a single RowContext and passes that to
 * whatever draws rows, so the rows share drag, rename and send. Clearing Today and opening the
 * palette go straight to the bridge, while drops, renames and scrolling leave through send as
 * messages. The result of either comes back as new props. gesturesIn feeds panes that aren't
 * active one constant value, so a drag or rename elsewhere gives them nothing new to draw.
 */
import { glyphIcon, tabLabel } from "@ferrune/interface/kit"
import { memo, type Send, WithMounts } from "@ferrune/interface/runtime"
import {
  clearedToday,
  type LiveFolder,
  type ModView,
  type PinnedFolder,
  type Profile,
  paletteModeOf,
  type Split,
  type Tab,
  type TabGroup,
  type TabId,
} from "@ferrune/protocol"
import { act, order } from "../../bridge/index.ts"
import { classList } from "../class-list.ts"
import { dropTarget } from "../drag/drag-and-drop.ts"
import { type DragModel, noDrag } from "../drag/model.ts"
import { liveFolders } from "../live-folders/live-folders.tsx"
import type { Message } from "../message.ts"
import type { Model } from "../model.ts"
import { modSections, showsInSidebar } from "../mods/mod-sections.tsx"
import { favoriteTiles } from "../tabs/favorites.tsx"
import { tabs as noTabGesture, type Sight, type TabsModel } from "../tabs/model.ts"
import { pinnedList } from "../tabs/pinned-list.tsx"
import { type PinnedItem, pinnedTree } from "../tabs/pinned-tree.ts"
import type { RowContext } from "../tabs/row-context.ts"
import { TabNameField } from "../tabs/tab-parts.tsx"
import { todayList } from "../tabs/today-list.tsx"
import { TrackOffScreenTabs } from "../tabs/track-off-screen-tabs.ts"
import { transitionName } from "../tabs/transition-name.ts"
import { ProfileHeader } from "./profile-header.tsx"

/** What the window's gestures change on the rows. */
type Gestures = DragModel &
  Pick<TabsModel, "renaming" | "folderName" | "renamingTab" | "tabName"> & {
    /**
     * True while the palette is open in its NewTab mode; it keeps the new-tab button marked as
     * open.
     */
    readonly openingTab: boolean
  }

/**
 * One object for the life of the module, so the gesture props of an inactive pane are equal from
 * one draw to the next.
 */
const noGesture: Gestures = { ...noDrag, ...noTabGesture, openingTab: false }

/** Only the active pane knows of gestures, so that the others stay as they are drawn. */
export const gesturesIn = (model: Model, active: boolean): Gestures => {
  if (!active) return noGesture
  const { browser, dragging, dropSlot, renaming, folderName, renamingTab, tabName, firstTabName } = model
  const openingTab = paletteModeOf(browser ?? undefined) === "NewTab"
  // The typed name wins over firstTabName, which steps in only while tabName is null or undefined.
  // A name cleared by typing therefore stays cleared.
  return { dragging, dropSlot, renaming, folderName, renamingTab, tabName: tabName ?? firstTabName, openingTab }
}

/**
 * Tabs and activeTabId belong to this profile alone, but folders and liveFolders arrive for all
 * profiles and are filtered by profile id in ProfilePane.
 */
type PaneProps = Gestures & {
  readonly profile: Profile
  readonly active: boolean
  readonly tabs: ReadonlyArray<Tab>
  readonly activeTabId: TabId | null
  readonly folders: ReadonlyArray<PinnedFolder>
  readonly groups: ReadonlyArray<TabGroup>
  readonly splits: ReadonlyArray<Split>
  readonly liveFolders: ReadonlyArray<LiveFolder>
  readonly mods: ReadonlyArray<ModView>
  readonly driving: ReadonlyArray<TabId>
  readonly sight: Sight
  readonly send: Send<Message>
}

type RegionOf<Item> = { readonly items: ReadonlyArray<Item>; readonly context: RowContext }

const FavoritesZone = ({ items, context }: RegionOf<Tab>) => {
  // At rest an empty zone takes no room. During a drag it appears with a hint, since otherwise
  // there would be nothing to drop on.
  if (items.length === 0 && context.dragging === null) return null
  // A drop on the list itself appends: with three favorites the index is 3.
  const target = dropTarget("tabs", () => ({ _tag: "Zone", zone: "Favorite", index: items.length }), context.send)
  return (
    <ul class="favorites cut" aria-label="Favorites" {...target}>
      {items.length === 0 ? <li class="hint">Drop here to add to Favorites</li> : favoriteTiles(items, context)}
    </ul>
  )
}

/** A tile has no room for a text field: its name is edited below the grid. */
const FavoriteRenaming = ({ items, context }: RegionOf<Tab>) => {
  // The tab being renamed may be in another zone, or there may be none. Both leave tab undefined
  // and draw nothing here.
  const tab = items.find(({ id }) => id === context.renamingTab)
  if (tab === undefined) return null
  return (
    <div class="row renaming">
      <TabNameField tab={tab} value={context.tabName ?? tabLabel(tab)} send={context.send} />
    </div>
  )
}

// No component: its rows must take their room before those of Today do.
const pinnedZone = (items: ReadonlyArray<PinnedItem>, context: RowContext) => {
  if (items.length === 0 && context.dragging === null) return null
  // Unlike the other zones this one takes folders too. A null folder means the top level, and the
  // index counts the entries of the tree, not the tabs inside its folders.
  const target = dropTarget(
    "tabs and folders",
    () => ({ _tag: "Pinned", folder: null, index: items.length }),
    context.send,
  )
  return (
    <ul class="pinned" aria-label="Pinned" {...target}>
      {items.length === 0 ? <li class="hint">Drop here to pin</li> : pinnedList(items, context)}
    </ul>
  )
}

type DividerProps = { readonly clears: boolean; readonly named: boolean; readonly send: Send<Message> }

/**
 * The divider and the new-tab button both stand above Today's rows, so a drop on either goes in
 * front of the first one. A drop on the list itself goes to the end.
 */
const toTopOfToday = (send: Send<Message>) =>
  dropTarget("tabs", () => ({ _tag: "Zone", zone: "Today", index: 0 }), send)

/**
 * It stays a drop target when there is nothing to clear; just the button goes away.
 */
const Divider = ({ clears, named, send }: DividerProps) => (
  <div class="divide" {...transitionName("divider", named)} {...toTopOfToday(send)}>
    {clears ? (
      <button type="button" class="ink" onClick={() => act("ClearToday")}>
        {glyphIcon("clear")}Clear
      </button>
    ) : null}
  </div>
)

type NewTabProps = { readonly opening: boolean; readonly named: boolean; readonly send: Send<Message> }

/**
 * The click merely asks for the palette. The open look follows from the browser's state, not from
 * the click.
 */
const NewTabButton = ({ opening, named, send }: NewTabProps) => (
  <button
    type="button"
    class={classList({ open: opening }, "row ink new-tab")}
    {...transitionName("new-tab", named)}
    {...toTopOfToday(send)}
    aria-haspopup="dialog"
    onClick={() => order({ _tag: "OpenPalette", mode: "NewTab" })}
  >
    {glyphIcon("plus")}
    <span class="label" lang="fr">
      Nouvel onglet
    </span>
  </button>
)

/** All of one profile's sidebar. */
export const ProfilePane = memo("ProfilePane", (props: PaneProps) => {
  const { profile, active, tabs, activeTabId, folders, groups, splits, mods, openingTab, send } = props
  // The ruler starts at 0 on each draw and is one object shared by all rows that get this context.
  // The plain calls below run in source order while this pane draws, whereas a component's body
  // runs later, so moving a call or making it a component changes which rows take their room
  // first. Named is true for the active pane alone, so two panes don't claim the same transition
  // name.
  const context: RowContext = { ...props, named: active, ruler: { top: 0 } }
  const zones = Map.groupBy(tabs, ({ zone }) => zone)
  // groupBy makes no entry for a zone without tabs, hence the empty defaults. Tabs in zones Today,
  // Pinned, Today give no favorites, one pinned and two of today, in their old order.
  const [favorites = [], pinned = [], today = []] = [zones.get("Favorite"), zones.get("Pinned"), zones.get("Today")]
  const ownFolders = folders.filter((folder) => folder.profile === profile.id)
  const tree = pinnedTree(pinned, ownFolders)
  const ownLiveFolders = props.liveFolders.filter((folder) => folder.profile === profile.id)
  const hasAdditions = ownLiveFolders.length > 0 || mods.some(showsInSidebar)
  const shownUrl = tabs.find(({ id }) => id === activeTabId)?.url ?? null
  // The same rule that tells which tabs clearing would take decides whether the button shows, so
  // it isn't offered when it would do nothing.
  const clears = clearedToday(today, splits, activeTabId).length > 0
  const todayTarget = dropTarget("tabs", () => ({ _tag: "Zone", zone: "Today", index: today.length }), send)
  // Inactive panes stay in the document beside the shown one, and inert keeps focus and clicks out
  // of them.
  return (
    <section
      class={classList({ active, private: profile.private }, "profile-pane")}
      aria-label={profile.name}
      inert={!active}
    >
      <FavoritesZone items={favorites} context={context} />
      <FavoriteRenaming items={favorites} context={context} />
      <ProfileHeader profile={profile} send={send} />
      <WithMounts
        mounts={[TrackOffScreenTabs({}, (sight) => send({ _tag: "ScrolledTabs", profile: profile.id, sight }))]}
      >
        <div class="tab-list" {...transitionName("tab-list", active)}>
          {modSections(mods, "abovePins", profile.id, context)}
          {liveFolders(ownLiveFolders, shownUrl, context)}
          {pinnedZone(tree, context)}
          {modSections(mods, "belowPins", profile.id, context)}
          {tree.length > 0 || hasAdditions || context.dragging !== null || clears ? (
            <Divider clears={clears} named={active} send={send} />
          ) : null}
          <NewTabButton opening={openingTab} named={active} send={send} />
          <ul class="today" aria-label="Today" {...todayTarget}>
            {todayList(today, groups, context)}
          </ul>
        </div>
      </WithMounts>
    </section>
  )
})
