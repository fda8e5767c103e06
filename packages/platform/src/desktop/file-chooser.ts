import { execFile } from "node:child_process"
import { promisify } from "node:util"
import type { NativeWindow } from "../window/window.ts"

const run = promisify(execFile)

/** Lets the user choose a file; `extensions` are written without their point. */
export const chooseFile = async (
  { host }: NativeWindow,
  extensions: ReadonlyArray<string> = [],
): Promise<string | undefined> => {
  if (!host || host.isClosed) return undefined
  try {
    const accept = extensions.map((extension) => `.${extension}`).join()
    const objectId = await host.reach("files.choose", { accept }, { timeout: 0 })
    if (objectId === undefined) return undefined
    return (await host.session.send("DOM.getFileInfo", { objectId })).path
  } catch (cause) {
    if (!host.isClosed) console.error("A file could not be chosen", cause)
    return undefined
  }
}

/** Programs that choose a folder, with what comes before and after the title. */
const FOLDER_CHOOSERS = [
  { program: "zenity", before: ["--file-selection", "--directory", "--title"], after: [] },
  { program: "kdialog", before: ["--title"], after: ["--getexistingdirectory"] },
]

/** Chromium has no chooser that tells where a folder lies. Fails without one of the desktop's own. */
export const chooseFolder = async (title: string, signal: AbortSignal): Promise<string | undefined> => {
  for (const { program, before, after } of FOLDER_CHOOSERS) {
    try {
      const { stdout } = await run(program, [...before, title, ...after], { signal })
      return stdout.replace(/\n$/, "")
    } catch (cause) {
      if ((cause as NodeJS.ErrnoException).code !== "ENOENT") return undefined
    }
  }
  throw new Error("No program to choose a folder is installed")
}
