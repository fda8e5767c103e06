/**
 * Holds the root-relative path of the interface's HTML document.
 */
export const INTERFACE_DOCUMENT = "/index.html"
