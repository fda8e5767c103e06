import { spawn } from "node:child_process"
import { once } from "node:events"
import { mkdirSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { buildShell } from "../../apps/shell/build.ts"
import type { Contender } from "./contender.ts"
import type { Order } from "./orders.ts"

const main = await buildShell(join(import.meta.dirname, "ferrune-main.ts"))

const keepOnlyTab = (folder: string, url: string): void => {
  mkdirSync(folder, { recursive: true })
  rmSync(join(folder, "sidebar.json.bak"), { force: true })
  const tab = { url, zone: "Today", title: "First", lastShown: Date.now(), active: true }
  writeFileSync(join(folder, "sidebar.json"), JSON.stringify([tab]))
}

/** The whole browser: main process, interface and Chromium. */
export const ferrune: Contender = {
  name: "Ferrune",
  start: (folder, url) => {
    keepOnlyTab(folder, url)
    const child = spawn(process.execPath, [...process.execArgv, main], {
      stdio: ["ignore", "inherit", "inherit", "ipc"],
      env: { ...process.env, VESK_PROFILE_DIR: folder, NODE_COMPILE_CACHE: join(folder, "compiled") },
    })
    const ready = once(child, "message")
    const ask = async <Answer>(order: Order): Promise<Answer> => {
      await ready
      child.send(order)
      const [{ value, error }] = await once(child, "message")
      if (error !== undefined) throw new Error(error)
      return value
    }
    return {
      processId: child.pid ?? 0,
      drawnAt: () => ask({ _tag: "DrawnAt" }),
      open: (url) => ask({ _tag: "Open", url }),
      show: (tab) => ask({ _tag: "Show", tab }),
      type: (tab) => ask({ _tag: "Type", tab }),
      quit: async () => {
        child.kill()
        await once(child, "exit")
      },
    }
  },
}
