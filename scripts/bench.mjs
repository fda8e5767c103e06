// Runs the measurements in bench/, or those whose names are given.
import { spawnSync } from "node:child_process"
import { readdirSync } from "node:fs"
import { join } from "node:path"
import { buildInterface, NODE_FLAGS, NODE_SETTINGS } from "./build.mjs"
import { node, orExplain, root, setUp } from "./setup.mjs"

/**
 * Setting up comes first, as it installs the Node.js that the build runs on.
 */
const chromium = orExplain(setUp)
orExplain(buildInterface)

/**
 * Parts of file names; with none given, every measurement runs.
 */
const wanted = process.argv.slice(2)
const scripts = readdirSync(join(root, "bench")).filter(
  (name) => name.endsWith(".ts") && (wanted.length === 0 || wanted.some((part) => name.includes(part))),
)
/**
 * Finding no script counts as a failure, so a mistyped name doesn't pass quietly.
 */
let failed = scripts.length === 0
for (const name of scripts) {
  console.log(`\n— ${name.replace(/\.ts$/, "")}`)
  const { status } = spawnSync(
    node,
    [...NODE_FLAGS, "--disable-warning=ExperimentalWarning", join(root, "bench", name)],
    {
      stdio: "inherit",
      env: { ...NODE_SETTINGS, ...process.env, FERRUNE_CHROMIUM: chromium },
    },
  )
  // A failure is remembered while the others still run. A script ended by a signal has status null
  // and counts too.
  failed ||= status !== 0
}
process.exit(failed ? 1 : 0)
