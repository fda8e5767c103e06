/*
 * Defines the messages that interface documents send to the main process, as one tagged union. The
 * `_tag` selects a member, and the payload is then checked against that member's fields, so a
 * command decodes as a whole or not at all. Members with empty braces carry nothing but their tag.
 * Commands that concern a spot spread `point` for whole-number coordinates, while those that
 * concern an element pass its `Rect` as an anchor. Decoding checks the shape alone: a valid
 * command can still name a tab that has closed in the meantime, which only its handler can find
 * out.
 */
import { Schema } from "effect"
import {
  ArchivedTabId,
  BoostId,
  DownloadId,
  FolderId,
  GroupId,
  LiveFolderId,
  MenuId,
  ProfileId,
  PromptId,
  RazaziVavId,
  SignInId,
  SplitId,
  TabId,
  ThemeId,
} from "../identifiers.ts"
import { ModManifest } from "../mods/mod.ts"
import { MOD_STATE_LIMIT, ModSurface } from "../mods/mod-state.ts"
import { BoostChange } from "../pages/boost.ts"
import { MediaAction } from "../pages/media.ts"
import { Credentials, PermissionSetting, PromptAnswer, SitePermission } from "../pages/permission.ts"
import { SearchEngine } from "../pages/search-engines.ts"
import { ZoomDirection } from "../pages/zoom.ts"
import { BrowsingData } from "../settings/browsing-data.ts"
import { FeedbackKind } from "../settings/feedback.ts"
import { HapticPattern } from "../settings/haptics.ts"
import { ArcSelection, ChromiumSelection } from "../settings/import.ts"
import { MemorySaver } from "../settings/memory.ts"
import { ArchiveAfter } from "../sidebar/archive.ts"
import { ProfileIcon, SplitSide, TabZone } from "../sidebar/sidebar.ts"
import { AppIcon } from "../themes/app-icon.ts"
import { Backdrop, ThemeMode } from "../themes/theme.ts"
import { AddressBarPlace } from "../window/layout.ts"
import { Rect } from "../window/rect.ts"
import { RazaziVavNavigation } from "../window/window.ts"
import { WindowButton } from "../window/window-buttons.ts"
import { ActionId } from "./action.ts"
import { AppMenu } from "./menu.ts"
import { PaletteMode } from "./palette-mode.ts"

/** A place in the coordinates of the interface document that sends it. */
const point = { x: Schema.Int, y: Schema.Int }

/** Every gesture of an interface document that the main process has to act on. */
export const ShellCommand = Schema.TaggedUnion({
  ShowFerruneHome: {},
  OpenTab: { input: Schema.String },
  SelectTab: { id: TabId },
  CloseTab: { id: TabId },
  RemoveTab: { id: TabId },
  ReloadTab: { id: TabId },
  NavigateTab: { id: TabId, input: Schema.String },
  MoveTab: { id: TabId, zone: TabZone, index: Schema.Int },
  MovePinnedTab: { id: TabId, folder: Schema.NullOr(FolderId), index: Schema.Int },
  MoveFolder: { id: FolderId, parent: Schema.NullOr(FolderId), index: Schema.Int },
  CreateFolder: { at: TabId, add: TabId },
  ToggleFolderCollapsed: { id: FolderId },
  RenameFolder: { id: FolderId, name: Schema.String },
  ShowFolderMenu: { id: FolderId, ...point },
  EditFolderName: { id: FolderId },
  RenameTab: { id: TabId, name: Schema.String },
  EditTabName: { id: TabId },
  RunAction: { id: ActionId },
  OpenPalette: { mode: PaletteMode },
  OpenSiteControls: { anchor: Rect },
  FindInPage: { text: Schema.String, forward: Schema.Boolean },
  CloseOverlay: {},
  FinishedOverlayExit: {},
  StartedIntro: {},
  ShareSite: { ...point },
  CaptureSite: {},
  SubmitFeedback: {
    kind: FeedbackKind,
    title: Schema.String,
    details: Schema.String,
    screenshot: Schema.Boolean,
    diagnostics: Schema.Boolean,
  },
  SetSitePermission: { permission: SitePermission, setting: PermissionSetting },
  AnswerPermissionPrompt: { id: PromptId, answer: PromptAnswer },
  AnswerSignIn: { id: SignInId, credentials: Schema.NullOr(Credentials) },
  ToggleSiteMuted: {},
  ToggleTabMuted: { id: TabId },
  ControlMedia: { id: TabId, action: MediaAction },
  DismissMedia: { id: TabId },
  ZoomSite: { direction: ZoomDirection },
  CreateBoost: {},
  ChangeBoost: { id: BoostId, change: BoostChange },
  DeleteBoost: { id: BoostId },
  ZapElements: {},
  ActivateExtension: {
    profile: ProfileId,
    id: Schema.String,
    anchor: Rect,
    alignment: Schema.Literals(["bottom right", "bottom left"]),
    menu: Schema.Boolean,
  },
  ToggleExtensionPinned: { id: Schema.String },
  InstallExtension: { id: Schema.String },
  UninstallExtension: { id: Schema.String },
  BeginSidebarResize: {},
  ResizeSidebar: { width: Schema.Int },
  EndSidebarResize: {},
  SelectProfile: { id: ProfileId },
  ShowProfileMenu: { id: ProfileId, ...point },
  EditProfile: { id: ProfileId, ...point },
  RenameProfile: { id: ProfileId, name: Schema.String },
  SetProfileIcon: { id: ProfileId, icon: ProfileIcon },
  ShowNewMenu: { anchor: Rect },
  ShowTabMenu: { id: TabId, ...point },
  ShowSiteMenu: { ...point },
  SelectTheme: { id: ThemeId },
  EditTheme: { backdrop: Backdrop },
  PlayHaptic: { pattern: HapticPattern },
  SetThemeMode: { mode: ThemeMode },
  DeleteTheme: { id: ThemeId },
  OpenArcImport: {},
  ImportFromArc: { selection: ArcSelection },
  OpenChromiumImport: {},
  ImportFromChromium: { selection: ChromiumSelection },
  StopImport: {},
  OpenDownloads: { anchor: Schema.NullOr(Rect), expanded: Schema.Boolean },
  OpenDownload: { id: DownloadId },
  RevealDownload: { id: DownloadId },
  CancelDownload: { id: DownloadId },
  RetryDownload: { id: DownloadId },
  DragDownload: { id: DownloadId },
  ShowDownloadMenu: { id: DownloadId },
  OpenDownloadsFolder: {},
  StopAgents: {},
  ToggleGroupCollapsed: { id: GroupId },
  CloseGroup: { id: GroupId },
  SaveMod: { profile: ProfileId, manifest: ModManifest },
  OpenModCommand: { profile: ProfileId, id: Schema.String, command: Schema.String, detach: Schema.Boolean },
  BackModCommand: {},
  SetModState: {
    profile: ProfileId,
    id: Schema.String,
    instance: Schema.String,
    value: Schema.String.check(Schema.isBetweenLength(1, MOD_STATE_LIMIT)),
  },
  SetModSurface: { profile: ProfileId, id: Schema.String, surface: ModSurface, visible: Schema.Boolean },
  SetModEnabled: { profile: ProfileId, id: Schema.String, enabled: Schema.Boolean },
  RemoveMod: { profile: ProfileId, id: Schema.String },
  UseModProvider: { profile: ProfileId, id: Schema.String, action: Schema.Literals(["Install", "Open"]) },
  RefreshMod: { profile: ProfileId, id: Schema.String },
  OpenModLink: { profile: ProfileId, id: Schema.String, url: Schema.String },
  ToggleLiveFolderCollapsed: { id: LiveFolderId },
  OpenLiveFolderItem: { id: LiveFolderId, url: Schema.String },
  ConnectLiveFolder: { id: LiveFolderId },
  ShowLiveFolderMenu: { id: LiveFolderId, ...point },
  ChooseMenuItem: { menu: MenuId, item: Schema.Int },
  DismissMenu: { menu: MenuId },
  RestoreArchivedTab: { id: ArchivedTabId },
  ForgetArchivedTab: { id: ArchivedTabId },
  SetArchiveAfter: { after: ArchiveAfter },
  OpenPeekInTab: {},
  CloseSidePanel: {},
  NavigateRazaziVav: { id: RazaziVavId, navigation: RazaziVavNavigation },
  CopyRazaziVavUrl: { id: RazaziVavId },
  OpenRazaziVavInWindow: { id: RazaziVavId },
  BeganTabDrag: { id: TabId },
  EndedTabDrag: {},
  SplitWithTab: { id: TabId, side: SplitSide },
  SplitWithNewTab: { input: Schema.String },
  ResizeSplit: { id: SplitId, sizes: Schema.Array(Schema.Finite) },
  PressWindowButton: { button: WindowButton },
  ShowAppMenu: { menu: Schema.NullOr(AppMenu), ...point },
  SetUsageSharing: { enabled: Schema.Boolean },
  ShowPrivacyPolicy: {},
  SetAddressBar: { place: AddressBarPlace },
  SetWindowOpacity: { opacity: Schema.Finite },
  SetConfirmQuit: { confirm: Schema.Boolean },
  SetMemorySaver: { mode: MemorySaver },
  SetBetaUpdates: { enabled: Schema.Boolean },
  SetWindowButtonsShown: { shown: Schema.Boolean },
  SetSearchEngine: { engine: SearchEngine },
  SetAppIcon: { icon: AppIcon },
  ClearBrowsingData: { data: BrowsingData },
})
/**
 * Switching on `_tag` narrows this to one member's payload. The type is looser than the schema:
 * whole numbers appear as plain `number` and the value of "SetModState" as plain `string`, so a
 * "MoveTab" with index 1.5 compiles but fails to decode, as does an empty mod state. No payload
 * field here is optional. Where null is allowed, as for `folder` in "MovePinnedTab" or `anchor` in
 * "OpenDownloads", the sender has to write it out, because a missing key is refused.
 */
export type ShellCommand = typeof ShellCommand.Type
