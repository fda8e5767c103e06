import type { ProfileForExtensions } from "@ferrune/engine"
import type { NativePage } from "@ferrune/platform"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { UpdateCheck } from "../store/installer.ts"

/** What the application does for the extensions of one partition. */
export interface PartitionHandlers {
  readonly createTab: (url: string, isActive: boolean) => NativePage
  /** A page beside the tabs, which stays hidden. */
  readonly createUnseen: () => NativePage
  readonly selectTab: (page: NativePage) => void
  readonly removeTab: (page: NativePage) => void
  /** Gives the page of a tab that moves to a window of its own. */
  readonly createWindow: (urls: ReadonlyArray<string>, movedTab?: string) => NativePage | undefined
  /** Makes a tab of a page that has a window of its own. False for one in which the user did anything: it would load anew. */
  readonly takeFromWindow: (page: NativePage) => boolean
  /** The window shows this partition's profile. */
  readonly isShown: () => boolean
  /** Brings it from the store once the user has agreed; false when not. */
  readonly install: (id: string) => Promise<boolean>
  readonly checkForUpdate: (extension: LoadedExtension) => Promise<UpdateCheck>
  readonly approvePermissions: (extension: LoadedExtension, manifest: unknown) => Promise<boolean>
}

/** What the functions for extensions stand on. The tabs and pages that they may touch come with each call. */
export interface PartitionContext {
  readonly isPrivate: boolean
  /** The profile beside its pages. */
  readonly profile: Omit<ProfileForExtensions, "tabs" | "groups" | "closedTabs"> & {
    readonly groups: Pick<ProfileForExtensions["groups"], "list" | "change" | "move">
    readonly closedTabs: Pick<ProfileForExtensions["closedTabs"], "list">
  }
  readonly handlers: Omit<
    PartitionHandlers,
    "createTab" | "createUnseen" | "selectTab" | "removeTab" | "createWindow" | "takeFromWindow"
  >
  readonly all: () => ReadonlyArray<LoadedExtension>
  readonly reload: (extension: LoadedExtension) => Promise<void>
  /** Runs a function of Chromium's own, such as "i18n.detectLanguage", in our own extension. */
  readonly runInBrowser: (name: string, args: ReadonlyArray<unknown>) => Promise<unknown>
  /** Those that extensions got past our script. */
  readonly clearOwnCookies: () => Promise<void>
  /** The number that extensions know a group of tabs by. */
  readonly groupIdOf: (group: string) => number
  /** Hears when documents are gone that extensions had parts in. */
  readonly whenLeft: (listener: () => void) => void
  /** Its worker runs. */
  readonly isAwake: (extension: LoadedExtension) => Promise<boolean>
}
