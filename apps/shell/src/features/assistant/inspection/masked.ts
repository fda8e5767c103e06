/** Text that may leave a page without addresses, and without whatever looks like a key. */
export const masked = (text: string): string =>
  text
    .replace(/[\w.+-]+@[\w-]+(?:\.[\w-]+)*\.[a-z]+/gi, "[e-mail]")
    .replace(/https?:\/\/\S+/gi, "[lien]")
    .replace(/[\w-]{32,}/g, "[masqué]")
