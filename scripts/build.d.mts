/**
 * Gives TypeScript code the type of the flags in build.mjs.
 */
export const NODE_FLAGS: ReadonlyArray<string>
