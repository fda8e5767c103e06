/*
 * Reads a tab for agents as an outline, as plain text or as a picture. Outlines and text come from
 * the script in a frame, and what it read is returned only after `mayRead` has agreed to the
 * address that came with it; a page without text falls back to its PDF text. An outline is rebuilt
 * from flat arrays and the documents of child frames are grafted in, recursively. Pictures are
 * taken through the protocol and then cut and covered by `retouch`. Snapshots and screenshots hold
 * the tab's lock while they work.
 */
import {
  type ControlError,
  fail,
  type Outline,
  patternProblem,
  renderSnapshot,
  type SnapshotNode,
} from "@ferrune/control"
import type { Bounds } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import { type Frames, orFail, unlessDialog } from "./frames.ts"
import { pictureGuard } from "./guarded-picture.ts"
import { guardReading, type MayRead } from "./may-read.ts"
import { Box, Secrets, SnapshotResult, TextResult } from "./page-answers.ts"
import { type LayoutMetrics, pictureFrame } from "./protocol.ts"
import { retouch } from "./retouch.ts"
import { type DriverFrame, handOut, refsOf, type TabControl, type Tabs } from "./tabs.ts"

const SNAPSHOT_MAX_CHARS = 40_000
const TEXT_MAX_CHARS = 40_000
const PDF_WITHIN_MS = 10_000
/** Of a whole page at a time. */
const WHOLE_TRY_MS = 15_000

/**
 * `ref` and `urls` steer what is read from the page; the whole set then goes to `renderSnapshot`,
 * which works on the finished tree.
 */
export interface SnapshotOptions {
  readonly interactive: boolean
  readonly compact: boolean
  readonly depth: number
  readonly ref: string | null
  readonly urls: boolean
  readonly find: string | null
}

interface TabPicture {
  readonly image: Uint8Array
  /** How wide the pictured area is, in CSS pixels. */
  readonly points: number
}

/** What agents read of pages. */
export const makeReading = (tabs: Tabs, frames: Frames, mayRead: MayRead) => {
  const guardPicture = pictureGuard(mayRead)

  /** Frames of other sites are read each by itself, and put in where they stand. */
  const readFrame = (
    tab: TabId,
    frame: DriverFrame,
    ref: string | null,
    urls: boolean,
  ): Effect.Effect<ReadonlyArray<SnapshotNode>, ControlError> =>
    Effect.gen(function* () {
      const control = yield* tabs.controlOf(tab)
      const known = refsOf(control, frame)
      // True for a frame met while reading the page around it, not for the main frame or one that
      // the caller named by a ref.
      const isHeld = ref === null && frame.parent !== null
      // Passing false keeps the user from being asked about a held frame. A refusal does not fail
      // the snapshot: the script then tells nothing but a ref for the document.
      const isClosed = isHeld && !(yield* mayRead(yield* frames.addressOf(tab, frame), false))
      // Numbering starts at the tab's next ref. The lock that `snapshot` holds keeps another
      // snapshot from starting at the same number before `handOut` is called.
      const request = { op: "snapshot", known, base: control.nextRef, ref, urls, isClosed } as const
      const { address, outline, from, next } = yield* frames.script(tab, frame, request, SnapshotResult)
      // Asked of the very document that was read: the frame may have gone from one to another meanwhile.
      if (!isClosed) yield* guardReading(mayRead, address)
      // Must come before the child frames are read, since they take their own base from
      // `control.nextRef`.
      handOut(control, from, next, frame)
      return yield* withFrames(tab, frame, treeOf(outline), urls)
    })

  // Copies just the nodes on the way to a frame and returns the rest as they are. The nodes are
  // handled one after another, which the numbering of refs relies on.
  const withFrames = (
    tab: TabId,
    frame: DriverFrame,
    nodes: ReadonlyArray<SnapshotNode>,
    urls: boolean,
  ): Effect.Effect<ReadonlyArray<SnapshotNode>, ControlError> =>
    nodes.some(holdsFrame)
      ? Effect.forEach(nodes, (node) => {
          if (node.frame !== null) return withDocument(tab, frame, node, node.frame, urls)
          if (!holdsFrame(node)) return Effect.succeed(node)
          return Effect.map(withFrames(tab, frame, node.children, urls), (children) => ({ ...node, children }))
        })
      : Effect.succeed(nodes)

  // Any failure in a child frame, a denied reading included, is turned into a "(not loaded)" mark
  // on its line, so that one bad frame doesn't cost the whole snapshot.
  const withDocument = (tab: TabId, parent: DriverFrame, node: SnapshotNode, token: string, urls: boolean) =>
    frames.childFrame(tab, parent, token).pipe(
      Effect.flatMap((frame) => readFrame(tab, frame, null, urls)),
      Effect.map((children) => ({ ...node, children })),
      Effect.catch(() => Effect.succeed({ ...node, line: `${node.line} (not loaded)` })),
    )

  /** A page that says nothing by itself may show a PDF. */
  const pdfTextOf = ({ page }: TabControl): Effect.Effect<string, ControlError> =>
    (page.pdfText ?? Effect.undefined).pipe(
      Effect.timeout(PDF_WITHIN_MS),
      Effect.map((text) => text?.trim() ?? ""),
      Effect.mapError(() => fail("Timeout", "The PDF has not loaded yet: ask again in a moment")),
    )

  const snapshot = Effect.fnUntraced(function* (tab: TabId, options: SnapshotOptions) {
    const { control } = yield* tabs.clientOf(tab)
    // A bad pattern is refused here, before any script runs in the page.
    const problem = options.find === null ? undefined : patternProblem(options.find)
    if (problem !== undefined) return yield* fail("Invalid", problem)
    const ref = options.ref === null ? null : yield* frames.refOf(options.ref)
    const frame = yield* ref === null ? frames.mainFrame(tab) : frames.frameOf(tab, ref)
    // One permit covers the whole recursion. `readFrame` doesn't take the lock itself and must not
    // start to, or it would wait for its own caller.
    const tree = yield* control.lock.withPermit(readFrame(tab, frame, ref, options.urls))
    const whole = tree.length > 0 ? tree : linesOf(yield* pdfTextOf(control))
    return yield* orFail<Outline>(renderSnapshot(whole, { ...options, maxChars: SNAPSHOT_MAX_CHARS }))
  })

  const text = Effect.fnUntraced(function* (tab: TabId, input: string | null) {
    const ref = input === null ? null : yield* frames.refOf(input)
    const frame = yield* ref === null ? frames.mainFrame(tab) : frames.frameOf(tab, ref)
    const request = { op: "text", ref, maxChars: TEXT_MAX_CHARS } as const
    const { address, ...told } = yield* frames.script(tab, frame, request, TextResult)
    yield* guardReading(mayRead, address)
    // An empty text is a proper answer for a named element; only a whole page without text is
    // tried as a PDF.
    if (ref !== null || told.text.trim() !== "") return told
    const whole = yield* pdfTextOf(yield* tabs.controlOf(tab))
    // A PDF text of 40,001 characters gives the first 40,000 and `truncated: true`.
    return { text: whole.slice(0, TEXT_MAX_CHARS), truncated: whole.length > TEXT_MAX_CHARS }
  })

  // Gives the element's box in coordinates of the whole page: a corner at y 200 in a page scrolled
  // by 1,000 lies at 1,200. Sides are at least 1, so that an empty element still leaves something
  // to picture.
  const clipOf = Effect.fnUntraced(function* (tab: TabId, ref: string) {
    const frame = yield* frames.frameOf(tab, ref)
    const box = yield* frames.script(tab, frame, { op: "rect", ref }, Box)
    const corner = yield* frames.toTop(tab, frame, box, false)
    return {
      x: corner.x + corner.scrollX,
      y: corner.y + corner.scrollY,
      width: Math.max(1, box.width),
      height: Math.max(1, box.height),
    }
  })

  const picture = Effect.fnUntraced(function* (tab: TabId, fullPage: boolean, input: string | null) {
    const { control, client } = yield* tabs.clientOf(tab)
    const ref = input === null ? null : yield* frames.refOf(input)
    const element = ref === null ? undefined : yield* clipOf(tab, ref)
    const { cssContentSize, cssVisualViewport: view } = yield* frames.layoutOf(tab)
    const { width, height } = cssContentSize
    // A named element wins over `fullPage`; undefined means what the view shows now.
    const clip = element ?? (fullPage ? { x: 0, y: 0, width, height } : undefined)
    // A clip inside the view needs no special capture: the view is pictured as it is and `retouch`
    // cuts out an element. With a view from y 100 and 800 high, a box from 850 to 950 passes the
    // edge at 900 and is captured beyond the viewport.
    const beyond = clip !== undefined && !isWithin(clip, view)
    const params = { format: "png", ...(beyond && { clip: zoomed(clip, view), captureBeyondViewport: true }) }
    // Nothing is captured yet: this effect runs inside `guardPicture` below, after the secrets
    // have been located.
    const taken = pictureFrame(control.page, client, params, `Tab ${tab}`, beyond ? WHOLE_TRY_MS : undefined)
    const main = yield* frames.mainFrame(tab)
    const placed = frames.script(tab, main, { op: "secrets" }, Secrets)
    const [{ secrets, density }, image] = yield* guardPicture(control.page, Effect.all([placed, taken]))
    // A capture beyond the view already begins at the clip, so there is nothing left to cut.
    // Otherwise the image begins at the view's corner and the element is a part of it.
    const shown = beyond ? { from: clip } : { from: { x: view.pageX, y: view.pageY }, part: element }
    return {
      image: yield* retouch(image, { ...shown, secrets, density }),
      points: clip?.width ?? view.clientWidth,
    }
  })

  const screenshot = (tab: TabId, fullPage: boolean, ref: string | null): Effect.Effect<TabPicture, ControlError> =>
    Effect.flatMap(tabs.controlOf(tab), (control) =>
      unlessDialog(control, control.lock.withPermit(picture(tab, fullPage, ref))),
    )

  return { snapshot, text, screenshot }
}

type View = (typeof LayoutMetrics.Type)["cssVisualViewport"]

/** Chromium counts what it pictures as the window does, which knows nothing of the page's zoom. */
const zoomed = ({ x, y, width, height }: Bounds, { zoom = 1 }: View) => ({
  ...{ x: x * zoom, y: y * zoom, width: width * zoom, height: height * zoom },
  scale: 1,
})

const isWithin = (box: Bounds, { pageX, pageY, clientWidth, clientHeight }: View) =>
  box.x >= pageX &&
  box.y >= pageY &&
  box.x + box.width <= pageX + clientWidth &&
  box.y + box.height <= pageY + clientHeight

/**
 * Looks through all descendants, so `withFrames` can skip whole branches without frames.
 */
const holdsFrame = ({ frame, children }: SnapshotNode): boolean => frame !== null || children.some(holdsFrame)

/**
 * Blank lines are dropped and the others quoted: "A", an empty line and " B " become `text: "A"`
 * and `text: "B"`. An empty text gives no nodes.
 */
const linesOf = (text: string): ReadonlyArray<SnapshotNode> =>
  text
    .split("\n")
    .map((line) => line.trim())
    .filter((line) => line !== "")
    .map((line) => ({
      line: `text: ${JSON.stringify(line)}`,
      named: true,
      structural: false,
      frame: null,
      children: [],
    }))

type Growing = SnapshotNode & { readonly children: Array<SnapshotNode> }

/**
 * Rebuilds the tree in one pass, which works because a parent comes before its children. For
 * depths 0, 1, 2, 1 the fourth node goes under the first and takes the second's place in `open`. A
 * node without an open parent lands at the top.
 */
const treeOf = ({ lines, depths, kinds, frames }: typeof SnapshotResult.Type.outline): ReadonlyArray<SnapshotNode> => {
  const top: Array<SnapshotNode> = []
  /** The last node at each depth. */
  const open: Array<Growing> = []
  lines.forEach((line, index) => {
    // `kind` packs two flags: 1 is named, 2 is structural, 3 is both. Missing entries count as 0.
    const [depth = 0, kind = 0] = [depths[index], kinds[index]]
    const node: Growing = {
      line,
      named: kind % 2 === 1,
      structural: kind > 1,
      frame: frames[index] ?? null,
      children: [],
    }
    ;(open[depth - 1]?.children ?? top).push(node)
    open[depth] = node
  })
  return top
}
