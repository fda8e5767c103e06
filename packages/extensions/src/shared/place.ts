/** What a document of the extension's own says of itself when a tab shows it, or shows what it lies in. */
export interface Place {
  /** The page that shows it. */
  readonly page: number
  readonly isInner: boolean
  /** A name that no other document has. */
  readonly document: string
}
