/** The first word of what they ask the main process. */
export const STORE_SUBJECT = "extensionStore"

export type StoreRequest = { readonly _tag: "List" } | { readonly _tag: "Install"; readonly id: string }

interface StoreExtension {
  readonly id: string
  readonly name: string
  readonly version: string
}

/** False when the user declined. */
export type StoreAnswer =
  { readonly installed: ReadonlyArray<StoreExtension> } | { readonly isInstalled: boolean } | { readonly error: string }
