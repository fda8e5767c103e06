/** The first word of what a page asks the main process about its keys. */
export const SUBJECT = "securityKey"
