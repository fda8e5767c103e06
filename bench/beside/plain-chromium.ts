import { spawn } from "node:child_process"
import { once } from "node:events"
import type { Readable, Writable } from "node:stream"
import { findChromium } from "../../packages/platform/src/chromium/starting/find.ts"
import { DevTools, type DevToolsSession, PIPE_FLAG } from "../../packages/platform/src/devtools.ts"
import { type Contender, FIRST_DRAWING, KEY_EVENTS } from "./contender.ts"

export const hasDisplay = Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

/** Of what Ferrune turns off, it is spared whatever would go to the network. */
const FLAGS = [
  PIPE_FLAG,
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-sync",
  "--disable-breakpad",
  "--window-size=1448,908",
  ...(hasDisplay ? [] : ["--headless=new", "--screen-info={1920x1080}"]),
  ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
]

/** Chromium with its own windows and tabs. Nothing is attached to its pages while they open or are switched to. */
export const plainChromium: Contender = {
  name: "Chromium",
  start: (folder, url, extensions = []) => {
    const flags = [...FLAGS, ...(extensions.length > 0 ? ["--enable-unsafe-extension-debugging"] : [])]
    const child = spawn(findChromium(), [...flags, `--user-data-dir=${folder}`, url], {
      stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
    })
    const devtools = new DevTools(child.stdio[4] as Readable, child.stdio[3] as Writable)
    const { browser } = devtools
    for (const path of extensions) void browser.send("Extensions.loadUnpacked", { path }, { timeout: 60_000 })
    const sessions = new Map<string, Promise<DevToolsSession>>()
    const sessionOf = (tab: string) => sessions.get(tab) ?? sessions.set(tab, devtools.attach(tab)).get(tab)!
    return {
      processId: child.pid ?? 0,
      drawnAt: async () => {
        const { targetInfos } = await browser.send("Target.getTargets")
        const page = await sessionOf(targetInfos.find((target) => target.url === url)?.targetId ?? "")
        return (await page.send("Runtime.evaluate", { expression: FIRST_DRAWING, awaitPromise: true })).result.value
      },
      open: async (url) => (await browser.send("Target.createTarget", { url })).targetId,
      close: async (targetId) => void (await browser.send("Target.closeTarget", { targetId })),
      show: (targetId) => browser.send("Target.activateTarget", { targetId }),
      type: async (tab) => {
        for (const event of KEY_EVENTS) await (await sessionOf(tab)).send("Input.dispatchKeyEvent", event)
      },
      quit: async () => {
        const ended = once(child, "exit")
        browser.send("Browser.close").catch(() => child.kill())
        await ended
      },
    }
  },
}
