import { existsSync, mkdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { readProcess } from "../../processes.ts"
import { keepFile } from "../keep-file.ts"
import type { DesktopSettings } from "./desktop-settings.ts"

const LAYOUT = "Gtk/DecorationLayout"
const USUAL_DPI = 96 * 1024

/** "Net/ThemeName" is "gtk-theme-name" there, and "Xft/HintStyle" "gtk-xft-hintstyle". */
const nameInFile = (name: string): string => {
  const [group, own = ""] = name.split("/")
  if (group === "Xft") return `gtk-xft-${own.toLowerCase()}`
  return `gtk-${own.replace(/(?<=.)(?=[A-Z][a-z])/g, "-").toLowerCase()}`
}

const linesOf = (path: string): ReadonlyArray<string> =>
  existsSync(path)
    ? readFileSync(path, "utf8")
        .split("\n")
        .filter((line) => /^[\w-]+\s*=/.test(line))
    : []

/**
 * Chromium has GTK say which window buttons to draw over our documents, and in `settings.ini` we say: none. The user's other
 * GTK settings stay.
 */
export const writeGtkSettings = (from: string, to: string, desktop: DesktopSettings): void => {
  const told = [...desktop].map(([name, value]) => `${nameInFile(name)}=${value}`)
  for (const version of ["gtk-3.0", "gtk-4.0"]) {
    const lines = [...linesOf(join(from, version, "settings.ini")), ...told, "gtk-decoration-layout=:"]
    mkdirSync(join(to, version), { recursive: true })
    // Of two lines with the same name the last one counts.
    keepFile(join(to, version, "settings.ini"), `${["[Settings]", ...lines].join("\n")}\n`)
  }
}

/** What GTK 4 has itself. On X11 GTK 3 crashes with "wayland". */
const OWN_INPUT = /^(gtk-im-context-|wayland)/

/**
 * With GTK 4 an input method answers so late that letters typed fast change places, and its list of words lies far below them.
 * Of several names the first counts.
 */
const hasInputMethod = (desktop: DesktopSettings): boolean => {
  const named = `${process.env.GTK_IM_MODULE ?? ""}:${desktop.get("Gtk/IMModule") ?? ""}`
  const first = named.split(":").find((name) => name !== "")
  return first !== undefined && !OWN_INPUT.test(first)
}

const wantsGtk4 = (desktop: DesktopSettings): boolean => desktop.has(LAYOUT) && !hasInputMethod(desktop)

/**
 * A desktop that names the buttons itself outranks that file. GTK 4 can be told not to listen to the desktop, and then has to
 * be handed on how large everything is.
 */
export const withoutDesktop = (
  desktop: DesktopSettings,
): { readonly flags: ReadonlyArray<string>; readonly environment: NodeJS.ProcessEnv } => {
  if (!wantsGtk4(desktop)) return { flags: [], environment: {} }
  const scale = Number(process.env.GDK_SCALE || desktop.get("Gdk/WindowScalingFactor") || 1)
  const text = Number(desktop.get("Xft/DPI")) / USUAL_DPI
  return {
    flags: ["--gtk-version=4", `--force-device-scale-factor=${scale * text}`],
    environment: {
      GDK_SCALE: String(scale),
      // What GTK draws here is a dialog now and then: getting a graphics processor ready takes more memory than all the rest.
      GDK_DEBUG: "default-settings,gl-disable,vulkan-disable",
      GDK_DISABLE: "gl,vulkan",
    },
  }
}

/** Chromium takes GTK 3 where there is no other. */
export const checkGtk = (desktop: DesktopSettings, processId = 0): void => {
  if (!wantsGtk4(desktop) || !readProcess(processId, "maps").includes("/libgtk-3.")) return
  console.warn(
    "Without GTK 4 the desktop's window buttons lie over the browser's own. On Debian and Ubuntu “sudo apt install libgtk-4-1” brings it.",
  )
}
