/** Under this a page asks the main process about its keys. */
export const SUBJECT = "securityKey"
