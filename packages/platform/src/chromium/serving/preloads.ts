const KINDS: Readonly<Record<string, string>> = {
  js: "rel=modulepreload",
  css: "rel=preload; as=style",
  woff2: "rel=preload; as=font; crossorigin",
}

const NAMED_FILE = /\b(?:href|src)="\.?(\/[\w/.-]+\.(\w+))"/g

/** What has Chromium fetch a document's scripts, styles and fonts before the document is there, as `Link` headers. */
export const preloadsOf = (document: string): ReadonlyArray<string> =>
  [...document.matchAll(NAMED_FILE)].flatMap(([, path, ending = ""]) =>
    Object.hasOwn(KINDS, ending) ? [`<${path}>; ${KINDS[ending]}`] : [],
  )
