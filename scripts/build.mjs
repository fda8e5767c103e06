import { readdirSync, rmSync, statSync } from "node:fs"
import { join } from "node:path"
import { expectUnused, main, node, replaceFiles, root } from "./setup.mjs"

const SHARED = ["packages/protocol/src", "scripts/narrow-imports.ts", "package-lock.json"]

/** Left to itself, Node.js holds tens of megabytes ready for objects that live a moment. */
export const NODE_FLAGS = ["--max-semi-space-size=2"]
/** The C library would keep a heap for each of its threads, with what was freed in it. */
export const NODE_SETTINGS = { MALLOC_ARENA_MAX: "1" }

const changedAt = (path) => {
  const found = statSync(path, { throwIfNoEntry: false })
  if (!found?.isDirectory()) return found?.mtimeMs ?? 0
  return Math.max(found.mtimeMs, ...readdirSync(path).map((name) => changedAt(join(path, name))))
}

/** Runs an app's build script when what it builds is missing or older than what that is made of. */
const build = (name, app, built, sources) => {
  const paths = [`apps/${app}/src`, `apps/${app}/build.ts`, ...SHARED, ...sources]
  const builtAt = changedAt(built)
  if (builtAt >= Math.max(...paths.map((path) => changedAt(join(root, path))))) return
  if (builtAt > 0) expectUnused()
  console.log(`Building the ${name} …`)
  try {
    replaceFiles(node, [join(root, "apps", app, "build.ts")], `The ${name} could not be built.`)
  } catch (error) {
    // What a failed build wrote would count as built the next time.
    rmSync(built, { force: true })
    throw error
  }
}

export const buildInterface = () =>
  build("interface", "ui", join(root, "apps", "ui", "dist", "entry.js"), ["packages/interface"])

const OFFLINE_PAGES = "apps/ui/dist/ferrune/quarn"

export const buildOfflinePages = () =>
  build("offline pages", "quarn", join(root, OFFLINE_PAGES, "caisse.html"), ["packages/interface"])

/** It holds the digests of the offline pages, which must be there before. */
export const buildMainProcess = () =>
  build("main process", "shell", main, ["packages", "apps/shell/package.json", OFFLINE_PAGES])
