import { randomBytes, randomUUID } from "node:crypto"
import { mkdir, readdir, realpath, rm } from "node:fs/promises"
import { isAbsolute, join } from "node:path"
import { type ProfileId, usablePassphrase } from "@ferrune/protocol"
import { Schema } from "effect"
import { profileDir } from "../../core/profiles/profile-files.ts"
import { isInside } from "../../core/storage/recovery.ts"
import { configured, exists, HEADER, LOCAL, MAX_BYTES, read, VAULT, write } from "./files.ts"
import { DEVICE_ID } from "./items.ts"
import { Checkpoint, Entries, type Entry, type Replica } from "./journal.ts"
import { refuse } from "./problem.ts"
import { deriveKey, seal, unseal } from "./sealing.ts"
import type { KeyKeeper } from "./sync-host.ts"

const CHECK_TEXT = "VeskSync"
const SALT_BYTES = 16
const HEADER_LIMIT = 128
const REPLICA = ".vesk"
const MAX_OTHER_DEVICES = 127
const MAX_VAULT_BYTES = 4 * MAX_BYTES

const VaultSettings = Schema.Struct({
  directory: Schema.String,
  device: Schema.String.check(Schema.isPattern(DEVICE_ID)),
  salt: Schema.String,
  key: Schema.String,
})
type VaultSettings = typeof VaultSettings.Type

const jsonOf = <Value, Encoded>(schema: Schema.Codec<Value, Encoded>) => {
  const text = Schema.fromJsonString(schema)
  return { decode: Schema.decodeUnknownSync(text), encode: Schema.encodeSync(text) }
}

const settingsJson = jsonOf(VaultSettings)
const localJson = jsonOf(Schema.Struct({ wrapped: Schema.String, checkpoint: Schema.String }))
const replicaJson = jsonOf(Schema.Struct({ version: Schema.Literal(1), entries: Entries }))
const checkpointJson = jsonOf(Checkpoint)

const checkpointName = ({ device }: VaultSettings) => `${LOCAL}/${device}`

/** The vault as it was read, for one exchange. */
export interface ExchangeSession extends Replica {
  /** Writes only what differs from what was read. */
  readonly commit: (next: Checkpoint) => Promise<void>
}

const checkPath = async (root: string, directory: string): Promise<void> => {
  const own = await realpath(root)
  if (!isAbsolute(directory) || isInside(directory, own) || isInside(own, directory)) refuse("Use a separate folder")
}

const checkPlace = async (directory: string): Promise<void> => {
  if ((await realpath(directory)) !== directory) refuse("Folder moved")
}

const readHeader = async (directory: string) => {
  const header = await read(join(directory, HEADER), HEADER_LIMIT)
  return { salt: header.subarray(0, SALT_BYTES), check: header.subarray(SALT_BYTES) }
}

const checkHeader = async (settings: VaultSettings): Promise<void> => {
  const { salt, check } = await readHeader(settings.directory)
  if (salt.toString("base64") !== settings.salt || unseal(settings, HEADER, check) !== CHECK_TEXT) {
    refuse("Different sync folder")
  }
}

const readReplicas = async (settings: VaultSettings) => {
  const own = settings.device + REPLICA
  const names = (await readdir(settings.directory)).filter((name) => name.endsWith(REPLICA))
  if (names.filter((name) => name !== own).length > MAX_OTHER_DEVICES) refuse("Too many devices")
  const lists: Array<ReadonlyArray<Entry>> = []
  let published: string | undefined
  let othersBytes = 0
  for (const name of names) {
    if (!DEVICE_ID.test(name.slice(0, -REPLICA.length))) refuse("Unknown replica")
    const bytes = await read(join(settings.directory, name))
    if (name !== own) othersBytes += bytes.length
    if (othersBytes > MAX_VAULT_BYTES) refuse("Sync folder too large")
    const text = unseal(settings, name, bytes)
    lists.push(replicaJson.decode(text).entries)
    if (name === own) published = text
  }
  return { own, remote: lists.flat(), published, othersBytes }
}

const exchange = async (
  root: string,
  settings: VaultSettings,
  wrapped: string,
  previous: Checkpoint | undefined,
): Promise<ExchangeSession> => {
  await checkPath(root, settings.directory)
  await checkPlace(settings.directory)
  await checkHeader(settings)
  const { own, remote, published, othersBytes } = await readReplicas(settings)

  const commit = async (next: Checkpoint) => {
    const text = replicaJson.encode({ version: 1, entries: next.entries })
    const replica = seal(settings, own, text)
    if (replica.length > MAX_BYTES || othersBytes + replica.length > MAX_VAULT_BYTES) refuse("Replica too large")
    const kept = checkpointJson.encode(next)
    if (previous === undefined || kept !== checkpointJson.encode(previous)) {
      const checkpoint = seal(settings, checkpointName(settings), kept).toString("base64")
      await write(join(root, LOCAL), Buffer.from(localJson.encode({ wrapped, checkpoint })))
    }
    if (text !== published) await write(join(settings.directory, own), replica)
  }

  return { previous, remote, commit }
}

/** Creates the vault in `parent`, or joins the one that is there. */
export const connect = async (
  root: string,
  keeper: KeyKeeper,
  parent: string,
  passphrase: string,
  create: boolean,
): Promise<ExchangeSession> => {
  if (!usablePassphrase(passphrase) || (await configured(root))) refuse("Invalid setup")
  const directory = join(await realpath(parent), VAULT)
  await checkPath(root, directory)
  if (!create) await checkPlace(directory)
  const salt = create ? randomBytes(SALT_BYTES) : (await readHeader(directory)).salt
  const settings = { directory, device: randomUUID(), ...(await deriveKey(passphrase, salt)) }
  const wrapped = Buffer.from(await keeper.protect(settingsJson.encode(settings))).toString("base64")
  if (create) {
    await mkdir(directory, { mode: 0o700 })
    await write(join(directory, HEADER), Buffer.concat([salt, seal(settings, HEADER, CHECK_TEXT)]))
  }
  return exchange(root, settings, wrapped, undefined)
}

export const resume = async (root: string, keeper: KeyKeeper): Promise<ExchangeSession> => {
  const { wrapped, checkpoint } = localJson.decode((await read(join(root, LOCAL))).toString())
  const settings = settingsJson.decode(await keeper.unlock(Buffer.from(wrapped, "base64")))
  const previous = checkpointJson.decode(unseal(settings, checkpointName(settings), Buffer.from(checkpoint, "base64")))
  return exchange(root, settings, wrapped, previous)
}

/** The vault stays as it is, with this device's replica. */
export const disconnect = (root: string): Promise<void> => rm(join(root, LOCAL), { force: true })

/** Else another device could bring the files of a forgotten profile to life, or have them overwritten. */
export const ensureNewProfile = async (root: string, id: ProfileId): Promise<void> => {
  if (await exists(profileDir(root, id))) refuse("Profile already on disk")
}
