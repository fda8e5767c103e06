import type { ProfileForExtensions } from "@ferrune/engine"
import type { NativePage, NativeSession } from "@ferrune/platform"
import type { PageWorlds } from "./content/page-worlds.ts"
import type { LoadedExtension } from "./loaded-extension.ts"
import type { UpdateCheck } from "./store/installer.ts"
import type { Tabs } from "./tabs.ts"

/** What the application does for the extensions of one partition. */
export interface PartitionHandlers {
  readonly createTab: (url: string, isActive: boolean) => NativePage
  readonly selectTab: (page: NativePage) => void
  readonly removeTab: (page: NativePage) => void
  /** Gives the page of a tab that moves to a window of its own. */
  readonly createWindow: (urls: ReadonlyArray<string>, movedTab?: string) => NativePage | undefined
  /** The window shows this partition's profile. */
  readonly isShown: () => boolean
  /** Brings it from the store once the user has agreed; false when not. */
  readonly install: (id: string) => Promise<boolean>
  readonly checkForUpdate: (extension: LoadedExtension) => Promise<UpdateCheck>
  readonly approvePermissions: (extension: LoadedExtension, manifest: unknown) => Promise<boolean>
}

/** What the functions for extensions stand on. */
export interface PartitionContext {
  readonly session: NativeSession
  readonly isPrivate: boolean
  /** The profile beside its pages. */
  readonly profile: ProfileForExtensions
  readonly tabs: Tabs
  readonly worlds: PageWorlds
  readonly handlers: PartitionHandlers
  readonly all: () => ReadonlyArray<LoadedExtension>
  readonly reload: (extension: LoadedExtension) => Promise<void>
  /** Runs a function of Chromium's own, such as "i18n.detectLanguage", in our own extension. */
  readonly runInBrowser: (name: string, args: ReadonlyArray<unknown>) => Promise<unknown>
  /** Its worker runs. */
  readonly isAwake: (extension: LoadedExtension) => Promise<boolean>
}
