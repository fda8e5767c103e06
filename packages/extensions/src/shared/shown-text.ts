/** For all that our own documents draw of an extension: a text of some millions of letters would stop the window. */
export const shownText = (text: string): string => text.slice(0, 1_000)
