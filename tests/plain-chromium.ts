/*
 * Starts a headless Chromium on the given profile folder, speaks the DevTools protocol with it
 * over two extra pipes, and returns that connection with a quit function that resolves once the
 * process has exited.
 */
import { spawn } from "node:child_process"
import { once } from "node:events"
import type { Readable, Writable } from "node:stream"
import { findChromium } from "../packages/platform/src/chromium/starting/find.ts"
import { DevTools, PIPE_FLAG } from "../packages/platform/src/devtools.ts"

/** The installed Chromium as it comes, with a user of its own. */
export const startPlainChromium = (profiles: string, ...flags: ReadonlyArray<string>) => {
  // Without the two display variables the browser can't reach the desktop of whoever runs the
  // tests.
  const { DISPLAY: _, WAYLAND_DISPLAY: __, ...environment } = process.env
  const child = spawn(
    findChromium(),
    [
      PIPE_FLAG,
      "--headless=new",
      "--no-first-run",
      "--disable-background-networking",
      "--password-store=basic",
      `--user-data-dir=${profiles}`,
      ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
      ...flags,
    ],
    { stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"], env: environment },
  )
  // Chromium reads commands from descriptor 3 and writes answers to 4.
  const [, , , output, input] = child.stdio as unknown as [null, null, null, Writable, Readable]
  const devtools = new DevTools(input, output)
  return {
    devtools,
    quit: async () => {
      if (child.exitCode !== null) return
      // Listening starts before the command goes out, so a quick exit isn't missed.
      const ended = once(child, "exit")
      devtools.browser.send("Browser.close").catch(() => {})
      await ended
    },
  }
}
