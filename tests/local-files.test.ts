/*
 * Loads files from disk as pages and checks their text, their titles and how recordings play.
 * writeFile puts each file into the stage's folder and returns its address, which page.load then
 * opens. The recordings are a short header followed by empty length, so they can be long without
 * filling the disk.
 */
import { truncateSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { pathToFileURL } from "node:url"
import { test, vi } from "vitest"
import { CONTROL, folder, page, press, run, stagePages, windows } from "./page-stage.ts"
import { eventually } from "./patience.ts"

stagePages()

const writeFile = (name: string, content: Buffer): string => {
  writeFileSync(join(folder, name), content)
  return pathToFileURL(join(folder, name)).href
}

// Each row has the name, the content, the encoding it is written in and the text expected. In
// told.html the file is UTF-8 but says latin1, and the page's word counts: ü is the two bytes C3
// BC, which are then read as Ã¼.
test.each([
  ["new.txt", "Grüße", "utf8", "Grüße"],
  ["old.txt", "Grüße", "latin1", "Grüße"],
  ["no-known-name", "Grüße", "utf8", "Grüße"],
  ["typed-as-grüße.txt", "Grüße", "utf8", "Grüße"],
  ["turned-\u202etxt.txt", "Grüße", "utf8", "Grüße"],
  ["page.html", "<title>A</title>Grüße", "utf8", "Grüße"],
  ["told.html", "<meta charset=latin1>Grüße", "utf8", "GrÃ¼ÃŸe"],
  ["nameless-page", "<!doctype html><meta charset=utf-8><b>Grüße</b>", "utf8", "Grüße"],
] as const)("the file %s is read as it was written, and names its page", async (name, content, encoding, shown) => {
  // Undoes the escapes that the address got, so that names with ü and ß are loaded as someone
  // would type them.
  await page.load(decodeURI(writeFile(name, Buffer.from(content, encoding))))
  await eventually(() => run("document.body.innerText"), shown)
  // A file without a title is named by its file name. The mark that turns the direction of writing
  // must show as its escape: "turned-%E2%80%AEtxt.txt".
  await eventually(() => page.title, name === "page.html" ? "A" : name.replace("\u202e", encodeURI))
})

const SECONDS = 1_000
/**
 * Two channels of 16 bits take 4 bytes for each moment, so this makes 50,000 moments a second. A
 * thousand seconds are 200,000,000 bytes.
 */
const BYTES_A_SECOND = 200_000

/** Silence, of which the disk keeps nothing. */
const writeRecording = (): string => {
  const header = Buffer.alloc(44)
  // The dots keep bytes 4 to 7 for the size that is written next.
  header.write("RIFF....WAVEfmt ", "latin1")
  // The size leaves out the first 8 bytes of the file: 44 - 8 = 36, plus the sound itself.
  header.writeUInt32LE(36 + SECONDS * BYTES_A_SECOND, 4)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(2, 22)
  header.writeUInt32LE(BYTES_A_SECOND / 4, 24)
  header.writeUInt32LE(BYTES_A_SECOND, 28)
  header.writeUInt16LE(4, 32)
  header.writeUInt16LE(16, 34)
  header.write("data", 36, "latin1")
  header.writeUInt32LE(SECONDS * BYTES_A_SECOND, 40)
  const url = writeFile("long.wav", header)
  // Lengthens the file, which has just 44 bytes so far; what is added reads as zeros.
  truncateSync(join(folder, "long.wav"), 44 + SECONDS * BYTES_A_SECOND)
  return url
}

test("a long recording plays from any place, and a shortcut runs once beside it", async () => {
  await page.load(writeRecording())
  // The length comes from the header: 200,000,000 bytes at 200,000 a second are 1,000 seconds.
  await eventually(() => run("document.querySelector('video')?.duration"), SECONDS)
  await run("document.querySelector('video').currentTime = 900")
  // More than 900, not equal to it: the recording must play on from there and not merely stand at
  // the place.
  await eventually(
    () => run("(({ seeking, currentTime }) => !seeking && currentTime > 900)(document.querySelector('video'))"),
    true,
  )

  const shortcut = vi.fn()
  windows.shortcuts.set([{ accelerator: "CmdOrCtrl+J", run: shortcut }])
  // Keys go to whatever has the focus, so the page must have it before the first press.
  page.focus()
  await eventually(() => run("document.hasFocus()"), true)
  await press("j", CONTROL)
  await press("j", CONTROL)
  // Two presses, two calls: a shortcut that ran twice for one press would give more.
  await eventually(() => shortcut.mock.calls.length, 2)
})

test("a page plays more recordings at a time than Chromium opens connections", async () => {
  writeRecording()
  // Chromium opens at most six connections to a host, so the seventh would wait if each player
  // held one. The number after the question mark gives every player an address of its own, and
  // muted lets them start without a click.
  const players = Array.from({ length: 7 }, (_, nth) => `<video autoplay muted src="long.wav?${nth}"></video>`)
  await page.load(writeFile("players.html", Buffer.from(players.join(""))))
  await eventually(() => run("[...document.querySelectorAll('video')].every((video) => video.currentTime > 0)"), true)
})
