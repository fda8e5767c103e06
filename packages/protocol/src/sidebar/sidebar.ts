/*
 * Defines the records that describe the sidebar: profiles with their tabs, folders, groups,
 * splits, media and extensions. Each schema is paired with a type of the same name derived from
 * it, so one import serves both for decoding and for annotations, and a change to the schema
 * changes the type. A profile contains its tabs whole, while groups, splits and other records
 * refer to tabs by id. The schemas check shapes, not whether such an id exists.
 */
import { Schema } from "effect"
import { FolderId, GroupId, ProfileId, SplitId, TabId, ThemeId } from "../identifiers.ts"
import { ThemeColor } from "../themes/theme-color.ts"

/**
 * The zone decides how a tab is treated: only Pinned tabs enter the pinned tree, and only Today
 * tabs are cleared.
 */
export const TabZone = Schema.Literals(["Favorite", "Pinned", "Today"])
export type TabZone = typeof TabZone.Type

/**
 * The `_tag` key selects the case; only a failed load carries details.
 */
export const PageProblem = Schema.TaggedUnion({
  LoadFailed: { code: Schema.Int, description: Schema.String },
  Crashed: {},
})
export type PageProblem = typeof PageProblem.Type

export const TAB_NAME_MAX = 120

/**
 * Fields that can lack a value are nullable but still required: a row without `folder` is refused,
 * one with null passes. Saved tabs differ, as their optional keys are left out.
 */
export const Tab = Schema.Struct({
  id: TabId,
  url: Schema.String,
  title: Schema.String,
  zone: TabZone,
  folder: Schema.NullOr(FolderId),
  favicon: Schema.NullOr(Schema.String),
  tint: Schema.NullOr(ThemeColor),
  color: Schema.NullOr(ThemeColor),
  loading: Schema.Boolean,
  canGoBack: Schema.Boolean,
  canGoForward: Schema.Boolean,
  audible: Schema.Boolean,
  muted: Schema.Boolean,
  problem: Schema.NullOr(PageProblem),
  waking: Schema.Boolean,
  asleep: Schema.Boolean,
  snapshot: Schema.NullOr(Schema.String),
  certificateError: Schema.Boolean,
  name: Schema.NullOr(Schema.String),
})
export type Tab = typeof Tab.Type

/**
 * Refers to its tab by id. Artwork and favicon are separate, and either may be null.
 */
export const NowPlaying = Schema.Struct({
  tabId: TabId,
  title: Schema.String,
  artist: Schema.String,
  site: Schema.String,
  artwork: Schema.NullOr(Schema.String),
  favicon: Schema.NullOr(Schema.String),
  playing: Schema.Boolean,
  muted: Schema.Boolean,
  canPrevious: Schema.Boolean,
  canNext: Schema.Boolean,
})
export type NowPlaying = typeof NowPlaying.Type

export const Extension = Schema.Struct({
  id: Schema.String,
  /** What its pages' addresses begin with. */
  origin: Schema.String,
  name: Schema.String,
  version: Schema.String,
  pinned: Schema.Boolean,
})
export type Extension = typeof Extension.Type

/**
 * Both cases carry the id, which ties the state to one extension.
 */
export const ExtensionInstall = Schema.TaggedUnion({
  Installing: { id: Schema.String },
  Failed: { id: Schema.String, message: Schema.String },
})
export type ExtensionInstall = typeof ExtensionInstall.Type

/**
 * The order matters: `nextProfileIcon` offers the first glyph not in use, so moving an entry
 * changes what new profiles get. `as const` keeps the literal names, from which the glyph type is
 * derived.
 */
export const PROFILE_GLYPHS = [
  "home",
  "briefcase",
  "code",
  "book",
  "heart",
  "star",
  "bolt",
  "leaf",
  "music",
  "gamepad",
  "camera",
  "plane",
  "coffee",
  "flag",
  "moon",
  "sun",
] as const
export const ProfileGlyph = Schema.Literals(PROFILE_GLYPHS)
export type ProfileGlyph = typeof ProfileGlyph.Type

/**
 * A glyph is limited to the listed names, while an emoji may be any string as far as the schema
 * goes.
 */
export const ProfileIcon = Schema.TaggedUnion({
  Glyph: { name: ProfileGlyph },
  Emoji: { emoji: Schema.String },
})
export type ProfileIcon = typeof ProfileIcon.Type

export const PROFILE_NAME_MAX = 40

/**
 * `activeTabId` is null when no tab is active; decoding does not check that it is among `tabs`.
 */
export const Profile = Schema.Struct({
  id: ProfileId,
  name: Schema.String,
  themeId: ThemeId,
  icon: ProfileIcon,
  tabs: Schema.Array(Tab),
  activeTabId: Schema.NullOr(TabId),
  private: Schema.Boolean,
})
export type Profile = typeof Profile.Type

export const NEW_FOLDER_NAME = "New Folder"
export const FOLDER_NAME_MAX = 60

/**
 * One folder of the tree in flat form. A null `parent` is the top level, and `at` is the index
 * among all siblings: in "a (b [c] d) e" the inner folder has `at` 1, after b.
 */
export const PinnedFolder = Schema.Struct({
  id: FolderId,
  profile: ProfileId,
  name: Schema.String,
  collapsed: Schema.Boolean,
  parent: Schema.NullOr(FolderId),
  at: Schema.Int,
})
export type PinnedFolder = typeof PinnedFolder.Type

export const GroupColor = Schema.Literals([
  "Gray",
  "Blue",
  "Purple",
  "Pink",
  "Red",
  "Orange",
  "Yellow",
  "Green",
  "Cyan",
])
export type GroupColor = typeof GroupColor.Type

/**
 * Members are listed by id, so the tabs themselves have to be looked up in the profile.
 */
export const TabGroup = Schema.Struct({
  id: GroupId,
  name: Schema.String,
  color: GroupColor,
  collapsed: Schema.Boolean,
  tabs: Schema.Array(TabId),
})
export type TabGroup = typeof TabGroup.Type

export const SplitSide = Schema.Literals(["Left", "Right"])
export type SplitSide = typeof SplitSide.Type

/**
 * Decoding requires finite sizes, but compares neither their number with that of the tabs nor
 * their sum with 1.
 */
export const Split = Schema.Struct({
  id: SplitId,
  tabs: Schema.Array(TabId),
  sizes: Schema.Array(Schema.Finite),
})
export type Split = typeof Split.Type

export const AgentState = Schema.Struct({
  enabled: Schema.Boolean,
  clients: Schema.Int,
  driving: Schema.Array(TabId),
})
export type AgentState = typeof AgentState.Type
