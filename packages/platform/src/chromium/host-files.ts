import { readdir, readFile } from "node:fs/promises"
import { stripTypeScriptTypes } from "node:module"
import { extname, join } from "node:path"

const FOLDER = join(import.meta.dirname, "../host/document")

/** Lets Chromium fetch all scripts at once instead of one import after the other. */
const preload = (names: ReadonlyArray<string>): string =>
  names.map((name) => `<link rel="modulepreload" href="/host/${name}" />`).join("")

/** The files of the host document by name, ready to be served: Chromium takes its scripts without their types. */
export const readHostFiles = async (): Promise<ReadonlyMap<string, string>> => {
  const names = (await readdir(FOLDER)).filter((name) => [".html", ".css", ".ts"].includes(extname(name)))
  const scripts = names.filter((name) => name.endsWith(".ts"))
  const files = names.map(async (name) => {
    const text = await readFile(join(FOLDER, name), "utf8")
    if (name.endsWith(".ts")) return [name, stripTypeScriptTypes(text)] as const
    return [name, text.replace("<script", `${preload(scripts)}<script`)] as const
  })
  return new Map(await Promise.all(files))
}
