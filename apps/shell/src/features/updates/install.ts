import { spawn } from "node:child_process"
import { chmodSync, copyFileSync, renameSync, rmSync } from "node:fs"
import type { UpdateRoute } from "./update-rules.ts"

const runApart = (program: string, ...args: ReadonlyArray<string>) =>
  spawn(program, args, { detached: true, stdio: "ignore" }).unref()

/** Puts the new program where the old one lies, whole or not at all. */
const replaceProgram = (path: string, program: string) => {
  const beside = `${program}.new`
  try {
    copyFileSync(path, beside)
    chmodSync(beside, 0o755)
    renameSync(beside, program)
  } catch (cause) {
    rmSync(beside, { force: true })
    throw cause
  }
}

/** Installs a checked build while the browser ends, and starts it. */
export const installBuild = ({ _tag }: UpdateRoute, path: string, program: string): void => {
  if (_tag === "AppImage") {
    replaceProgram(path, program)
    runApart(program)
  }
  if (_tag === "Deb") runApart("/bin/sh", "-c", 'pkexec dpkg -i "$0" && exec "$1"', path, program)
  if (_tag === "Nsis") runApart(path, "--updated", "/S", "--force-run")
}
