import { execFile, spawn, spawnSync } from "node:child_process"
import { once } from "node:events"
import { promisify } from "node:util"

const TOOLS = ["Xvfb", "openbox", "xdotool"]

export const missingTools = (...others: ReadonlyArray<string>): ReadonlyArray<string> =>
  [...TOOLS, ...others].filter((tool) => spawnSync("which", [tool]).status !== 0)

/** Ends the measurement where there is no way to press keys of the system. */
export const needTools = (): void => {
  const missing = missingTools()
  if (missing.length === 0) return
  console.log(`Not measured: this needs ${missing.join(", ")}.`)
  process.exit()
}

export interface Screen {
  /** For programs that are to be seen there. */
  readonly env: NodeJS.ProcessEnv
  readonly xdotool: (...args: ReadonlyArray<string | number>) => Promise<string>
  readonly close: () => void
}

/** A display of its own, with a keyboard. */
export const openScreen = async (): Promise<Screen> => {
  const display = spawn("Xvfb", ["-displayfd", "1", "-screen", "0", "1600x1000x24"], {
    stdio: ["ignore", "pipe", "ignore"],
  })
  const [number] = await once(display.stdout, "data")
  const env = { ...process.env, DISPLAY: `:${Number(number)}`, WAYLAND_DISPLAY: "" }
  const manager = spawn("openbox", { env, stdio: "ignore" })
  return {
    env,
    xdotool: async (...args) => (await promisify(execFile)("xdotool", args.map(String), { env })).stdout,
    close: () => {
      manager.kill()
      display.kill()
    },
  }
}
