/*
 * Reads pages for agents as an outline, as text or as a picture, through scripts run in the page's
 * frames. A snapshot goes down recursively: the script's flat lists become a tree, and where a
 * node stands for a frame of another site, that frame is read the same way and its nodes become
 * the children. Snapshots, screenshots and the guard enter such frames through one shared step,
 * which asks mayRead first. Snapshots and screenshots hold the tab's lock as they work, so their
 * inner helpers must not take it again.
 */
import {
  type ControlError,
  fail,
  hostOf,
  type Outline,
  patternProblem,
  renderSnapshot,
  type SnapshotNode,
} from "@ferrune/control"
import type { Bounds } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import { type Frames, orFail, unlessDialog } from "./frames.ts"
import { Box, Ok, ShownFrames, SnapshotResult, TextResult } from "./page-request.ts"
import { LayoutMetrics, pictureFrame } from "./protocol.ts"
import { type DriverFrame, handOut, type Tabs } from "./tabs.ts"

/**
 * The snapshot's limit is applied by the renderer, to the tree with all frames put in; the text's
 * limit is sent along to the script in the page.
 */
const SNAPSHOT_MAX_CHARS = 40_000
const TEXT_MAX_CHARS = 40_000

/**
 * Only ref and urls steer what is read from the page. The rest matters afterwards, when the
 * finished tree is rendered.
 */
export interface SnapshotOptions {
  readonly interactive: boolean
  readonly compact: boolean
  readonly depth: number
  readonly ref: string | null
  readonly urls: boolean
  readonly find: string | null
}

export interface TabPicture {
  readonly image: Uint8Array
  /** How wide the pictured area is, in CSS pixels. */
  readonly points: number
}

/** Asked before a frame of another site is read. */
export type MayRead = (url: string) => Effect.Effect<boolean>

/** What agents read of pages. */
export const makeReading = (tabs: Tabs, frames: Frames, mayRead: MayRead) => {
  /** Frames of other sites are read each by itself, and put in where they stand. */
  const readFrame = (
    tab: TabId,
    frame: DriverFrame,
    ref: string | null,
    urls: boolean,
  ): Effect.Effect<ReadonlyArray<SnapshotNode>, ControlError> =>
    Effect.gen(function* () {
      const control = yield* tabs.controlOf(tab)
      // Numbering goes on from the tab's nextRef. The refs are handed out before the frames inside
      // are read, because each of those takes nextRef afresh as its own base.
      const request = { op: "snapshot", base: control.nextRef, ref, urls } as const
      const { outline, from, next } = yield* frames.script(tab, frame, request, SnapshotResult)
      handOut(control, from, next, frame)
      return yield* withFrames(tab, frame, treeOf(outline), urls)
    })

  // Returns the same nodes when none holds a frame, and copies only the branches that lead to one.
  // Frames are read one after the other, which keeps two of them from starting at the same ref.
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

  // The address is checked after the frame is found but before any script of ours reads from it. A
  // refusal fails with "Denied", which the callers treat differently.
  const openFrame = Effect.fnUntraced(function* (tab: TabId, parent: DriverFrame, token: string) {
    const frame = yield* frames.childFrame(tab, parent, token)
    const url = yield* frames.addressOf(tab, frame)
    if (!(yield* mayRead(url))) return yield* fail("Denied", `The user did not allow reading ${hostOf(url)}`)
    return frame
  })

  // A frame that fails for whatever reason, a refusal included, keeps its line with "(not loaded)"
  // added, so the rest of the snapshot still arrives.
  const withDocument = (tab: TabId, parent: DriverFrame, node: SnapshotNode, token: string, urls: boolean) =>
    openFrame(tab, parent, token).pipe(
      Effect.flatMap((frame) => readFrame(tab, frame, null, urls)),
      Effect.map((children) => ({ ...node, children })),
      Effect.catch(() => Effect.succeed({ ...node, line: `${node.line} (not loaded)` })),
    )

  const snapshot = Effect.fnUntraced(function* (tab: TabId, options: SnapshotOptions) {
    const { control } = yield* tabs.clientOf(tab)
    // A bad pattern is refused before the page is touched or the lock is taken.
    const problem = options.find === null ? undefined : patternProblem(options.find)
    if (problem !== undefined) return yield* fail("Invalid", problem)
    const ref = options.ref === null ? null : yield* frames.refOf(options.ref)
    const frame = yield* ref === null ? frames.mainFrame(tab) : frames.frameOf(tab, ref)
    // One permit covers the whole tree, nested frames too, as they share the tab's count of refs.
    // Rendering needs no page and happens after the release.
    const tree = yield* control.lock.withPermit(readFrame(tab, frame, ref, options.urls))
    return yield* orFail<Outline>(renderSnapshot(tree, { ...options, maxChars: SNAPSHOT_MAX_CHARS }))
  })

  const text = Effect.fnUntraced(function* (tab: TabId, input: string | null) {
    const ref = input === null ? null : yield* frames.refOf(input)
    const frame = yield* ref === null ? frames.mainFrame(tab) : frames.frameOf(tab, ref)
    return yield* frames.script(tab, frame, { op: "text", ref, maxChars: TEXT_MAX_CHARS }, TextResult)
  })

  // The script measures within its own frame, so the corner is first moved to the top page, and
  // the scroll offset then makes it a place on the whole page: a corner at y 20 with scrollY 500
  // gives 520. An element without size still gets a clip of 1 by 1.
  const clipOf = Effect.fnUntraced(function* (tab: TabId, ref: string) {
    const frame = yield* frames.frameOf(tab, ref)
    const box = yield* frames.script(tab, frame, { op: "rect", ref }, Box)
    const corner = yield* frames.toTop(tab, frame, box, false)
    return {
      x: corner.x + corner.scrollX,
      y: corner.y + corner.scrollY,
      width: Math.max(1, box.width),
      height: Math.max(1, box.height),
      scale: 1,
    }
  })

  /** Also pictures tell what frames show. A frame that can't be reached shows nothing yet. */
  const openFrames = (tab: TabId, within: DriverFrame, ref: string | null): Effect.Effect<void, ControlError> =>
    Effect.gen(function* () {
      // The ref narrows the search only in the frame it belongs to; frames found inside are
      // searched whole, hence the null further down. A refusal ends the walk, while a frame that
      // fails to open otherwise is passed over.
      const { tokens } = yield* frames.script(tab, within, { op: "frames", ref }, ShownFrames)
      for (const token of tokens) {
        const frame = yield* Effect.result(openFrame(tab, within, token))
        if (frame._tag === "Success") yield* openFrames(tab, frame.success, null)
        else if (frame.failure.reason === "Denied") return yield* frame.failure
      }
    })

  // Must run under the tab's lock. Permission for the frames comes first and measuring after it,
  // so the clip and the viewport are no older than the answers.
  const picture = Effect.fnUntraced(function* (tab: TabId, fullPage: boolean, input: string | null) {
    const { control, client } = yield* tabs.clientOf(tab)
    const ref = input === null ? null : yield* frames.refOf(input)
    yield* openFrames(tab, yield* ref === null ? frames.mainFrame(tab) : frames.frameOf(tab, ref), ref)
    const element = ref === null ? undefined : yield* clipOf(tab, ref)
    const { cssContentSize, cssVisualViewport: view } = yield* frames.cdp(
      tab,
      "Page.getLayoutMetrics",
      {},
      LayoutMetrics,
    )
    const { width, height } = cssContentSize
    // An element wins over the full page. With neither there is no clip, and the picture shows
    // what the viewport shows.
    const clip = element ?? (fullPage ? { x: 0, y: 0, width, height, scale: 1 } : undefined)
    /** The page is laid out anew for such a picture, which the user sees. */
    const beyond = clip !== undefined && !isWithin(clip, view)
    const params = { format: "png", ...(clip && { clip, captureBeyondViewport: beyond }) }
    const image = yield* pictureFrame(control.page, client, params, `Tab ${tab}`)
    // Needed only after a picture that went beyond the viewport, and addressed to the main frame
    // even if the element is in another.
    if (beyond) yield* frames.script(tab, yield* frames.mainFrame(tab), { op: "showScrollbar" }, Ok)
    return { image, points: clip?.width ?? view.clientWidth }
  })

  const screenshot = (tab: TabId, fullPage: boolean, ref: string | null): Effect.Effect<TabPicture, ControlError> =>
    Effect.flatMap(tabs.controlOf(tab), (control) =>
      unlessDialog(control, control.lock.withPermit(picture(tab, fullPage, ref))),
    )

  /** Fails when the page shows a frame that may not be read. */
  const guardFrames = (tab: TabId) => Effect.flatMap(frames.mainFrame(tab), (main) => openFrames(tab, main, null))

  return { snapshot, text, screenshot, guardFrames }
}

type View = (typeof LayoutMetrics.Type)["cssVisualViewport"]

/**
 * Touching edges count as within. In a view at pageY 500 that is 800 high, a box at 520 of height
 * 100 ends at 620 and fits; with height 900 it ends at 1420, past 1300, and doesn't.
 */
const isWithin = (box: Bounds, { pageX, pageY, clientWidth, clientHeight }: View) =>
  box.x >= pageX &&
  box.y >= pageY &&
  box.x + box.width <= pageX + clientWidth &&
  box.y + box.height <= pageY + clientHeight

const holdsFrame = ({ frame, children }: SnapshotNode): boolean => frame !== null || children.some(holdsFrame)

type Growing = SnapshotNode & { readonly children: Array<SnapshotNode> }

/**
 * Builds the tree from parallel lists in document order, where one index describes one node.
 * Depths 0, 1, 2, 1 give a root with two children, the first of which has a child of its own.
 */
const treeOf = ({ lines, depths, kinds, frames }: typeof SnapshotResult.Type.outline): ReadonlyArray<SnapshotNode> => {
  const top: Array<SnapshotNode> = []
  /** The last node at each depth. */
  const open: Array<Growing> = []
  lines.forEach((line, index) => {
    const [depth = 0, kind = 0] = [depths[index], kinds[index]]
    // The kind packs two flags: 1 is named, 2 is structural, 3 is both and 0 neither.
    const node: Growing = {
      line,
      named: kind % 2 === 1,
      structural: kind > 1,
      frame: frames[index] ?? null,
      children: [],
    }
    ;(open[depth - 1]?.children ?? top).push(node)
    // Replaces the earlier node of this depth, so later children go to the new one. Deeper entries
    // stay, which does no harm as long as the depth grows by one step at a time.
    open[depth] = node
  })
  return top
}
