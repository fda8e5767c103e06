/*
 * Checks the downloads from the outside: which names files get, what is asked before risky ones
 * are kept or opened, how progress is told, and what survives a restart. Each test gets its own
 * folder and drives fake downloads, calling settle wherever events or file operations must finish
 * before it looks. Lists are compared with the newest download first, so index 0 is the one taken
 * last.
 */
import * as fs from "node:fs"
import { join } from "node:path"
import type { Page } from "@ferrune/engine"
import { Effect } from "effect"
import { expect, it } from "vitest"
import { HIDDEN, inDownloads, settle, WORK } from "./downloads-fixture.ts"

it(
  "gives two files of one name each their own, and never replaces a file",
  inDownloads(function* (downloads) {
    // Both names are given out while the files are still arriving, so the second download has to
    // see the first one's name as taken.
    const [one, two] = [downloads.take("a.zip"), downloads.take("a.zip")]
    expect(downloads.states().map(([name]) => name)).toEqual(["a (1).zip", "a.zip"])
    // Another program saves a file of that name in the meantime.
    fs.writeFileSync(join(downloads.folder, "a.zip"), "mine")
    // The later download finishes first and gets the name it was listed with. The earlier one then
    // finds a.zip in use and a (1).zip gone, and ends as a (2).zip.
    two.finish("two")
    one.finish("one")
    yield* settle
    const read = (name: string) => fs.readFileSync(join(downloads.folder, name), "utf8")
    expect(downloads.files()).toEqual(["a (1).zip", "a (2).zip", "a.zip"])
    expect(["a.zip", "a (1).zip", "a (2).zip"].map(read)).toEqual(["mine", "two", "one"])
    expect(downloads.states()).toEqual([
      ["a (1).zip", "Completed"],
      ["a (2).zip", "Completed"],
    ])
  }),
)

it(
  "keeps a file inside the folder, whatever its server calls it",
  inDownloads(function* (downloads) {
    // In turn: a path upwards, a name of dots alone, a Windows path, control characters with a
    // mark that turns the reading order, a name that is too long, and no name.
    const names = ["../../.bashrc", "..", "C:\\x\\report.pdf", "a\u0000b\n\u202Egpj.txt", `${"é".repeat(300)}.pdf`, ""]
    for (const name of names) downloads.take(name).finish("x")
    yield* settle
    const long = downloads.files().find((name) => name.startsWith("é"))!
    expect(Buffer.byteLength(long)).toBeLessThanOrEqual(255)
    // The limit is 255 less 8 bytes for a number, so 247, and .pdf takes 4 of them. The remaining
    // 243 bytes hold 121 letters of two bytes each, and the half letter at the end is dropped.
    expect(long).toMatch(/^é{100,}\.pdf$/)
    expect(new Set(downloads.files())).toEqual(
      new Set([".bashrc", "download", "download (1)", "report.pdf", "abgpj.txt", long]),
    )
  }),
)

it(
  "names a file that can run programs only once the user keeps it",
  inDownloads(function* (downloads) {
    // The capitals and the dot and space at the end must not hide the extension: they are ignored
    // for the check but stay in the name.
    const item = downloads.take("setup.EXE. ")
    yield* settle
    expect(downloads.question()).toBe(
      "Keep “setup.EXE. ”? This kind of file can run programs on your computer. Keep it only if you trust files.test.",
    )
    // The download is held while the question is open, and goes on only after the answer.
    expect(downloads.states()).toEqual([["setup.EXE. ", "Paused"]])
    downloads.answer(0)
    yield* settle
    expect(item.state()).toBe("Progressing")
    item.finish()
    yield* settle
    expect(downloads.files()).toEqual(["setup.EXE. "])

    const { id } = downloads.list()[0]!
    downloads.open(id)
    yield* settle
    // Button 1 is Cancel, so nothing may be opened; the second attempt asks anew and is answered
    // with button 0.
    downloads.answer(1)
    yield* settle
    expect(downloads.did.filter(([name]) => name === "open")).toEqual([])
    downloads.open(id)
    yield* settle
    downloads.answer(0)
    yield* settle
    expect(downloads.did.filter(([name]) => name === "open")).toHaveLength(1)
  }),
)

it(
  "deletes a file that the user discards or cancels, although it is whole by then",
  inDownloads(function* (downloads) {
    const [discarded, cancelled, early] = ["a.sh", "b.desktop", "c.sh"].map((name) => downloads.take(name))
    // Both are complete before their questions are answered, so their files must still lie under
    // the arrival names.
    discarded!.finish()
    cancelled!.finish()
    yield* settle
    expect(downloads.files().every((name) => name.startsWith("Unconfirmed "))).toBe(true)
    // Questions are answered oldest first, so this discards a.sh. The entry at index 1 is
    // b.desktop, which is cancelled while its question still waits.
    downloads.answer(1)
    downloads.cancel(downloads.list()[1]!.id)
    early!.interrupt()
    yield* settle
    expect(downloads.files()).toEqual([])
    expect(downloads.states()).toEqual([
      ["c.sh", "Interrupted"],
      ["b.desktop", "Cancelled"],
      ["a.sh", "Cancelled"],
    ])
  }),
)

it(
  "asks about no more than three files at once that come from no page, as extensions bring them",
  inDownloads(function* (downloads) {
    // None of these has a page, so they share one count. The first three questions wait, and d.sh
    // and e.sh are refused unasked; being the newest, they lead the list.
    for (const name of ["a.sh", "b.sh", "c.sh", "d.sh", "e.sh"]) downloads.take(name)
    yield* settle
    expect(downloads.states().map(([, state]) => state)).toEqual([
      "Cancelled",
      "Cancelled",
      "Paused",
      "Paused",
      "Paused",
    ])
  }),
)

it(
  "asks first whether an agent may download, and nothing more after a no",
  inDownloads(
    function* (downloads) {
      const item = downloads.take("a.sh")
      yield* settle
      // The refusal comes before the question about risky files, so none is waiting and no file is
      // left behind.
      expect([item.state(), downloads.question(), downloads.files()]).toEqual(["Cancelled", undefined, []])
    },
    { admission: (_page: Page | undefined) => Effect.succeed(false) },
  ),
)

it(
  "tells of progress at most every 100 ms, and of ends at once",
  inDownloads(function* (downloads) {
    const [item, unsized] = [downloads.take("a.zip"), downloads.take("b.zip")]
    // A total of 0 stands for an unknown size.
    unsized.total = 0
    yield* settle
    // Emptied in place, because the fakes go on writing to this same array.
    downloads.did.length = 0
    for (const bytes of [1, 2, 3, 4, 5]) item.receive(bytes)
    yield* settle
    expect(downloads.did.filter(([name]) => name === "change")).toEqual([])
    // The unsized download adds nothing to either sum, so the share is 5 of 10.
    expect(downloads.did.at(-1)).toEqual(["progress", 0.5])
    yield* Effect.sleep(100)
    // The five reports are gathered into one publish, which carries the last count.
    expect(downloads.did.filter(([name]) => name === "change")).toHaveLength(1)
    expect(downloads.list()[1]).toMatchObject({ receivedBytes: 5, totalBytes: 10 })
    item.finish()
    yield* settle
    // With a.zip finished only the unsized download is left, so no share can be worked out.
    expect(downloads.did.filter(([name]) => name === "progress").at(-1)).toEqual(["progress", "Indeterminate"])
    unsized.interrupt()
    yield* settle
    // Nothing is arriving any more, which takes the progress bar away.
    expect(downloads.did.filter(([name]) => name === "progress").at(-1)).toEqual(["progress", null])
    expect(downloads.arriving()).toBe(0)
  }),
)

it(
  "remembers the last hundred downloads, but none of a private profile",
  inDownloads(function* (downloads) {
    // One more than the list holds, so 0.txt drops off the end.
    for (let count = 0; count < 101; count++) downloads.take(`${count}.txt`).finish()
    yield* settle
    const hidden = downloads.take("secret.txt", HIDDEN)
    hidden.finish()
    downloads.take("stopped.zip").pause()
    yield* settle
    expect([downloads.list().length, downloads.privateIds().size]).toEqual([100, 1])
    // A completed download whose file is gone should not come back after the restart.
    fs.rmSync(join(downloads.folder, "100.txt"))

    const next = yield* downloads.restart
    expect(next.states().slice(0, 2)).toEqual([
      ["stopped.zip", "Interrupted"],
      ["99.txt", "Completed"],
    ])
    // The 100 entries lose secret.txt, which is private, and 100.txt, whose file was deleted. What
    // stays is stopped.zip and 99.txt down to 3.txt.
    expect(next.list()).toHaveLength(98)
    expect(next.files().filter((name) => name.startsWith("Unconfirmed"))).toEqual([])
  }),
)

it(
  "tries a download again once, in its own place of the list",
  inDownloads(function* (downloads) {
    downloads.take("broken.zip").interrupt()
    downloads.take("whole.txt").finish()
    yield* settle
    const { id, url } = downloads.list()[1]!
    downloads.retry(id)
    // The first retry already shows the entry as Progressing, so the second must not ask the
    // session again.
    downloads.retry(id)
    const asked = downloads.did.filter(([name]) => name === "again")
    expect(asked).toEqual([["again", WORK, url, { listed: expect.any(Function) }]])
    expect(downloads.states()[1]).toEqual(["broken.zip", "Progressing"])

    const { listed } = asked[0]![3] as { listed: (id: string) => void }
    const arrive = () => {
      const item = downloads.take("broken.zip")
      // Tells the downloads code which new entry belongs to the retry, so that it can take the
      // place of the old one.
      listed(downloads.list()[0]!.id)
      return item
    }
    arrive()
    expect(downloads.states()).toEqual([
      ["whole.txt", "Completed"],
      ["broken.zip", "Progressing"],
    ])
    expect(downloads.list()[1]?.id).not.toBe(id)
    // One that comes when the user has given up on it goes again.
    expect(arrive().state()).toBe("Cancelled")
    expect(downloads.list()).toHaveLength(2)
  }),
)

it(
  "forgets a private profile's downloads with it, and the recent ones when asked",
  inDownloads(function* (downloads) {
    const hidden = downloads.take("secret.txt", HIDDEN)
    downloads.take("done.txt").finish()
    downloads.take("going.txt")
    yield* settle
    downloads.forgetPrivate(HIDDEN)
    // A start of 0 covers all times, yet going.txt stays because it is still arriving.
    downloads.forgetSince(0)
    yield* settle
    expect([hidden.state(), downloads.states()]).toEqual(["Cancelled", [["going.txt", "Progressing"]]])
  }),
)

it(
  "offers in its menu what can be done with a file",
  inDownloads(function* (downloads) {
    const item = downloads.take("a.txt")
    yield* settle
    const { id } = downloads.list()[0]!
    downloads.choose(id, "Pause Download")
    // The list learns of the pause through an event, and the menu offers Resume only once that has
    // been handled.
    yield* settle
    downloads.choose(id, "Resume Download")
    expect(() => downloads.choose(id, "Open")).toThrow()
    item.finish()
    yield* settle
    downloads.did.length = 0
    downloads.choose(id, "Open")
    downloads.choose(id, "Copy Download Link")
    yield* settle
    // The overlay is closed before the file is opened, and copying the link does not close it.
    expect(downloads.did).toEqual([["leave"], ["open", join(downloads.folder, "a.txt")], ["copy", item.url]])
    downloads.choose(id, "Move to Trash")
    yield* settle
    expect([downloads.files(), downloads.list()]).toEqual([[], []])

    const shot = join(downloads.folder, "shot.png")
    fs.writeFileSync(shot, "x")
    // A file added this way has no link, so the entry for copying it is disabled.
    downloads.addFile(shot, null)
    const own = downloads.list()[0]!.id
    expect(() => downloads.choose(own, "Copy Download Link")).toThrow()
    fs.rmSync(shot)
    downloads.reveal(own)
    // With the file gone there is nothing to point at, so the folder is opened instead.
    expect(downloads.did.at(-1)).toEqual(["open", downloads.folder])
  }),
)

it(
  "serves pictures of whole files alone, once for each size",
  inDownloads(function* (downloads) {
    downloads.take("a.png").finish()
    downloads.take("b.txt").finish()
    downloads.take("c.png")
    yield* settle
    const [going, text, picture] = downloads.list().map(({ id }) => `vesk-file://thumbnail/${id}`)
    const serve = (url: string) => Effect.promise(() => downloads.serve(url))
    // The six requests need only four pictures: the first two both come to 16, abc gives 128, 5000
    // is lowered to 1024, and the second 48 comes from the cache.
    for (const query of ["", "?size=", "?size=abc", "?size=5000", "?size=48", "?size=48"]) {
      expect((yield* serve(picture + query)).status).toBe(200)
    }
    expect(downloads.did.filter(([name]) => name === "thumbnail").map(([, size]) => size)).toEqual([16, 128, 1024, 48])
    // In turn: a file still arriving, a file without a picture, an unknown id, a broken escape and
    // a wrong host.
    const others = [going!, text!, "vesk-file://thumbnail/none", "vesk-file://thumbnail/%E0%A4%A", "vesk-file://x/y"]
    for (const url of others) expect((yield* serve(url)).status).toBe(404)
  }),
)
