export interface BoxContent {
  readonly message: string
  readonly detail: string
  readonly buttons: ReadonlyArray<string>
  readonly defaultButton: number
  readonly cancelButton: number
  /** The label of a checkbox. */
  readonly checkbox?: string | undefined
  /** What a text field starts with. */
  readonly field?: string | undefined
}

export interface BoxAnswer {
  readonly button: number
  readonly checked: boolean
  readonly text: string
}

export interface Entry {
  readonly label: string
  readonly isEnabled: boolean
  /** The address of a picture. */
  readonly icon?: string | undefined
}

export type MenuEntry =
  | (Entry & {
      readonly type: "item"
      readonly id: number
      /** None for an item that can't be checked. */
      readonly isChecked?: boolean | undefined
      /** The keys that do the same. */
      readonly keys?: string | undefined
    })
  | (Entry & { readonly type: "submenu"; readonly rows: ReadonlyArray<MenuEntry> })
  | { readonly type: "header"; readonly label: string }
  | { readonly type: "separator" }

export interface MenuContent {
  readonly rows: ReadonlyArray<MenuEntry>
  /** At the pointer when left out. */
  readonly at?: { readonly x: number; readonly y: number } | undefined
}

/** How a view lies in its window. Every member but `id` may be left out, and then stays as it is. */
export interface Placement {
  readonly id: number
  readonly bounds?: { readonly x: number; readonly y: number; readonly width: number; readonly height: number }
  readonly visible?: boolean
  /** Higher lies above lower. */
  readonly order?: number
  readonly borderRadius?: number
  readonly background?: string
  /** Drawn in full, though nothing of it is to be seen. */
  readonly offscreen?: boolean
  readonly veiled?: boolean
}

/** Of what a frame shows, or of a part of it. */
export interface Picture {
  readonly format: "png" | "jpeg"
  readonly quality?: number
  readonly rect?: { readonly x: number; readonly y: number; readonly width: number; readonly height: number }
}

/** What a frame can clear from some time on. */
export interface TimedKinds {
  readonly cache?: boolean
  readonly cookies?: boolean
  readonly fileSystems?: boolean
  readonly indexedDB?: boolean
  readonly localStorage?: boolean
}
