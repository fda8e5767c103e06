/**
 * Where the maker's own web apps live. A build without them leaves every address empty: nothing
 * then counts as a management page, and the apps without an address are not offered.
 */

/** An HTTPS origin without a final slash. */
export const manageOrigin: string = ""

/** Start addresses with their final slash. */
export const supportUrl: string = ""
export const designUrl: string = ""
export const catalogueUrl: string = ""
export const shareUrl: string = ""
export const posUrl: string = ""
export const outilsUrl: string = ""
export const docsUrl: string = ""
