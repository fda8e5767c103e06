import { rmdirSync, rmSync } from "node:fs"
import { dirname, join } from "node:path"

/** Removes the temporary folder that a killed process kept its socket in. One that holds anything else stays. */
export const removeSocketFolder = (socket: string, ...beside: ReadonlyArray<string>): void => {
  const folder = dirname(socket)
  try {
    for (const path of [socket, ...beside.map((name) => join(folder, name))]) rmSync(path, { force: true })
    rmdirSync(folder)
  } catch {
    // It is gone already, or isn't ours.
  }
}
