/** What a form sends with `method="post"`. */
export interface SentForm {
  readonly url: string
  readonly isForNewTab: boolean
  readonly encoding: string
  readonly charset: string
  readonly fields: ReadonlyArray<SentField>
}

interface SentField {
  readonly name: string
  /** Of a file its bytes, in base64. */
  readonly value: string
  readonly file?: { readonly name: string; readonly type: string } | undefined
}
