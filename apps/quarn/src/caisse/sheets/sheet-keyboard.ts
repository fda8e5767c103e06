/**
 * The open sheet has the keyboard and keeps it: nothing behind it can be reached. Whatever had it before has it again
 * afterwards.
 */
export class SheetKeyboard {
  #before: Element | null = null

  /** To be told after each drawing of the till's root. */
  follow(root: Element): void {
    const { activeElement } = root.ownerDocument
    const sheet = root.querySelector<HTMLElement>(".sheet")
    if (sheet !== null) this.#before ??= activeElement
    for (const place of root.children) (place as HTMLElement).inert = sheet !== null && !place.contains(sheet)
    if (sheet !== null) {
      if (!sheet.contains(activeElement)) sheet.focus()
    } else if (this.#before !== null) {
      ;(this.#before as HTMLElement).focus()
      this.#before = null
    }
  }
}
