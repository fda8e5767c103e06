import { spawn } from "node:child_process"
import { once } from "node:events"
import { cpSync } from "node:fs"
import { join } from "node:path"
import { buildShell } from "../../apps/shell/build.ts"
import type { Contender } from "./contender.ts"
import { keepOnlyTab } from "./only-tab.ts"
import type { Order } from "./orders.ts"

const main = await buildShell(join(import.meta.dirname, "ferrune-main.ts"))

/** The whole browser: main process, interface and Chromium. */
export const ferrune: Contender = {
  name: "Ferrune",
  start: (folder, url, extensions = []) => {
    keepOnlyTab(folder, url)
    for (const [at, source] of extensions.entries()) {
      const place = join(folder, "Extensions", "abcdefghijklmnop".charAt(at).repeat(32), "1.0")
      cpSync(source, place, { recursive: true })
    }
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
      close: (tab) => ask({ _tag: "Close", tab }),
      show: (tab) => ask({ _tag: "Show", tab }),
      type: (tab) => ask({ _tag: "Type", tab }),
      quit: async () => {
        child.kill()
        await once(child, "exit")
      },
    }
  },
}
