/*
 * Defines the state the settings overlay keeps for itself and the messages that can change it.
 * Values that belong to the browser are absent from the state and appear only as message payloads.
 * The clearing and extension parts bring their own types, which are joined in here.
 */
import type {
  ActionId,
  AddressBarPlace,
  AppIcon,
  ArchiveAfter,
  MemorySaver,
  ProfileId,
  SettingsSection,
  ThemeId,
  ThemeMode,
} from "@ferrune/protocol"
import type { Clearing, ClearingMessage } from "./clearing.ts"
import type { ExtensionPages, ExtensionsMessage } from "./extensions/message.ts"

/**
 * Clearing is merged in flat, so its field names must not clash with those below, whereas the
 * extension pages sit under a field of their own.
 */
export type Own = Clearing & {
  readonly section: SettingsSection
  /** The address of a custom search while it is typed. */
  readonly searchDraft: string | null
  /**
   * The id ties the draft to one profile, so one name at most is being edited. Null means no edit,
   * which differs from a name typed down to nothing.
   */
  readonly nameDraft: { readonly id: ProfileId; readonly name: string } | null
  readonly extensions: ExtensionPages
}

/**
 * The _tag tells the members apart, so a tag must stay unique across the joined unions as well.
 */
export type SettingsMessage =
  | ClearingMessage
  | ExtensionsMessage
  | { readonly _tag: "TookBack" }
  | { readonly _tag: "ClickedSection"; readonly section: SettingsSection }
  | { readonly _tag: "PressedSectionKey"; readonly key: string }
  | { readonly _tag: "ClickedAction"; readonly id: ActionId }
  | { readonly _tag: "ChangedSearchEngine"; readonly name: string }
  | { readonly _tag: "UpdatedSearchTemplate"; readonly value: string }
  | { readonly _tag: "ClickedSaveSearchTemplate" }
  | { readonly _tag: "ClickedAddressBar"; readonly place: AddressBarPlace }
  | { readonly _tag: "ClickedWindowButtonsShown"; readonly shown: boolean }
  | { readonly _tag: "ClickedArchiveAfter"; readonly after: ArchiveAfter }
  | { readonly _tag: "ClickedMemorySaver"; readonly mode: MemorySaver }
  | { readonly _tag: "ClickedConfirmQuit"; readonly confirm: boolean }
  | { readonly _tag: "ClickedThemeMode"; readonly mode: ThemeMode }
  | { readonly _tag: "ChangedWindowOpacity"; readonly opacity: number }
  | { readonly _tag: "ClickedAppIcon"; readonly icon: AppIcon }
  | { readonly _tag: "ClickedTheme"; readonly id: ThemeId }
  | { readonly _tag: "ClickedDeleteTheme"; readonly id: ThemeId }
  | { readonly _tag: "UpdatedProfileName"; readonly id: ProfileId; readonly value: string }
  /** By Enter, or by going elsewhere. */
  | { readonly _tag: "LeftProfileName" }
  | { readonly _tag: "ClickedProfile"; readonly id: ProfileId }
  | { readonly _tag: "ClickedStopAgents" }
  | { readonly _tag: "ClickedProfileMore"; readonly id: ProfileId; readonly x: number; readonly y: number }
