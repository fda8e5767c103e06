// Makes sure that everything a run needs is there. Runs on any Node.js from 18 on, so no packages and no TypeScript here.
import { spawnSync } from "node:child_process"
import { accessSync, constants, existsSync, readFileSync, realpathSync, statSync, writeFileSync } from "node:fs"
import { delimiter, dirname, join } from "node:path"
import { fileURLToPath } from "node:url"

export const root = dirname(dirname(fileURLToPath(import.meta.url)))
export const node = join(root, "node_modules", "node", "bin", process.platform === "win32" ? "node.exe" : "node")

export const main = join(root, "apps", "shell", "dist", "main", "main.js")

const OLDEST_CHROMIUM = 152
const LONGEST_SCRIPT_BYTES = 64 * 1024

/** A browser that runs from this folder loads most of its parts only when they are used. */
export class FilesInUse extends Error {
  message = "Quit Ferrune first: it still needs the files here that have to be replaced."
}

/** Looks at what runs, as a file that says so would outlast a crash. */
export const expectUnused = () => {
  const { stdout } = spawnSync("ps", ["-Awwo", "args="], { encoding: "utf8" })
  const isBrowser = (command) => command.startsWith(node) && command.includes(main)
  if (stdout?.split("\n").some(isBrowser)) throw new FilesInUse()
}

/** Runs a program that replaces files here. */
export const replaceFiles = (program, args, failure) => {
  const { status, stderr } = spawnSync(program, args, {
    cwd: root,
    stdio: ["ignore", "ignore", "pipe"],
    encoding: "utf8",
    shell: program.endsWith(".cmd"),
  })
  if (status !== 0) throw new Error(`${stderr ?? ""}${failure}`)
  process.stderr.write(stderr)
}

const installed = join(root, "node_modules", ".installed-lock.json")

export const installPackages = () => {
  const lock = readFileSync(join(root, "package-lock.json"), "utf8")
  const areThere = existsSync(node) && existsSync(installed)
  if (areThere && readFileSync(installed, "utf8") === lock) return
  if (areThere) expectUnused()
  console.log("Installing the packages of package-lock.json …")
  const npm = process.platform === "win32" ? "npm.cmd" : "npm"
  const failure = "The packages could not be installed: “npm ci” in this folder says why."
  replaceFiles(npm, ["ci", "--include=dev", "--no-fund", "--no-audit"], failure)
  writeFileSync(installed, lock)
}

const isProgram = (path) => {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}

const NAMES = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome"]

const usualPlaces = () => {
  if (process.platform === "darwin")
    return ["", process.env.HOME ?? ""].flatMap((home) => [
      `${home}/Applications/Chromium.app/Contents/MacOS/Chromium`,
      `${home}/Applications/Google Chrome.app/Contents/MacOS/Google Chrome`,
    ])
  if (process.platform === "win32")
    return [process.env.LOCALAPPDATA, process.env.PROGRAMFILES, process.env["PROGRAMFILES(X86)"]]
      .filter(Boolean)
      .flatMap((folder) => [
        join(folder, "Chromium", "Application", "chrome.exe"),
        join(folder, "Google", "Chrome", "Application", "chrome.exe"),
      ])
  return ["/opt/google/chrome/chrome", "/snap/bin/chromium", "/var/lib/flatpak/exports/bin/org.chromium.Chromium"]
}

const folders = () => (process.env.PATH ?? "").split(delimiter).filter(Boolean)

const onPath = () =>
  folders().flatMap((folder) => NAMES.map((name) => join(folder, process.platform === "win32" ? `${name}.exe` : name)))

const versionOf = (program) => {
  // Chrome on Windows opens a window instead of printing its version, which names a folder beside the program.
  if (process.platform === "win32") return OLDEST_CHROMIUM
  const { stdout } = spawnSync(program, ["--version"], { encoding: "utf8", timeout: 20_000 })
  return Number(/(\d+)\.\d+\.\d+/.exec(stdout ?? "")?.[1] ?? 0)
}

/** Snaps and flatpaks can't read hidden folders, and so neither the browser's data. On Ubuntu a script starts one. */
const isConfined = (program) => {
  const script = statSync(program).size < LONGEST_SCRIPT_BYTES ? readFileSync(program, "latin1") : ""
  return /\/(snap|flatpak)\b/.test(`${realpathSync(program)}\n${script}`)
}

const remembered = join(root, "node_modules", ".chromium")

const programs = () => [...new Set([...onPath(), ...usualPlaces()])].filter(isProgram)

const findChromium = () => {
  const chosen = process.env.FERRUNE_CHROMIUM
  if (chosen) {
    if (isProgram(chosen)) return chosen
    throw new Error(`FERRUNE_CHROMIUM names ${chosen}, which is not a program.`)
  }
  const known = existsSync(remembered) ? readFileSync(remembered, "utf8") : ""
  if (known && isProgram(known) && !isConfined(known)) return known
  const found = programs().find((program) => !isConfined(program) && versionOf(program) >= OLDEST_CHROMIUM)
  if (found) writeFileSync(remembered, found)
  return found
}

const install = (what, ...packages) => {
  if (process.platform !== "linux" || process.getuid?.() !== 0 || !isProgram("/usr/bin/apt-get")) return
  console.log(`Installing ${what} …`)
  const apt = (...args) =>
    // A machine that has just started is often busy with its own updates.
    spawnSync("apt-get", ["-o", "DPkg::Lock::Timeout=300", ...args], {
      stdio: ["ignore", "ignore", "inherit"],
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    })
  apt("update", "-qq")
  apt("install", "-y", "-qq", "--no-install-recommends", ...packages)
}

/** The path of Chromium, which is installed where that is possible. */
export const getChromium = () => {
  const found = findChromium()
  if (found) return found
  // With GTK 4 Chromium leaves the window's buttons to the browser.
  install("Chromium", "chromium", "libgtk-4-1", "fonts-liberation", "hunspell", "hunspell-en-us")
  const fresh = findChromium()
  if (fresh) return fresh
  const confined = programs().find(isConfined)
  throw new Error(
    confined
      ? `${confined} is a snap or flatpak, which can't read the browser's data. Install Google Chrome or a Chromium that is neither.`
      : `Ferrune Browser needs Chromium or Chrome ${OLDEST_CHROMIUM} or newer: install it, or name it in FERRUNE_CHROMIUM.`,
  )
}

/** What tests use beside Chromium, and the packages that it comes in. */
const TOOLS = {
  Xvfb: ["xvfb"],
  openbox: ["openbox"],
  xdotool: ["xdotool"],
  "dbus-daemon": ["dbus"],
  hunspell: ["hunspell", "hunspell-en-us"],
  "xdg-settings": ["xdg-utils"],
  python3: ["python3"],
}

const missingTools = () =>
  Object.keys(TOOLS).filter((tool) => !folders().some((folder) => isProgram(join(folder, tool))))

/** The tools that are still missing once they have been installed where that is possible. */
export const getTools = () => {
  const missing = missingTools()
  if (missing.length > 0) install(missing.join(", "), ...missing.flatMap((tool) => TOOLS[tool]))
  return missingTools()
}

/** The path of Chromium, once everything is in place. */
export const setUp = () => {
  installPackages()
  return getChromium()
}

/** A single start with “sudo” leaves files here that its user can't replace. */
const explain = ({ message }) => {
  const refused = /EACCES.*? '(.+?)'/.exec(message)?.[1]
  if (!refused?.startsWith(root)) return message
  const folder = dirname(refused)
  const { uid } = statSync(folder)
  return `${folder} belongs to ${uid === 0 ? "root" : `user ${uid}`}. This makes it yours:\nsudo chown -R "$USER" "${root}"`
}

/** Runs a step and ends this process with its status when it fails. */
export const orExplain = (step) => {
  try {
    return step()
  } catch (error) {
    console.error(explain(error))
    process.exit(1)
  }
}
