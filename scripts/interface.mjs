/*
 * Builds the interface only when its entry file is older than the newest of its sources, judged by
 * modification times.
 */
import { spawnSync } from "node:child_process"
import { readdirSync, statSync } from "node:fs"
import { join } from "node:path"
import { node, root } from "./setup.mjs"

/**
 * A source that isn't listed here can change without causing a build.
 */
const SOURCES = ["apps/ui/src", "apps/ui/build.ts", "packages/protocol/src", "package-lock.json"]
const BUILT = "apps/ui/dist/entry.js"

const changedAt = (path) => {
  const found = statSync(path, { throwIfNoEntry: false })
  // A missing path counts as 0, older than anything, so a missing result leads to a build.
  if (!found?.isDirectory()) return found?.mtimeMs ?? 0
  // The folder's own time counts as well, since removing a file changes no other file's time.
  return Math.max(found.mtimeMs, ...readdirSync(path).map((name) => changedAt(join(path, name))))
}

/** Builds the interface documents when they are missing or older than what they are made of. */
export const buildInterface = () => {
  const newest = Math.max(...SOURCES.map((path) => changedAt(join(root, path))))
  if (changedAt(join(root, BUILT)) >= newest) return
  console.log("Building the interface …")
  // Only errors are shown; the builder's normal output is dropped.
  const { status } = spawnSync(node, [join(root, "apps", "ui", "build.ts")], { stdio: ["ignore", "ignore", "inherit"] })
  if (status !== 0) throw new Error("The interface could not be built.")
}
