import { spawn } from "node:child_process"

/** Names the application to docks and taskbars; its desktop entry and its windows carry the same name. */
const ENTRY = "application://ferrune-browser.desktop"
const INTERVAL_MS = 500

let wanted: string | undefined
let timer: NodeJS.Timeout | undefined

const tell = (properties: string): void => {
  const signal = ["--object-path", "/com/ferrune/browser", "--signal", "com.canonical.Unity.LauncherEntry.Update"]
  const child = spawn("gdbus", ["emit", "--session", ...signal, ENTRY, properties], { stdio: "ignore" })
  // A desktop without this program shows no progress either.
  child.on("error", () => {}).unref()
}

const tellWanted = (): void => {
  timer = undefined
  if (wanted === undefined) return
  tell(wanted)
  wanted = undefined
  timer = setTimeout(tellWanted, INTERVAL_MS).unref()
}

/** Most Linux docks know no busy bar: they show a full one. */
export const showProgress = (progress: number | "Indeterminate" | null): void => {
  if (!process.env.DBUS_SESSION_BUS_ADDRESS) return
  const share = typeof progress === "number" ? Math.min(1, Math.max(0, progress)) : 1
  wanted = `{'progress': <${share.toFixed(3)}>, 'progress-visible': <${progress !== null}>}`
  if (timer === undefined) tellWanted()
}
