/*
 * Builds a small icon theme, its parent theme and a MIME database in a temporary folder, then asks
 * for the icons of three paths. Each icon file holds its own name as content, so the bytes that
 * come back tell which one was picked.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterAll, expect, test, vi } from "vitest"
import { fileIcon } from "./file-icon.ts"

const folder = mkdtempSync(join(tmpdir(), "ferrune-icons-"))
const write = (path: string, text: string) => {
  mkdirSync(dirname(join(folder, path)), { recursive: true })
  writeFileSync(join(folder, path), text)
}

afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

test.runIf(process.platform === "linux")("a file has the icon of its kind, or of the next wider one", async () => {
  const sized = (size: number) => `[${size}/kinds]\nSize=${size}\nContext=MimeTypes\n`
  write("icons/Adwaita/index.theme", `[Icon Theme]\nInherits=parent\n${sized(16)}${sized(48)}[48/apps]\nSize=48\n`)
  write("icons/parent/index.theme", `[Icon Theme]\n${sized(64)}`)
  for (const icon of ["16/kinds/audio-x-generic", "48/kinds/audio-x-generic", "48/apps/application-pdf"])
    write(`icons/Adwaita/${icon}.png`, icon)
  for (const name of ["package-x-generic", "text-x-generic"]) write(`icons/parent/64/kinds/${name}.svg`, name)
  write("mime/globs2", "50:application/gzip:*.gz\n50:application/x-tar-gz:*.tar.gz\n50:audio/mpeg:*.mp3\n")
  write("mime/generic-icons", "application/x-tar-gz:package-x-generic\n")
  // Both variables point to the temporary folder, so types and themes installed on the machine
  // play no part.
  vi.stubEnv("XDG_DATA_HOME", folder)
  vi.stubEnv("XDG_DATA_DIRS", folder)
  vi.stubEnv("PATH", "")
  const iconOf = async (path: string) => Buffer.from((await fileIcon(path)) ?? "").toString()
  // Song.MP3 matches `*.mp3` once lowercased, has no icon of its own and takes the generic audio
  // one, at 48 rather than 16. The archive gets its name from generic-icons and its picture from
  // the parent theme. The last path has no known ending and counts as plain text.
  expect(await Promise.all(["/a/Song.MP3", "/a/b.tar.gz", "/a/notes"].map(iconOf))).toEqual([
    "48/kinds/audio-x-generic",
    "package-x-generic",
    "text-x-generic",
  ])
})
