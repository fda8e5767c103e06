import { extname, parse } from "node:path"
import { withoutHidden } from "@ferrune/platform/shared/foreign-text.ts"

/** What file systems allow, less the room for a number. */
const MAX_NAME_BYTES = 255 - " (99999)".length

const RISKY_EXTENSIONS = new Set([
  ".dmg",
  ".pkg",
  ".mpkg",
  ".app",
  ".command",
  ".sh",
  ".zsh",
  ".bash",
  ".scpt",
  ".applescript",
  ".terminal",
  ".workflow",
  ".exe",
  ".msi",
  ".msix",
  ".bat",
  ".cmd",
  ".ps1",
  ".vbs",
  ".js",
  ".jse",
  ".jar",
  ".com",
  ".scr",
  ".lnk",
  ".reg",
  ".deb",
  ".rpm",
  ".appimage",
  ".run",
  // Some desktops run what stands in one as soon as it is opened.
  ".desktop",
  ".flatpakref",
  ".snap",
  ".jnlp",
  ".csh",
  ".ksh",
  ".fish",
  ".hta",
  ".vbe",
  ".wsf",
  ".wsh",
  ".msc",
  ".cpl",
  ".pif",
])

/** Files that can run programs. Some systems drop dots and spaces at the end of a name. */
export const isRisky = (name: string): boolean =>
  RISKY_EXTENSIONS.has(extname(name.replace(/[. ]+$/, "")).toLowerCase())

const cut = (text: string, bytes: number) =>
  // As a stream, the decoder leaves out a character that was cut in two.
  new TextDecoder().decode(Buffer.from(text).subarray(0, bytes), { stream: true })

const fitted = (name: string) => {
  const { name: stem, ext } = parse(name)
  const room = MAX_NAME_BYTES - Buffer.byteLength(ext)
  return room > 0 ? cut(stem, room) + ext : cut(name, MAX_NAME_BYTES)
}

/**
 * The name that a server suggests, made safe to use in the downloads folder. Marks that turn the reading order would have
 * "invoice_fdp.exe" read as "invoice_exe.pdf".
 */
export const fileNameOf = (suggested: string): string => {
  const name = fitted(
    withoutHidden(suggested)
      .replace(/[\t\n]/g, "")
      .split(/[/\\]/)
      .at(-1)!,
  )
  return /^[. ]*$/.test(name) ? "download" : name
}
