/*
 * Tests Storage on real temporary folders, with faults injected through the disk it is given. The
 * first group repeats one save with the fault moved on by one operation each time, then loads the
 * file as the next start would. The second covers backups, a full disk, the order of writes,
 * shutdown and sealed folders. The last checks what loading answers, what it leaves in place and
 * what it sets aside.
 */
import * as fs from "node:fs"
import { join } from "node:path"
import { Effect } from "effect"
import { describe, expect, it } from "vitest"
import { backupOf } from "./recovery.ts"
import { failingDisk, inFolder, openStorage } from "./storage-fixture.ts"

/**
 * The suffix alone decides, so a text cut in half, such as "new " from "new whole", is unreadable.
 */
const readable = (text: string) =>
  text.endsWith("whole") ? "Whole" : text.endsWith("partial") ? "Partial" : "Unreadable"

const setAside = (folder: string) => fs.readdirSync(folder).filter((name) => name.includes(".corrupt-"))

type Way = "save" | "saveNow"
type Fault = "fails once" | "ends the process"

/** Saves with a fault at one operation and answers what the next start finds, or nothing once there is no such operation. */
const saveWithFault = (way: Way, fault: Fault, at: number) =>
  inFolder(
    Effect.fnUntraced(function* (folder, warnings) {
      const file = join(folder, "tabs.json")
      fs.writeFileSync(file, "old whole")
      // Stays empty when the save needs fewer operations than `at`, which tells the caller to
      // stop.
      let reached = ""
      const disk = failingDisk((operation, name) => {
        if (operation === at) reached = name
        // "ends the process" refuses everything from `at` on, so later renames and removals fail
        // too, as if they had never run.
        return fault === "fails once" ? operation === at : operation >= at
      })
      const storage = yield* openStorage(disk)
      const saved = way === "save" ? yield* storage.save(file, "new whole") : storage.saveNow(file, "new whole")
      // The failed save may log; only warnings from the load after it count.
      const before = warnings.length
      // Opens a second Storage on the real disk, standing for the next start. Temporary files are
      // listed only after this load, so the save itself may leave one behind.
      const found = yield* (yield* openStorage()).load(file, readable)
      const left = fs.readdirSync(folder).filter((name) => name.endsWith(".tmp"))
      return { reached, saved, found, left, warnings: warnings.slice(before) }
    }),
  )

describe("a save with a fault at each operation in turn", () => {
  it.each<[Way, Fault]>([
    ["save", "fails once"],
    ["save", "ends the process"],
    ["saveNow", "fails once"],
    ["saveNow", "ends the process"],
  ])("%s that %s leaves the old or the new content, whole", async (way, fault) => {
    const reached: Array<string> = []
    for (let at = 0; ; at++) {
      const outcome = await saveWithFault(way, fault, at)
      if (outcome.reached === "") break
      reached.push(outcome.reached)
      expect(outcome, outcome.reached).toMatchObject({ left: [], warnings: [] })
      // A save that answered true must be found. One that answered false may have failed before or
      // after the new content took its place, so either text will do, but never half of one.
      expect(outcome.saved ? ["new whole"] : ["old whole", "new whole"], outcome.reached).toContain(outcome.found)
    }
    // Guards the loop itself: if the save skipped one of these steps, the faults above would have
    // tested less than they seem to.
    expect(reached).toEqual(expect.arrayContaining(["open", "writeFile", "close", "link", "rename"]))
    // The step is `sync` on a file handle and `fsync` on a descriptor, so the name depends on the
    // way of saving.
    expect(reached.some((name) => name === "sync" || name === "fsync")).toBe(true)
  })
})

describe("Storage", () => {
  it("keeps the previous content as the backup, by copying where links fail", () =>
    inFolder(
      Effect.fnUntraced(function* (folder, warnings) {
        const file = join(folder, "tabs.json")
        const storage = yield* openStorage(failingDisk((_, name) => name === "link"))
        yield* storage.save(file, "one")
        // The first save has no earlier content to keep.
        expect(fs.existsSync(backupOf(file))).toBe(false)
        yield* storage.save(file, "two")
        expect([fs.readFileSync(file, "utf8"), fs.readFileSync(backupOf(file), "utf8")]).toEqual(["two", "one"])
        expect(fs.statSync(file).mode & 0o777).toBe(0o600)
        expect(warnings).toEqual([])
      }),
    ))

  it("saves beside a folder that has the backup's name, and keeps what is in it", () =>
    inFolder(
      Effect.fnUntraced(function* (folder) {
        const file = join(folder, "tabs.json")
        const storage = yield* openStorage()
        yield* storage.save(file, "one")
        fs.mkdirSync(backupOf(file))
        // With a file in it, the folder can't simply be replaced by a rename; it has to be moved
        // aside whole.
        fs.writeFileSync(join(backupOf(file), "mine"), "")
        expect([yield* storage.save(file, "two"), fs.readFileSync(backupOf(file), "utf8")]).toEqual([true, "one"])
        expect(fs.readdirSync(join(folder, setAside(folder)[0]!))).toEqual(["mine"])
      }),
    ))

  it("saves on a full disk from the room that was set aside, and tells once of that and once of its end", () =>
    inFolder(
      Effect.fnUntraced(function* (folder) {
        const file = join(folder, "tabs.json")
        // Counts the writeFile calls that may still succeed; at 0 the next one fails with ENOSPC.
        let room = 0
        let reserve = 2
        let free = 0
        // Inherits from the failing disk and overrides only `statfsSync`, so the reported free
        // space can be set without counting as an operation.
        const disk = Object.assign(Object.create(failingDisk((_, name) => name === "writeFile" && --room < 0)), {
          statfsSync: () => ({ bavail: free, bsize: 1024 ** 2 }),
        })
        const storage = yield* openStorage(disk, () => {
          room = 1
          // Grants room twice, for "one" and "two", and refuses from the third request on.
          return reserve-- > 0
        })
        const told: Array<string> = []
        storage.onTrouble(folder, ({ isFailing }) => told.push(isFailing ? "Failing" : "Full"))
        // Both writes fail first, draw on the reserve and succeed at the second try. The listener
        // hears "Full" only for the first.
        expect([yield* storage.save(file, "one"), storage.saveNow(file, "two")]).toEqual([true, true])
        expect([told, storage.isFailing()]).toEqual([["Full"], false])
        expect([storage.saveNow(file, "three"), fs.readFileSync(file, "utf8")]).toEqual([false, "two"])
        expect([told, storage.isFailing()]).toEqual([["Full", "Failing"], true])
        room = 1
        // "four" uses the one write there is room for and ends the failure; "five" fails again.
        expect([storage.saveNow(file, "four"), storage.isFailing(), storage.saveNow(file, "five")]).toEqual([
          true,
          false,
          false,
        ])
        // The new failure is not told, since the disk still reports no free space.
        expect(told).toEqual(["Full", "Failing"])
        free = 100
        room = 1
        // Now 100 blocks of 1 MiB are free when "six" lands, so the trouble counts as over and the
        // failure of "seven" is told anew.
        expect([storage.saveNow(file, "six"), storage.saveNow(file, "seven")]).toEqual([true, false])
        expect(told).toEqual(["Full", "Failing", "Failing"])
      }),
    ))

  it("lets no older write replace a newer one", () =>
    inFolder(
      Effect.fnUntraced(function* (folder) {
        const file = join(folder, "tabs.json")
        const storage = yield* openStorage()
        // The turn is taken when `save` is called, not when its effect runs. These two are
        // therefore older than the `saveNow` below, although they run after it.
        const older = storage.save(file, "older")
        const oldest = storage.write(file, "oldest")
        expect(storage.saveNow(file, "newer")).toBe(true)
        // True means that this content or a newer one is in place, so the skipped writes answer
        // true as well.
        expect(yield* Effect.all([older, oldest])).toEqual([true, true])
        expect(fs.readdirSync(folder)).toEqual(["tabs.json"])
        expect(fs.readFileSync(file, "utf8")).toBe("newer")
      }),
    ))

  it("ends only when the writes asked for have landed", () =>
    inFolder(
      Effect.fnUntraced(function* (folder) {
        const file = join(folder, "tabs.json")
        yield* Effect.scoped(
          Effect.gen(function* () {
            const storage = yield* openStorage()
            // Nothing waits for this fiber. Closing the scope interrupts it, but the write is
            // uninterruptible and Storage's finalizer waits for its permit.
            yield* Effect.forkScoped(storage.save(file, "last"), { startImmediately: true })
          }),
        )
        expect(fs.readFileSync(file, "utf8")).toBe("last")
      }),
    ))

  it("writes nothing in a sealed folder, and still reads there", () =>
    inFolder(
      Effect.fnUntraced(function* (folder, warnings) {
        const storage = yield* openStorage()
        const sealed = join(folder, "private-1")
        const file = join(sealed, "sidebar.json")
        fs.mkdirSync(sealed)
        fs.writeFileSync(file, "before")
        storage.seal(sealed)
        yield* storage.append(file, "line")
        // The name begins with two dots yet lies inside the folder, so a check that took any
        // relative path starting with ".." for outside would let it through.
        yield* storage.makeDirectory(join(sealed, "..snapshots"))
        expect([yield* storage.write(file, ""), yield* storage.save(file, ""), storage.saveNow(file, "")]).toEqual([
          false,
          false,
          false,
        ])
        expect(yield* storage.read(file)).toBe("before")
        expect(fs.readdirSync(sealed)).toEqual(["sidebar.json"])
        const refused = "sidebar.json is not written: it is the Private profile's"
        expect(warnings).toEqual([refused, refused.replace("sidebar.json", "..snapshots"), ...Array(3).fill(refused)])
      }),
    ))
})

describe("loading", () => {
  // `answer` is what load returns, `after` the file's content afterwards, the same as `file`
  // unless given, and `aside` the number of copies set aside. A missing file answers nothing even
  // beside a backup, since absence is not damage.
  const cases: Record<string, { file?: string; backup?: string; answer?: string; after?: string; aside: number }> = {
    "no file": { aside: 0 },
    "no file, but a backup": { backup: "backup whole", aside: 0 },
    "a whole file": { file: "file whole", backup: "backup whole", answer: "file whole", aside: 0 },
    "a partial file": { file: "file partial", backup: "backup whole", answer: "file partial", aside: 1 },
    "a damaged file": { file: "\0\0", backup: "backup whole", answer: "backup whole", after: "backup whole", aside: 1 },
    "an empty file": { file: "", backup: "backup whole", answer: "backup whole", after: "backup whole", aside: 0 },
    "a damaged file with a partial backup": {
      file: "{",
      backup: "backup partial",
      answer: "backup partial",
      after: "backup partial",
      aside: 1,
    },
    "a damaged file with a damaged backup": { file: "{", backup: "[", answer: "{", aside: 1 },
  }

  it.each(Object.entries(cases))("%s, at two starts", (_, { file: text, backup, answer, after = text, aside }) =>
    inFolder(
      Effect.fnUntraced(function* (folder) {
        const file = join(folder, "tabs.json")
        const damage = () => text !== undefined && fs.writeFileSync(file, text)
        if (backup !== undefined) fs.writeFileSync(backupOf(file), backup)
        // The damage is written again before the second start, because the first may have put the
        // backup in place. The same damage must not be set aside twice, so `aside` stays at 1.
        for (const _start of [1, 2]) {
          damage()
          expect(yield* (yield* openStorage()).load(file, readable)).toBe(answer)
        }
        expect(fs.existsSync(file) ? fs.readFileSync(file, "utf8") : undefined).toBe(after)
        expect(setAside(folder).map((name) => fs.readFileSync(join(folder, name), "utf8"))).toEqual(
          Array(aside).fill(text),
        )
      }),
    ),
  )

  it("moves what can't be read at all aside and uses the backup", () =>
    inFolder(
      Effect.fnUntraced(function* (folder, warnings) {
        const file = join(folder, "tabs.json")
        // A folder under the file's name makes reading itself fail, unlike content that is read
        // and then found damaged.
        fs.mkdirSync(file)
        fs.writeFileSync(backupOf(file), "backup whole")
        const storage = yield* openStorage()
        expect(yield* storage.load(file, readable)).toBe("backup whole")
        expect(fs.readFileSync(file, "utf8")).toBe("backup whole")
        expect(setAside(folder)).toHaveLength(1)
        expect(warnings).toEqual([
          "tabs.json could not be read; it is moved aside",
          "tabs.json could not be read; its backup is used instead",
        ])
      }),
    ))

  it.each([
    ["a full disk", ["open"], true],
    ["a read-only folder", ["open", "link", "rename"], false],
  ])("keeps a damaged original on %s", (_, refused, moved) =>
    inFolder(
      Effect.fnUntraced(function* (folder) {
        const file = join(folder, "tabs.json")
        fs.writeFileSync(file, "damaged")
        fs.writeFileSync(backupOf(file), "backup whole")
        const storage = yield* openStorage(failingDisk((_, name) => refused.includes(name)))
        expect(yield* storage.load(file, readable)).toBe("backup whole")
        // On the full disk a rename still works, so the original is found under its new name. In
        // the read-only folder it has to stay where it was.
        const kept = moved ? join(folder, setAside(folder)[0]!) : file
        expect(fs.readFileSync(kept, "utf8")).toBe("damaged")
        // A start on a working disk must find the same content. After a move this is not a given:
        // a name left empty beside a backup would answer nothing.
        expect(yield* (yield* openStorage()).load(file, readable)).toBe("backup whole")
      }),
    ),
  )
})
