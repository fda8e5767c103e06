const TEXT_OR_COMMENT = /"(?:[^"\\]|\\.)*"|\/\/.*|\/\*[\s\S]*?\*\//g

/** The files of extensions may hold comments, which Chromium allows. */
export const parseCommented = (text: string): unknown =>
  JSON.parse(text.replace(/^\uFEFF/, "").replace(TEXT_OR_COMMENT, (part) => (part.startsWith('"') ? part : " ")))
