/** Counts a text in a document as Chromium's own search finds it: whatever the case and the accents. Sent as its text. */
export const countMatches = (wanted: string): number => {
  const plain = (text: string): string =>
    text
      .normalize("NFKD")
      .replace(/\p{M}+/gu, "")
      .toLowerCase()
      .replace(/[^\S\n]+/g, " ")
  const query = plain(wanted)
  if (query === "") return 0

  const shadowRoots = (root: Document | ShadowRoot): ReadonlyArray<ShadowRoot> =>
    [...root.querySelectorAll("*")].flatMap(({ shadowRoot }) =>
      shadowRoot ? [shadowRoot, ...shadowRoots(shadowRoot)] : [],
    )
  const roots = [document, ...shadowRoots(document)]
  const isTextField = (field: HTMLInputElement | HTMLTextAreaElement): boolean =>
    field instanceof HTMLTextAreaElement || /^(text|search|url|tel|email|number)$/.test(field.type)
  const fields = roots
    .flatMap((root) => [...root.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>("input, textarea")])
    .filter((field) => isTextField(field) && field.checkVisibility({ visibilityProperty: true }))
    .map((field) => field.value || field.placeholder)
  const shadows = roots
    .slice(1)
    .flatMap((root) => [...root.children])
    // biome-ignore lint/performance/useDomNodeTextContent: only what is drawn can be found
    .map((element) => (element instanceof HTMLElement ? element.innerText : ""))

  // biome-ignore lint/performance/useDomNodeTextContent: only what is drawn can be found
  const texts = [document.body?.innerText ?? "", ...shadows, ...fields]
  return texts.reduce((count, text) => count + plain(text).split(query).length - 1, 0)
}
