import { createHash, randomBytes } from "node:crypto"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { Schema } from "effect"

/** How programs find the browser: this record lies in the user-data folder. */
export const Discovery = Schema.Struct({
  socket: Schema.String,
  pid: Schema.Int,
  protocolVersion: Schema.Int,
})
export type Discovery = typeof Discovery.Type
export const DiscoveryJson = Schema.fromJsonString(Discovery)

export const discoveryFile = (profileDir: string): string => join(profileDir, "control.json")

/** The system refuses longer socket paths, some at 104 bytes. */
const MAX_SOCKET_PATH = 100
const LARGEST_PID = 4_194_304

const socketName = (pid: number): string => `vesk-${pid}.sock`
const digestOf = (profileDir: string): string => createHash("sha256").update(profileDir).digest("hex").slice(0, 16)

export const socketDir = (profileDir: string): string => {
  const folder = join(profileDir, "Control")
  const longest = Buffer.byteLength(join(folder, socketName(LARGEST_PID)))
  return longest <= MAX_SOCKET_PATH ? folder : join(tmpdir(), `vesk-${digestOf(profileDir)}`)
}

/** A named pipe on Windows, whose name nobody can guess; elsewhere a file. */
export const socketPath = (
  profileDir: string,
  pid: number,
  platform: string = process.platform,
  nonce: string = randomBytes(16).toString("hex"),
): string =>
  platform === "win32"
    ? `\\\\.\\pipe\\vesk-${digestOf(profileDir)}-${pid}-${nonce}`
    : join(socketDir(profileDir), socketName(pid))

/** The process that a socket's file belongs to. */
export const socketPid = (fileName: string): number | undefined => {
  const [, pid] = /^vesk-(\d+)\.sock$/.exec(fileName) ?? []
  return pid === undefined ? undefined : Number(pid)
}

export const OPEN_TO_OTHERS = "can be entered by other users"

interface FolderStatus {
  readonly isSymbolicLink: () => boolean
  readonly isDirectory: () => boolean
  readonly uid: number
  readonly mode: number
}

/** Why a socket in that folder would not be the user's alone. */
export const socketDirProblem = (status: FolderStatus, uid: number): string | undefined => {
  if (status.isSymbolicLink()) return "is a link"
  if (!status.isDirectory()) return "is not a directory"
  if (status.uid !== uid) return "belongs to another user"
  return (status.mode & 0o777) === 0o700 ? undefined : OPEN_TO_OTHERS
}
