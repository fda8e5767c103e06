type OnElement<Op extends string, Fields = unknown> = { readonly op: Op; readonly ref: string } & Fields

/** What the page driver asks of the script in a frame. */
export type PageRequest =
  | {
      readonly op: "snapshot"
      /** The refs of this document that have arrived. */
      readonly known: RefRange
      /** The number of the next ref. */
      readonly base: number
      readonly ref: string | null
      readonly urls: boolean
      /** Tells nothing but a ref for the whole document. */
      readonly isClosed: boolean
    }
  | {
      readonly op: "throughFrame"
      readonly token: string
      readonly x: number
      readonly y: number
      /** Fail when the point lies on something else. */
      readonly hit: boolean
    }
  /** Fails when a click there would go to a frame of another site. */
  | { readonly op: "staysHere"; readonly x: number; readonly y: number }
  | { readonly op: "text"; readonly ref: string | null; readonly maxChars: number }
  | {
      readonly op: "check"
      readonly text: string | null
      readonly textGone: string | null
      readonly ref: string | null
    }
  | { readonly op: "address" | "focused" | "secrets" }
  /**
   * Replaces what is selected in the focused field, or all of the one that is named; an empty text deletes it. Secrets are
   * only typed when allowed.
   */
  | { readonly op: "insertText"; readonly text: string; readonly isAllowed: boolean; readonly into: string | null }
  | OnElement<"readValue" | "field" | "fileInput" | "scrollInto" | "rect" | "corner" | "focus" | "locate">
  | OnElement<"selectOptions", { readonly values: ReadonlyArray<string> }>
  | OnElement<"setValue", { readonly value: string }>

/** Refs by their numbers, of which `next` is the first that is none of them. */
export interface RefRange {
  readonly from: number
  readonly next: number
}
