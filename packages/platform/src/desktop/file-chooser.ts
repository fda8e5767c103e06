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

/** The arguments of each program that may be there. */
type Choosers = Readonly<Record<"zenity" | "kdialog", ReadonlyArray<string>>>

/** Chromium has no chooser that tells where a folder or a new file lies. Fails without one of the desktop's own. */
const chooseOutside = async (choosers: Choosers, signal: AbortSignal): Promise<string | undefined> => {
  for (const [program, args] of Object.entries(choosers)) {
    try {
      const { stdout } = await run(program, args, { signal })
      return stdout.replace(/\n$/, "")
    } catch (cause) {
      if ((cause as NodeJS.ErrnoException).code !== "ENOENT") return undefined
    }
  }
  throw new Error("No program to choose a folder or a new file is installed")
}

export const chooseFolder = (title: string, signal: AbortSignal): Promise<string | undefined> =>
  chooseOutside(
    {
      zenity: ["--file-selection", "--directory", "--title", title],
      kdialog: ["--title", title, "--getexistingdirectory"],
    },
    signal,
  )

/** Lets the user say where a new file goes; `path` is the proposal. */
export const chooseNewFile = (
  title: string,
  path: string,
  { name, extensions }: { readonly name: string; readonly extensions: ReadonlyArray<string> },
  signal: AbortSignal,
): Promise<string | undefined> => {
  const patterns = extensions.map((extension) => `*.${extension}`).join(" ")
  return chooseOutside(
    {
      zenity: [
        "--file-selection",
        "--save",
        "--title",
        title,
        "--filename",
        path,
        `--file-filter=${name} | ${patterns}`,
      ],
      kdialog: ["--title", title, "--getsavefilename", path, `${name} (${patterns})`],
    },
    signal,
  )
}
