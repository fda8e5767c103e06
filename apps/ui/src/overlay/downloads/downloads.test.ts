/*
 * Checks the downloads layer by its messages, and the text helpers by tables of input and result.
 * `open` makes the message that brings in a browser state, `after` plays messages to reach a
 * model, and `ran` gives the commands that one more message leads to.
 */
import { type Download, DownloadId, type Overlay } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someState } from "../../../../../packages/protocol/src/testing.ts"
import { sendCloseOverlay, sendCommand } from "../../bridge/index.ts"
import { after, changed, ran } from "../layer/testing.ts"
import { downloadDetail, fileKindLabel, formatBytes } from "./download-text.ts"
import { Downloads } from "./index.ts"

const anchor = { x: 8, y: 864, width: 28, height: 28 }
/**
 * Holds one complete and one interrupted download, so both outcomes of a click can be tried on the
 * same state.
 */
const open = (expanded: boolean, over: Partial<Extract<Overlay, { _tag: "Downloads" }>> = {}) =>
  changed(
    someState({
      overlay: { _tag: "Downloads", anchor, expanded, ...over },
      downloads: [some({}), some({ id: "b", state: "Interrupted" })],
    }),
  )

/**
 * A complete download of 2000 bytes, begun at time 0, unless a test overrides some of it.
 */
const some = ({ id = "a", ...over }: Partial<Omit<Download, "id">> & { id?: string }): Download => ({
  id: DownloadId.make(id),
  name: `${id}.pdf`,
  url: "https://a.example/",
  state: "Completed",
  receivedBytes: 500,
  totalBytes: 2000,
  startedAt: 0,
  ...over,
})

test("the small card closes once the pointer has been away for a while; the large one never does", () => {
  const waited = { _tag: "CompletedWaitToClose" } as const
  // Plays the pointer's moves and then the end of the wait as a message, so no real time has to
  // pass.
  const closesAfter = (expanded: boolean, ...moves: ReadonlyArray<"EnteredCard" | "LeftCard">) =>
    ran(Downloads, after(Downloads, open(expanded), ...moves.map((_tag) => ({ _tag }))), waited)
  // The layer starts out as hovered, so a wait that ends before any move closes nothing.
  expect(closesAfter(false)).toEqual([])
  expect(closesAfter(false, "LeftCard")).toEqual([sendCloseOverlay])
  // The pointer came back before the wait ended, which has to keep the card open.
  expect(closesAfter(false, "LeftCard", "EnteredCard")).toEqual([])
  expect(closesAfter(true, "LeftCard")).toEqual([])
  // The anchor must travel along to the large card.
  expect(ran(Downloads, after(Downloads, open(false)), { _tag: "ClickedShowAll" })).toEqual([
    sendCommand({ _tag: "OpenDownloads", anchor, expanded: true }),
  ])
})

test("a click opens a file that is complete, and shows where any other one is", () => {
  const clicked = (id: string) =>
    ran(Downloads, after(Downloads, open(true)), { _tag: "ClickedDownload", id: DownloadId.make(id) })
  expect(clicked("a")).toEqual([sendCommand({ _tag: "OpenDownload", id: DownloadId.make("a") })])
  expect(clicked("b")).toEqual([sendCommand({ _tag: "RevealDownload", id: DownloadId.make("b") })])
})

// The unit is chosen before rounding, so 999,999 stays in KB as 999.999 and is written as 1000. TB
// is the last unit, however large the number.
test.each([
  [0, "0 bytes"],
  [999, "999 bytes"],
  [1000, "1.0 KB"],
  [250_000, "250 KB"],
  [999_999, "1000 KB"],
  [1_500_000, "1.5 MB"],
  [1e15, "1000 TB"],
])("%i bytes are written as %o", (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text)
})

test.each([
  ["photo.jpeg", "JPEG"],
  ["archive.tar.gz", "GZ"],
  ["notes.markdown", "MARK"],
  [".profile", "FILE"],
  ["dot.", "FILE"],
  ["plain", "FILE"],
])("%s is of the kind %s", (name, kind) => {
  expect(fileKindLabel(name)).toBe(kind)
})

test.each([
  [{}, "2.0 KB · 1 minute ago"],
  [{ totalBytes: 0 }, "1 minute ago"],
  [{ state: "Cancelled" }, "Cancelled"],
  [{ state: "Interrupted" }, "Failed"],
  [{ state: "Paused" }, "500 bytes of 2.0 KB"],
  [{ state: "Progressing", totalBytes: 0 }, "500 bytes"],
] as const)("a download with %o tells %o", (over, detail) => {
  // With a start at 0, a now of 60,000 milliseconds is one minute later.
  expect(downloadDetail(some(over), 60_000)).toBe(detail)
})
