import type { ModSurface } from "@ferrune/protocol"

export type ExtensionPage = "Store" | "Library" | "Chrome"

/** Where the user is among the mods and extensions of the shown profile. */
export type ExtensionPages = {
  readonly page: ExtensionPage
  readonly query: string
  /** The sample that is looked at. */
  readonly listing: string | null
  /** Where that is to apply. */
  readonly site: string
  /** The text of the manifest editor, while that is open. */
  readonly draft: string | null
  /** What waits for a second click to be removed: an extension by its id, a mod by `modKey`. */
  readonly removing: string | null
  /** The typed link or id of an extension. */
  readonly input: string
}

type OfMod = { readonly id: string }

export type ExtensionsMessage =
  | { readonly _tag: "ChangedExtensionPage"; readonly page: ExtensionPage }
  | { readonly _tag: "SearchedMods"; readonly value: string }
  | { readonly _tag: "ViewedListing"; readonly id: string | null; readonly site: string }
  | { readonly _tag: "ChangedModSite"; readonly value: string }
  | { readonly _tag: "ClickedInstallListing" }
  | { readonly _tag: "EditedManifest"; readonly value: string | null }
  | { readonly _tag: "ClickedSaveManifest" }
  | ({ readonly _tag: "ClickedProvider"; readonly action: "Install" | "Open" } & OfMod)
  | ({ readonly _tag: "ToggledSurface"; readonly surface: ModSurface; readonly visible: boolean } & OfMod)
  | ({ readonly _tag: "ToggledMod"; readonly enabled: boolean } & OfMod)
  | ({ readonly _tag: "RemovedMod" } & OfMod)
  | { readonly _tag: "ClickedRemove"; readonly key: string }
  | { readonly _tag: "ClickedKeep" }
  | { readonly _tag: "UpdatedExtensionInput"; readonly value: string }
  | { readonly _tag: "ClickedInstallTyped" }
  | { readonly _tag: "ClickedInstallPopular"; readonly id: string }
  | { readonly _tag: "ClickedExtensionPin"; readonly id: string }
  | { readonly _tag: "RemovedExtension"; readonly id: string }
  | { readonly _tag: "ClickedWebStore" }
