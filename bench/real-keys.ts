import { spawn } from "node:child_process"
import { once } from "node:events"
import { mkdtempSync, rmSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { buildShell } from "../apps/shell/build.ts"
import { keepOnlyTab } from "./beside/only-tab.ts"
import type { Outcome } from "./keys/counting.ts"
import { needTools, openScreen } from "./keys/screen.ts"

/** Keys of the system, on a display of their own: from the moment that the window has the keyboard, while its page loads. */

const PRESSES = 150
const PAUSE_MS = 50
const STAYS_MS = 300
const SETTLES_MS = 2_000
/** Two that no page may have, one that pages may, one that the helper extension can't name, and one of Chromium's alone. */
const KEYS = ["ctrl+t", "ctrl+w", "ctrl+r", "F5", "ctrl+h"]

needTools()

let loads = 0
/** Every other document is of another site than the one before. */
const nextPage = () => `http://site-${Math.floor(++loads / 2) % 5}.localhost:${port}/?${loads}`
const server = createServer(({ url }, response) => {
  if (url === "/favicon.ico") return response.writeHead(404).end()
  response.setHeader("content-type", "text/html")
  response.end(`<h1>A page</h1><script>setTimeout(() => location.replace("${nextPage()}"), ${STAYS_MS})</script>`)
})
await once(server.listen(0, "127.0.0.1"), "listening")
const { port } = server.address() as AddressInfo

const screen = await openScreen()
const hasKeyboard = () =>
  screen.xdotool("getwindowfocus", "getwindowname").then(
    (name) => name.includes("Ferrune"),
    () => false,
  )

const main = await buildShell(join(import.meta.dirname, "keys", "counting-main.ts"))
const folder = mkdtempSync(join(tmpdir(), "ferrune-bench-"))

const count = async (keys: string): Promise<string> => {
  keepOnlyTab(folder, nextPage())
  const [counts, loadsBefore] = [{ ours: 0, chromium: 0 }, loads]
  const browser = spawn(process.execPath, [main], {
    stdio: ["ignore", "inherit", "inherit", "ipc"],
    env: { ...screen.env, VESK_PROFILE_DIR: folder },
  })
  const ended = once(browser, "exit")
  browser.on("message", (outcome: Outcome) => counts[outcome]++)
  while (browser.exitCode === null && !(await hasKeyboard()));
  await screen.xdotool("key", "--repeat", PRESSES, "--repeat-delay", PAUSE_MS, keys)
  await wait(SETTLES_MS)
  const closed = browser.kill() ? "" : ", the window closed"
  await ended
  return `${loads - loadsBefore} loads, our shortcut ran ${counts.ours} times, Chromium's ${counts.chromium}${closed}`
}

try {
  for (const keys of KEYS) console.log(`${PRESSES} × ${keys.padEnd(7)} ${await count(keys)}`)
} finally {
  screen.close()
  server.close().closeAllConnections()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
}
