import { randomBytes } from "node:crypto"
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { keepFile } from "./keep-file.ts"

/** What names the interface's app; as long as it stays, so does everything that the interface has stored. */
export interface Identity {
  readonly appId: string
  readonly host: string
}

/** It is kept twice: every page's cookies and storage belong to the app. */
const FILES = ["interface-app.json", "interface-app.json.bak"]
const ALPHABET = "abcdefghijklmnopqrstuvwxyz234567"
/** Marks the id of an app that is served by its developer instead of signed. */
const PROXY_SUFFIX = [0, 0, 2]

const createAppId = (): string => {
  const bytes = [...randomBytes(32), ...PROXY_SUFFIX]
  const bits = bytes.map((byte) => byte.toString(2).padStart(8, "0")).join("")
  return bits.replace(/.{5}/g, (five) => ALPHABET.charAt(Number.parseInt(five, 2)))
}

const isIdentity = (value: unknown): value is Identity => {
  const { appId, host } = (value ?? {}) as Record<string, unknown>
  return (
    typeof appId === "string" &&
    /^[a-z2-7]{56}$/.test(appId) &&
    typeof host === "string" &&
    /^ui-[0-9a-f]{16}\.localhost$/.test(host)
  )
}

const writeIdentity = (profileFolder: string, identity: Identity): void => {
  for (const name of FILES) keepFile(join(profileFolder, name), JSON.stringify(identity))
}

const identityIn = (path: string): Identity | undefined => {
  try {
    const kept: unknown = JSON.parse(readFileSync(path, "utf8"))
    return isIdentity(kept) ? kept : undefined
  } catch (cause) {
    if ((cause as NodeJS.ErrnoException).code !== "ENOENT") console.error(`${path} could not be read`, cause)
    return undefined
  }
}

const createIdentity = (): Identity => ({
  appId: createAppId(),
  host: `ui-${randomBytes(8).toString("hex")}.localhost`,
})

export const readIdentity = (profileFolder: string): Identity => {
  const identity = FILES.map((name) => identityIn(join(profileFolder, name))).find(Boolean) ?? createIdentity()
  writeIdentity(profileFolder, identity)
  return identity
}
