export type AddressBarModel = {
  /** The Copy Link button shows that it has copied. */
  readonly copiedLink: boolean
  /** Clicks on Reload so far; each one turns the glyph again. */
  readonly reloads: number
}

export const addressBar: AddressBarModel = { copiedLink: false, reloads: 0 }
