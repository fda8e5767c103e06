/**
 * Exports nothing, and only makes the file a module.
 */
export {}
