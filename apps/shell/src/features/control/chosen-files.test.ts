/*
 * Checks that a kept file still holds what was chosen after the original is deleted and a link to
 * another file takes its place, and that keeping it again is then refused. It works on the real
 * file system, with the upload folder in the temporary directory and, where it exists, in shared
 * memory, so that both linking and copying can be tried.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { basename, join } from "node:path"
import { Effect } from "effect"
import { expect, onTestFinished, test } from "vitest"
import { chooseFiles, makeFileKeeper } from "./chosen-files.ts"

const folderIn = (parent: string): string => {
  const folder = mkdtempSync(join(parent, "ferrune-chosen-"))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}
const OTHER_DISK = "/dev/shm"

test.each([tmpdir(), OTHER_DISK].filter(existsSync))(
  "files are kept as they were chosen, whatever comes in their place: in %s",
  async (disk) => {
    const from = folderIn(tmpdir())
    const [file, secret] = [join(from, "bill.txt"), join(from, "secret.txt")]
    writeFileSync(file, "Bill")
    writeFileSync(secret, "Secret")
    const keeper = makeFileKeeper(join(folderIn(disk), "Uploads"))
    const chosen = await Effect.runPromise(chooseFiles([file]))
    const [kept = ""] = await Effect.runPromise(keeper.keep(chosen))
    rmSync(file)
    symlinkSync(secret, file)
    expect([basename(kept), readFileSync(kept, "utf8")]).toEqual(["bill.txt", "Bill"])
    // The same choice now leads through the link to secret.txt, whose inode differs from the one
    // noted when bill.txt was chosen.
    const { message } = await Effect.runPromise(Effect.flip(keeper.keep(chosen)))
    expect(message).toBe(`${file} was replaced during approval. Try again.`)
    await Effect.runPromise(keeper.clear)
    expect(existsSync(kept)).toBe(false)
  },
)
