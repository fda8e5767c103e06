/** Heads every document that a shot is drawn from: nothing loads from anywhere, and nothing runs by itself. */
export const POLICY =
  "<meta http-equiv=\"Content-Security-Policy\" content=\"default-src 'none'; img-src data:; style-src 'unsafe-inline'\">"

export const documentOf = (rules: string, body: string): string =>
  `<!doctype html><html><head><meta charset="utf-8">${POLICY}<style>*{box-sizing:border-box;margin:0;padding:0}${rules}</style></head><body>${body}</body></html>`

const ENTITIES: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
}

export const escapeHtml = (text: string): string => text.replace(/[&<>"']/g, (sign) => ENTITIES[sign]!)
