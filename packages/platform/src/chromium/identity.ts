import { randomBytes } from "node:crypto"
import { readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"

/** What names the interface's app; as long as it stays, so does everything that the interface has stored. */
export interface Identity {
  readonly appId: string
  readonly host: string
  readonly installed: boolean
}

const FILE = "interface-app.json"
const ALPHABET = "abcdefghijklmnopqrstuvwxyz234567"
/** Marks the id of an app that is served by its developer instead of signed. */
const PROXY_SUFFIX = [0, 0, 2]

const createAppId = (): string => {
  const bytes = [...randomBytes(32), ...PROXY_SUFFIX]
  const bits = bytes.map((byte) => byte.toString(2).padStart(8, "0")).join("")
  return bits.replace(/.{5}/g, (five) => ALPHABET.charAt(Number.parseInt(five, 2)))
}

const isIdentity = (value: unknown): value is Identity => {
  const { appId, host, installed } = (value ?? {}) as Record<string, unknown>
  return (
    typeof appId === "string" &&
    /^[a-z2-7]{56}$/.test(appId) &&
    typeof host === "string" &&
    /^ui-[0-9a-f]{16}\.localhost$/.test(host) &&
    typeof installed === "boolean"
  )
}

export const writeIdentity = (profileFolder: string, identity: Identity): void =>
  writeFileSync(join(profileFolder, FILE), JSON.stringify(identity), { mode: 0o600 })

export const readIdentity = (profileFolder: string): Identity => {
  try {
    const kept: unknown = JSON.parse(readFileSync(join(profileFolder, FILE), "utf8"))
    if (isIdentity(kept)) return kept
  } catch (cause) {
    if ((cause as NodeJS.ErrnoException).code !== "ENOENT")
      console.error("The interface's identity is unreadable", cause)
  }
  const fresh = { appId: createAppId(), host: `ui-${randomBytes(8).toString("hex")}.localhost`, installed: false }
  writeIdentity(profileFolder, fresh)
  return fresh
}
