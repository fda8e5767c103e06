/** What has the focus in this document, also within shadow trees. */
export const focusedElement = (): Element | null => {
  let element = document.activeElement
  while (element?.shadowRoot?.activeElement) element = element.shadowRoot.activeElement
  return element
}
