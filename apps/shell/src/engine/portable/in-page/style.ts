declare global {
  var ferruneSheet: CSSStyleSheet | undefined
}

/** Runs in a world of ours, where the sheet that the last call made is still known. */
export const styleDocument = (css: string): void => {
  const sheet = globalThis.ferruneSheet ?? new CSSStyleSheet()
  globalThis.ferruneSheet = sheet
  sheet.replaceSync(css)
  document.adoptedStyleSheets = [...document.adoptedStyleSheets.filter((other) => other !== sheet), sheet]
}
