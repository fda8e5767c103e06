import { existsSync, mkdirSync, readFileSync, readlinkSync, rmSync } from "node:fs"
import { dirname, join } from "node:path"
import type { Protocol } from "devtools-protocol"
import type { DevToolsSession } from "../../devtools.ts"
import { keepFile } from "../keep-file.ts"
import { userFolders } from "./user-folders.ts"

/** Widevine plays protected content. It comes beside Chromium's program, or Chromium fetches it into its user's folder. */

const FOLDER = "WidevineCdm"
/** Names the folder of a fetched one. Chromium reads it as it starts, also when it is told to update nothing. */
const HINT = join(FOLDER, "latest-component-updated-widevine-cdm")

const holdsComponent = (folder: string): boolean => existsSync(join(folder, "manifest.json"))

const fetchedInto = (userFolder: string): string | undefined => {
  try {
    const { Path } = JSON.parse(readFileSync(join(userFolder, HINT), "utf8")) as { Path: string }
    return holdsComponent(Path) ? Path : undefined
  } catch {
    // There is none, or Chromium couldn't use it either.
    return undefined
  }
}

/** Ours fetches nothing, and uses what the user's own Chromium has. */
export const shareWidevine = (profileFolder: string): void => {
  const Path = userFolders().map(fetchedInto).find(Boolean)
  try {
    if (Path === undefined) rmSync(join(profileFolder, HINT), { force: true })
    else {
      mkdirSync(join(profileFolder, FOLDER), { recursive: true, mode: 0o700 })
      keepFile(join(profileFolder, HINT), JSON.stringify({ Path }))
    }
  } catch (cause) {
    console.error("Widevine could not be shared with Chromium", cause)
  }
}

/** What is started is mostly a script: only the process knows where the program lies. */
const broughtBy = (processId: number | undefined): string | undefined => {
  try {
    const folder = join(dirname(readlinkSync(`/proc/${processId}/exe`)), FOLDER)
    return holdsComponent(folder) ? folder : undefined
  } catch {
    return undefined
  }
}

/** The folder of the component that a running Chromium was offered. */
export const findWidevine = (chromium: { profileFolder: string; processId: number | undefined }): string | undefined =>
  fetchedInto(chromium.profileFolder) ?? broughtBy(chromium.processId)

const ASK_FOR_ACCESS = `navigator.requestMediaKeySystemAccess("com.widevine.alpha", [{
  audioCapabilities: [{ contentType: 'audio/webm; codecs="opus"', robustness: "SW_SECURE_CRYPTO" }],
}])`

/** Fails unless Chromium offers the component to this document. */
export const tryWidevine = async (document: DevToolsSession): Promise<void> => {
  const asking = { expression: ASK_FOR_ACCESS, awaitPromise: true }
  const { exceptionDetails } = await document.send<Protocol.Runtime.EvaluateResponse>("Runtime.evaluate", asking, {
    timeout: 60_000,
  })
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
}
