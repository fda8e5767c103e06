import { flushCompileCache } from "node:module"

const STARTED_AFTER_MS = 3_000

/**
 * V8's highest compiler takes 9 MB from its first use on, and our code runs no faster for it than with the one below.
 * Compiled code is kept for one set of flags, Node's own too: on the command line this would slow every start.
 */
export const spareHighestCompiler = (): void => {
  setTimeout(() => {
    flushCompileCache()
    process.getBuiltinModule("node:v8").setFlagsFromString("--no-turbofan")
  }, STARTED_AFTER_MS).unref()
}
