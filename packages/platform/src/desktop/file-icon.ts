/*
 * Finds the icon that a Linux desktop would show for a path, judging by the file's name and never
 * opening the file. The name leads to a MIME type, the type to icon names from exact to general,
 * and these are looked for in the chosen theme, then in common ones, each followed by the themes
 * it inherits from. Databases, themes and icons that can't be read count as empty or absent, so
 * the search just moves on.
 */
import { execFile } from "node:child_process"
import { readFile } from "node:fs/promises"
import { homedir } from "node:os"
import { basename, join } from "node:path"
import { promisify } from "node:util"

/** What desktops call a large icon. */
const LARGE = 48
const THEME_TIMEOUT_MS = 1_000
/** What most desktops have, whichever theme they name. */
const COMMON_THEMES = ["Adwaita", "breeze", "hicolor"]

const run = promisify(execFile)

/**
 * In order of precedence, the user's own folder first. With `||`, a variable that is set but empty
 * counts as unset.
 */
const dataFolders = (): ReadonlyArray<string> => [
  process.env.XDG_DATA_HOME || join(homedir(), ".local/share"),
  ...(process.env.XDG_DATA_DIRS || "/usr/local/share:/usr/share").split(":"),
]

const readLines = async (path: string): Promise<ReadonlyArray<string>> =>
  (await readFile(path, "utf8").catch(() => "")).split("\n")

/**
 * Goes strictly one after another, so the order of the items decides and nothing is read after the
 * first hit.
 */
const firstOf = async <Item, Found>(
  items: Iterable<Item>,
  find: (item: Item) => Promise<Found | undefined>,
): Promise<Found | undefined> => {
  for (const item of items) {
    const found = await find(item)
    if (found !== undefined) return found
  }
  return undefined
}

/** By the longest ending that is known, so that `.tar.gz` comes before `.gz`. */
const typeOf = async (name: string, folder: string): Promise<string | undefined> => {
  const lines = await readLines(join(folder, "mime/globs2"))
  // A line reads weight, type and glob, as in `50:audio/mpeg:*.mp3`; the weight is ignored. Lines
  // with fewer fields get an empty glob and drop out.
  const kinds = lines
    .map((line) => line.split(":"))
    .filter(([, , glob = ""]) => glob.startsWith("*.") && name.endsWith(glob.slice(1)))
  return kinds.toSorted(([, , a = ""], [, , b = ""]) => b.length - a.length)[0]?.[1]
}

const namesFor = async (path: string): Promise<ReadonlyArray<string>> => {
  const folders = dataFolders()
  // The first folder that knows any ending of the name decides, even if a later one knows a longer
  // ending.
  const type = (await firstOf(folders, (folder) => typeOf(basename(path).toLowerCase(), folder))) ?? "text/plain"
  const isGeneric = (line: string) => line.startsWith(`${type}:`)
  const generic = await firstOf(folders, async (folder) =>
    (await readLines(join(folder, "mime/generic-icons"))).find(isGeneric),
  )
  const kind = `${type.split("/")[0]}-x-generic`
  // For `application/x-tar-gz` with the generic icon `package-x-generic`, this gives
  // application-x-tar-gz, package-x-generic, application-x-generic and text-x-generic.
  return [type.replace("/", "-"), generic?.slice(type.length + 1) ?? kind, kind, "text-x-generic"]
}

interface Theme {
  readonly inherits: ReadonlyArray<string>
  /** Those with icons of files, the most fitting first. */
  readonly folders: ReadonlyArray<string>
}

/**
 * The lowest result fits best: 48 gives 0, 64 gives 16 and 256 gives 208, while 32 gives 968. A
 * larger icon is thus preferred to one that must be scaled up.
 */
const misfit = (size: number): number => (size < LARGE ? 1_000 - size : size - LARGE)

const readTheme = async (folder: string): Promise<Theme> => {
  // Each piece begins with a section's name and its closing bracket. Text before the first bracket
  // is dropped, and the first section is taken as the head that names the parents.
  const [head = "", ...sections] = (await readFile(join(folder, "index.theme"), "utf8").catch(() => ""))
    .split(/^\[/m)
    .slice(1)
  const settingOf = (section: string, name: string) => new RegExp(`^${name}=(.*)$`, "m").exec(section)?.[1]?.trim()
  const folders = sections
    .filter((section) => settingOf(section, "Context") === "MimeTypes" && !settingOf(section, "Scale"))
    .map((section) => ({ name: section.slice(0, section.indexOf("]")), size: Number(settingOf(section, "Size")) }))
    .toSorted((a, b) => misfit(a.size) - misfit(b.size))
  return {
    inherits: settingOf(head, "Inherits")?.split(",") ?? [],
    folders: folders.map(({ name }) => join(folder, name)),
  }
}

const chosenTheme = async (): Promise<ReadonlyArray<string>> => {
  const asked = ["get", "org.gnome.desktop.interface", "icon-theme"]
  const answer = await run("gsettings", asked, { timeout: THEME_TIMEOUT_MS }).catch(() => undefined)
  // The name is printed in single quotes, which must go before it can be part of a path. A missing
  // program, a failure or a timeout leaves just the common themes.
  return answer === undefined ? [] : [answer.stdout.trim().replaceAll("'", "")]
}

/**
 * `seen` is shared by the whole search, so themes that inherit from each other in a circle come to
 * an end and none is searched twice.
 */
const iconIn = async (theme: string, names: ReadonlyArray<string>, seen: Set<string>): Promise<Buffer | undefined> => {
  if (seen.has(theme)) return undefined
  seen.add(theme)
  const themes = await Promise.all(dataFolders().map((folder) => readTheme(join(folder, "icons", theme))))
  // The name outranks the size: an exact icon in a poor size comes before a general one in the
  // best size.
  const candidates = names.flatMap((name) =>
    themes.flatMap(({ folders }) =>
      folders.flatMap((folder) => [".png", ".svg"].map((end) => join(folder, name + end))),
    ),
  )
  // Parents are asked only when this theme has none of the names, so a general icon here beats an
  // exact one there.
  return (
    (await firstOf(candidates, (path) => readFile(path).catch(() => undefined))) ??
    firstOf(
      themes.flatMap(({ inherits }) => inherits),
      (parent) => iconIn(parent, names, seen),
    )
  )
}

/** The picture with which the desktop shows files of this kind, or nothing where it has none. */
export const fileIcon = async (path: string): Promise<Uint8Array | undefined> => {
  if (process.platform !== "linux") return undefined
  const names = await namesFor(path)
  const seen = new Set<string>()
  return firstOf([...(await chosenTheme()), ...COMMON_THEMES], (theme) => iconIn(theme, names, seen))
}
