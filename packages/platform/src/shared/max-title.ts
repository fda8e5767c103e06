/** As many characters as Chromium itself keeps of a title. */
export const MAX_TITLE = 4096
