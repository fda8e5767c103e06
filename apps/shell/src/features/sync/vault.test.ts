import { cpSync, readdirSync, readFileSync, renameSync, rmSync, statSync, symlinkSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { expect, test } from "vitest"
import { dropboxFolder } from "./dropbox.ts"
import { configured } from "./files.ts"
import { reconcile } from "./journal.ts"
import { folders, keeper, PASSPHRASE, pin, uuid } from "./sync-fixture.ts"
import { connect, resume } from "./vault.ts"

const KEYS_TAKE_TIME = { timeout: 60_000 }

const createVault = async () => {
  const at = folders()
  const session = await connect(at("a"), keeper, at("shared"), PASSPHRASE, true)
  const checkpoint = { entries: reconcile(session, [pin(1)], 1000).entries, applied: [pin(1)] }
  await session.commit(checkpoint)
  const vault = at("shared/Vesk Sync")
  const replica = join(vault, readdirSync(vault).find((name) => name.endsWith(".vesk")) ?? "")
  return { at, vault, replica, checkpoint }
}

test("only the passphrase opens a vault, and an idle exchange writes nothing", KEYS_TAKE_TIME, async () => {
  const { at, vault, replica, checkpoint } = await createVault()
  const files = [replica, join(vault, "vault-v1"), join(at("a"), "sync-v1")]
  expect(statSync(files[1]!).size).toBe(52)
  for (const file of files) expect(readFileSync(file, "latin1")).not.toMatch(/example|horse/)

  await expect(connect(at("b"), keeper, at("shared"), "another passphrase", false)).rejects.toThrow("authenticate")
  await expect(connect(at("b"), keeper, at("shared"), PASSPHRASE, true)).rejects.toThrow("EEXIST")
  expect(await configured(at("b"))).toBe(false)
  expect((await connect(at("b"), keeper, at("shared"), PASSPHRASE, false)).remote).toEqual(checkpoint.entries)

  const before = files.map((file) => statSync(file).ino)
  const resumed = await resume(at("a"), keeper)
  expect(resumed.previous).toEqual(checkpoint)
  await resumed.commit(checkpoint)
  expect(files.map((file) => statSync(file).ino)).toEqual(before)
})

test("a vault that was tampered with is not read", KEYS_TAKE_TIME, async () => {
  const { at, vault, replica } = await createVault()
  const [whole, other] = [join(at("kept"), "vault"), join(vault, `${uuid(1)}.vesk`)]
  cpSync(vault, whole, { recursive: true })
  const moveBehindLink = () => {
    renameSync(vault, `${vault} 2`)
    symlinkSync(`${vault} 2`, vault)
  }
  const harms = {
    "Truncated sync file": () => writeFileSync(replica, "short"),
    "Unknown replica": () => cpSync(replica, join(vault, "copy.vesk")),
    authenticate: () => cpSync(replica, other),
    ELOOP: () => symlinkSync(replica, other),
    "Different sync folder": () => writeFileSync(join(vault, "vault-v1"), Buffer.alloc(52)),
    "Folder moved": moveBehindLink,
  }
  for (const [refusal, harm] of Object.entries(harms)) {
    harm()
    await expect(resume(at("a"), keeper)).rejects.toThrow(refusal)
    rmSync(vault, { recursive: true })
    cpSync(whole, vault, { recursive: true })
  }
  expect((await resume(at("a"), keeper)).remote).toHaveLength(1)
})

test("no vault is made with a weak passphrase, in the own folder, or without a key store", KEYS_TAKE_TIME, async () => {
  const at = folders()
  const keyless = { ...keeper, protect: () => Promise.reject(new Error("No keys")) }
  await expect(connect(at("a"), keeper, at("shared"), " abcdefghijk ", true)).rejects.toThrow("Invalid setup")
  await expect(connect(at("a"), keeper, at("a/inner"), PASSPHRASE, true)).rejects.toThrow("Use a separate folder")
  await expect(connect(at("a"), keyless, at("shared"), PASSPHRASE, true)).rejects.toThrow("No keys")
  expect([readdirSync(at("shared")), readdirSync(at("a/inner"))]).toEqual([[], []])
})

test("the Dropbox folder offers to create a vault, or to join a whole one", () => {
  const at = folders()
  const found = (platform: NodeJS.Platform = "linux") => dropboxFolder(at("home"), platform)
  expect(found()).toBeUndefined()
  const parent = at("home/Dropbox/Ferrune Browser")
  expect([found(), found("darwin")]).toEqual(Array(2).fill({ parent, mode: "Create" }))
  const vault = at("home/Dropbox/Ferrune Browser/Vesk Sync")
  expect(found()).toBeUndefined()
  writeFileSync(join(vault, "vault-v1"), "")
  const managed = at("home/Library/CloudStorage/Dropbox/Ferrune Browser")
  expect([found(), found("darwin")]).toEqual([
    { parent, mode: "Join" },
    { parent: managed, mode: "Create" },
  ])
})
