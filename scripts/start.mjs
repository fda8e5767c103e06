/*
 * Installs packages and builds what the browser needs, then starts its main process under Node. In
 * the environment, the caller's variables override NODE_SETTINGS, and the Chromium path and
 * compile cache override both. Where execve is available the browser replaces this process;
 * otherwise it runs as a child, and signals and the exit status pass through here.
 */
import { spawn } from "node:child_process"
import { once } from "node:events"
import { join } from "node:path"
import { buildInterface, buildMainProcess, buildOfflinePages, NODE_FLAGS, NODE_SETTINGS } from "./build.mjs"
import { FilesInUse, getChromium, installPackages, main, node, orExplain, root } from "./setup.mjs"

/**
 * Deleted because env below copies process.env: the switch word must not reach the browser, which
 * gets the services' own setting instead.
 */
const wantsStandIn = process.env.FERRUNE_SERVICES === "stand-in"
if (wantsStandIn) delete process.env.FERRUNE_SERVICES

const update = () => {
  try {
    for (const step of [installPackages, buildInterface, buildOfflinePages, buildMainProcess]) step()
  } catch (error) {
    if (!(error instanceof FilesInUse)) throw error
    console.log("Quit Ferrune and start it again with “npm start” to use the new version.")
  }
}

orExplain(update)
const chromium = orExplain(getChromium)

if (process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY)
  console.log("There is no display here, so the browser runs without a window.")

const args = [...NODE_FLAGS, main, ...process.argv.slice(2)]
const env = {
  ...NODE_SETTINGS,
  ...process.env,
  FERRUNE_CHROMIUM: chromium,
  // Compiled modules are kept, which nearly halves the time until the browser's own code runs.
  NODE_COMPILE_CACHE: join(root, "node_modules", ".cache", "compiled"),
}

const standIn = wantsStandIn
  ? spawn(node, [join(root, "tests", "maker-services.ts")], { stdio: ["ignore", "pipe", "inherit"] })
  : undefined
if (standIn) {
  // The first chunk printed is taken as the whole JSON setting.
  const [setting] = await once(standIn.stdout, "data")
  env.FERRUNE_SERVICES = String(setting).trim()
  console.log(`The services stand in at ${JSON.parse(env.FERRUNE_SERVICES).manageOrigin}/stand-in`)
}

// Where it can, the browser takes the place of this process, which would keep its memory only to wait.
if (process.platform !== "win32" && !standIn) process.execve?.(node, [node, ...args], env)

const browser = spawn(node, args, { stdio: "inherit", env })
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => browser.kill(signal))
browser.on("exit", (code, signal) => {
  standIn?.kill()
  // A browser ended by a signal has a null code, which becomes 1.
  process.exit(code ?? (signal ? 1 : 0))
})
