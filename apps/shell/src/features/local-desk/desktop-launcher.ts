import { constants } from "node:fs"
import { access, mkdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { apps, quarnPilots } from "@ferrune/protocol"

const PLAIN_FOLDER = /^\/[\w ./-]*$/
const PACKAGES = [
  { name: "ferrune-browser", prefix: "ferrune-stable-site-" },
  { name: "ferrune-browser-beta", prefix: "ferrune-beta-site-" },
]

interface Entry {
  readonly title: string
  readonly detail: string
  /** What the browser is started with. */
  readonly argument: string
  /** Among the interface's files. */
  readonly icon: string
}

const entryOf = (id: string): Entry | undefined => {
  const pilot = quarnPilots.find((candidate) => `quarn-${candidate.id}` === id)
  if (pilot) {
    return {
      title: `${pilot.title} · hors ligne${pilot.id === "tools" ? "" : " (démo)"}`,
      detail: "Quarn Native",
      argument: `--ferrune-pilot=${pilot.id}`,
      icon: `quarn/${pilot.id}.png`,
    }
  }
  const app = apps.find(({ icon, url }) => icon === id && url !== "")
  return app && { title: app.title, detail: app.detail, argument: app.url, icon: `${app.icon}.svg` }
}

interface Installation {
  readonly launcher: string
  readonly files: string
  readonly prefix: string
}

const installationOf = (home: string, program: string): Installation => {
  const ofSystem = PACKAGES.find(({ name }) => program.startsWith(`/opt/${name}/`))
  if (ofSystem) {
    return { launcher: `/usr/bin/${ofSystem.name}`, files: `/opt/${ofSystem.name}`, prefix: ofSystem.prefix }
  }
  const optional = join(home, ".local", "opt")
  const channel = ["stable", "beta"].find((it) => program.startsWith(`${optional}/ferrune-browser-user-${it}/builds/`))
  const folder = join(optional, channel ? `ferrune-browser-user-${channel}` : "ferrune-browser-preview")
  return {
    launcher: join(folder, "launcher"),
    files: join(folder, "current"),
    prefix: channel ? `ferrune-user-${channel}-site-` : "ferrune-site-",
  }
}

const textOf = ({ title, detail, argument }: Entry, launcher: string, icon: string): string =>
  [
    "[Desktop Entry]",
    "Type=Application",
    `Name=Ferrune · ${title}`,
    `Comment=${detail}`,
    // A per cent sign begins a field of the desktop's own.
    `Exec="${launcher}" --ozone-platform=x11 "${argument.replaceAll("%", "%%")}"`,
    `Icon=${icon}`,
    "Terminal=false",
    "Categories=Office;",
    "",
  ].join("\n")

/** Puts one of the maker's apps or offline pages into the desktop's menu, and never replaces what is there. */
export const installApplication = async (
  id: string,
  home: string,
  program: string,
  platform: NodeJS.Platform = process.platform,
): Promise<string> => {
  const entry = entryOf(id)
  if (entry === undefined || platform !== "linux" || !PLAIN_FOLDER.test(home)) {
    throw new Error("Unsupported catalogue entry")
  }
  const { launcher, files, prefix } = installationOf(home, program)
  const icon = join(files, "apps", "ui", "dist", "ferrune", entry.icon)
  await Promise.all([access(launcher, constants.X_OK), access(icon)])
  const folder = join(home, ".local", "share", "applications")
  await mkdir(folder, { recursive: true })
  const file = join(folder, `${prefix}${id}.desktop`)
  const text = textOf(entry, launcher, icon)
  if ((await readFile(file, "utf8").catch(() => "")) === text) return `Déjà installé · ${entry.title}`
  await writeFile(file, text, { flag: "wx", mode: 0o644 })
  return `Installé dans Applications · ${entry.title}`
}
