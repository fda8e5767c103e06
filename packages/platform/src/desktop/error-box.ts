/*
 * Shows an error in a box drawn by a program of the operating system and blocks until that program
 * ends. The text goes to the console first, which is all that remains where no program can be
 * started.
 */
import { spawnSync } from "node:child_process"

const ALERT = `on run {title, message}
  display alert title message message as critical
end run`

/**
 * The texts are read from the environment instead of being pasted into the script, so quotes or
 * dollar signs in them are not taken for PowerShell.
 */
const SHOW = `Add-Type -AssemblyName PresentationFramework
[System.Windows.MessageBox]::Show($env:FERRUNE_MESSAGE, $env:FERRUNE_TITLE, "OK", "Error")`

type Program = readonly [name: string, ...args: ReadonlyArray<string>]

const programsFor = (title: string, message: string): ReadonlyArray<Program> => {
  switch (process.platform) {
    case "darwin":
      return [["osascript", "-e", ALERT, title, message]]
    case "win32":
      return [["powershell.exe", "-NoProfile", "-NonInteractive", "-Command", SHOW]]
    default:
      if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return []
      return [
        ["zenity", "--error", "--no-markup", `--title=${title}`, `--text=${message}`],
        ["kdialog", "--title", title, "--error", message],
        ["xmessage", "-center", "-title", title, message],
      ]
  }
}

/** Tells of a failure without Chromium, which may be what failed, and waits until the user has closed the box. */
export const showErrorBox = (title: string, message: string): void => {
  console.error(`${title}\n${message}`)
  const env = { ...process.env, FERRUNE_TITLE: title, FERRUNE_MESSAGE: message }
  for (const [name, ...args] of programsFor(title, message)) {
    // `error` is set when a program could not be started, for example because it isn't installed;
    // only then is the next one tried.
    if (spawnSync(name, args, { stdio: "ignore", env }).error === undefined) return
  }
}
