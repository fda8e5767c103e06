import type { ModSurface } from "@ferrune/protocol"

export type Page = "Store" | "Library" | "Chrome"

export type Model = {
  readonly page: Page
  readonly query: string
  /** The sample that is looked at. */
  readonly listing: string | null
  /** Where that is to apply. */
  readonly site: string
  /** The text of the manifest editor, while that is open. */
  readonly draft: string | null
  /** The mod whose removal waits for a second click. */
  readonly removing: string | null
}

type OfMod = { readonly id: string }

export type Message =
  | { readonly _tag: "ChangedPage"; readonly page: Page }
  | { readonly _tag: "SearchedMods"; readonly value: string }
  | { readonly _tag: "ViewedListing"; readonly id: string | null; readonly site: string }
  | { readonly _tag: "ChangedSite"; readonly value: string }
  | { readonly _tag: "ClickedInstall" }
  | { readonly _tag: "EditedManifest"; readonly value: string | null }
  | { readonly _tag: "ClickedSave" }
  | ({ readonly _tag: "ClickedProvider"; readonly action: "Install" | "Open" } & OfMod)
  | ({ readonly _tag: "ToggledSurface"; readonly surface: ModSurface; readonly visible: boolean } & OfMod)
  | ({ readonly _tag: "ToggledMod"; readonly enabled: boolean } & OfMod)
  | ({ readonly _tag: "ClickedRemove" } & OfMod)
  | { readonly _tag: "ClickedKeep" }
  | ({ readonly _tag: "RemovedMod" } & OfMod)
  | { readonly _tag: "PressedEscape" }
