/*
 * Checks the order, bounds and visibility that the reconciler gives to a window's views. A small
 * stage holds a fake window, whose list of views runs from the bottom to the top, and a scene that
 * the tests change piece by piece. Changing the scene moves nothing until `layout` or `showTabs`
 * reads it again. Moves and hook calls go into one shared log, so a test can check what was done
 * as well as where things ended up.
 */
import type { Bounds, HostWindow, View } from "@ferrune/engine"
import { SplitId, TabId } from "@ferrune/protocol"
import { expect, it } from "vitest"
import type { TabRecord } from "../state/records.ts"
import { FakeView } from "../tabs/fake-page.ts"
import type { Scene } from "./scene.ts"
import { makeViewReconciler } from "./view-reconciler.ts"

/**
 * Each tab gets a fake view of its own, since views are told apart by identity.
 */
const tab = (id: string, over: Partial<TabRecord> = {}) =>
  ({ id: TabId.make(id), view: new FakeView(), problem: null, waking: null, ...over }) as TabRecord

const box = (x: number, y: number, width: number, height: number): Bounds => ({ x, y, width, height })
const FRAME = box(0, 0, 1200, 800)
/**
 * The room for a page with the scene's left edge at 200: 8 remain free above, below and to the
 * right, so the width is 1200 - 200 - 8 = 992 and the height 800 - 16 = 784.
 */
const PAGE = box(200, 8, 992, 784)

const makeStage = () => {
  const [a, b, driven] = [tab("a"), tab("b"), tab("driven")]
  const view = { ui: new FakeView(), overlay: new FakeView(), panel: new FakeView(), peek: new FakeView() }
  // Turns a view back into its short name, which keeps the expected stacks and logs readable.
  const nameOf = (one: View) =>
    Object.entries({ ...view, a: a.view, b: b.view, driven: driven.view }).find(([, known]) => known === one)?.[0]
  const views: Array<View> = []
  const calls: Array<string> = []
  const window = {
    views: () => views,
    contentSize: () => ({ width: 1200, height: 800 }),
    // The view leaves its old place before it is put in at the index, so the index counts without
    // it. The reconciler's `restack` reckons the same way on its own copy of the list, and the two
    // would drift apart otherwise.
    addView: (one: View, index = views.length) => {
      // Logged for a first insertion too, not just for a change of place.
      calls.push(`move ${nameOf(one)}`)
      if (views.includes(one)) views.splice(views.indexOf(one), 1)
      views.splice(index, 0, one)
    },
    removeView: (one: View) => void (views.includes(one) && views.splice(views.indexOf(one), 1)),
  } as Partial<HostWindow> as HostWindow
  // Read through functions by the reconciler, so `close` and `set` take effect at its next call.
  let closing = false
  let scene: Scene = {
    shown: [a],
    previewWidth: undefined,
    editing: false,
    active: a.id,
    split: undefined,
    fullScreen: null,
    driving: [],
    sidePanel: undefined,
    peek: undefined,
    overlayShown: false,
    overlayFits: "Window",
    splitDrop: false,
    findTab: null,
    cornerToast: false,
    left: 200,
    addressBar: "Sidebar",
  }
  const reconciler = makeViewReconciler(window, view.ui, view.overlay, () => scene, {
    hide: (hidden) => calls.push(`hide ${hidden.id}`),
    show: (shown) => calls.push(`show ${shown.id}`),
    publish: () => calls.push("publish"),
    closing: () => closing,
  })
  return {
    ...{ a, b, driven, view, calls, reconciler },
    set: (over: Partial<Scene>) => {
      scene = { ...scene, ...over }
    },
    close: () => {
      closing = true
    },
    stack: () => views.map(nameOf).join(" "),
    boundsOf: (one: View | null) => (one as FakeView).bounds,
    isVisible: (one: View | null) => (one as FakeView).visible,
  }
}

type Stage = ReturnType<typeof makeStage>

/**
 * Shares the room equally: two tabs get a size of 0.5 each.
 */
const split = (...tabs: ReadonlyArray<TabRecord>) => ({
  shown: tabs,
  split: { id: SplitId.make("s"), tabs: tabs.map(({ id }) => id), sizes: tabs.map(() => 1 / tabs.length) },
})

/**
 * The stack reads from the bottom to the top, so an overlay that is not shown comes first, beneath
 * the interface. The bounds name just the views that matter to a case. A preview 768 wide is
 * centred in the 992 of the page, at 200 + (992 - 768) / 2 = 312, while one of 1100 does not fit
 * and falls back to the whole page. A side panel 360 wide ends at 1192 and leaves a gap of 8 to
 * the page, which ends at 824.
 */
const scenes: ReadonlyArray<
  readonly [
    name: string,
    scene: (stage: Stage) => Partial<Scene>,
    stack: string,
    bounds: (stage: Stage) => ReadonlyArray<readonly [View | null, Bounds]>,
  ]
> = [
  [
    "one tab",
    () => ({}),
    "overlay ui a",
    ({ a, view }) => [
      [a.view, PAGE],
      [view.ui, FRAME],
      [view.overlay, FRAME],
    ],
  ],
  ["an overlay", () => ({ overlayShown: true }), "ui a overlay", ({ view }) => [[view.overlay, FRAME]]],
  [
    "the find bar over the searched pane",
    ({ a, b }) => ({ ...split(a, b), overlayShown: true, overlayFits: "FindBar", findTab: a.id, active: b.id }),
    "ui a b overlay",
    ({ view }) => [[view.overlay, box(324, 4, 372, 76)]],
  ],
  [
    "a toast",
    () => ({ overlayShown: true, overlayFits: "Toast" }),
    "ui a overlay",
    ({ view }) => [[view.overlay, box(540, 720, 312, 72)]],
  ],
  [
    "the zoom toast in the active pane's corner",
    ({ a, b }) => ({ ...split(a, b), overlayShown: true, overlayFits: "Toast", cornerToast: true }),
    "ui a b overlay",
    ({ view }) => [[view.overlay, box(544, 4, 152, 64)]],
  ],
  [
    "the places to drop a tab",
    () => ({ overlayShown: true, splitDrop: true }),
    "ui a overlay",
    ({ view }) => [[view.overlay, PAGE]],
  ],
  [
    "a peek above the overlay",
    ({ view }) => ({ overlayShown: true, peek: view.peek }),
    "ui a overlay peek",
    ({ view }) => [[view.peek, box(248, 72, 896, 696)]],
  ],
  [
    "a side panel beside a bar at the top",
    ({ view }) => ({ sidePanel: view.panel, addressBar: "TopBar" }),
    "overlay ui a panel",
    ({ a, view }) => [
      [a.view, box(200, 42, 624, 750)],
      [view.panel, box(832, 44, 360, 748)],
    ],
  ],
  [
    "a page in full screen",
    ({ a, b, view }) => ({ ...split(a, b), fullScreen: a.id, sidePanel: view.panel }),
    "overlay ui b panel a",
    ({ a }) => [[a.view, FRAME]],
  ],
  [
    "a page as on a tablet",
    () => ({ previewWidth: 768 }),
    "overlay ui a",
    ({ a }) => [[a.view, box(312, 8, 768, 784)]],
  ],
  ["a preview wider than the room", () => ({ previewWidth: 1100 }), "overlay ui a", ({ a }) => [[a.view, PAGE]]],
  [
    "a driven page behind the shown one",
    ({ driven }) => ({ driving: [driven] }),
    "overlay ui driven a",
    ({ driven }) => [[driven.view, PAGE]],
  ],
  [
    "a driven page while none is shown",
    ({ driven }) => ({ driving: [driven], shown: [], active: null }),
    "overlay driven ui",
    ({ driven }) => [[driven.view, PAGE]],
  ],
]

it.each(scenes)("lays out %s", (_, scene, stack, bounds) => {
  const stage = makeStage()
  stage.set(scene(stage))
  stage.reconciler.layout()
  expect(stage.stack()).toBe(stack)
  for (const [view, expected] of bounds(stage)) expect(stage.boundsOf(view)).toEqual(expected)
})

it("hides a page whose problem or capture the interface draws, and what lies behind it", () => {
  const { a, driven, view, set, reconciler, isVisible, stack } = makeStage()
  set({ driving: [driven], sidePanel: view.panel, editing: true })
  reconciler.layout()
  // While the shown page is hidden, the driven one lies beneath the interface, which spans the
  // whole window and so covers it.
  expect([isVisible(a.view), isVisible(view.panel), stack()]).toEqual([false, false, "overlay driven ui a panel"])
  set({ editing: false })
  // A problem hides the page alone; the side panel is back, as it depends on editing and full
  // screen.
  a.problem = { _tag: "Crashed" }
  reconciler.layout()
  expect([isVisible(a.view), isVisible(view.panel), stack()]).toEqual([false, true, "overlay driven ui a panel"])
  a.problem = null
  // Waking without a snapshot leaves the page visible, as there is no picture to draw in its
  // place.
  a.waking = { snapshot: null }
  reconciler.layout()
  expect([isVisible(a.view), stack()]).toEqual([true, "overlay driven ui a panel"])
})

it("raises the overlay in one move and leaves what lies right alone", () => {
  const { a, b, calls, set, reconciler } = makeStage()
  set(split(a, b))
  reconciler.layout()
  // Drops the moves that first brought the views into the window.
  calls.length = 0
  reconciler.layout()
  expect(calls).toEqual([])
  // From "overlay ui a b" to "ui a b overlay" takes one move of the overlay. A plain walk from the
  // bottom would move ui, a and b instead, three in all.
  set({ overlayShown: true })
  reconciler.layout()
  set({ overlayShown: false })
  reconciler.layout()
  expect(calls).toEqual(["move overlay", "move overlay"])
})

it("tells of tabs that come and go, and keeps a hidden page in the window while it is pictured", () => {
  const { a, b, calls, set, reconciler, stack } = makeStage()
  reconciler.showTabs()
  // The capture keeps the view of a in the window after b replaces it, beneath the interface where
  // it is not seen.
  const release = reconciler.capture(a.view!)
  set({ shown: [b], active: b.id })
  reconciler.showTabs()
  expect(calls.filter((call) => !call.startsWith("move"))).toEqual(["show a", "hide a", "show b"])
  expect(stack()).toBe("overlay a ui b")

  // Showing a again ends its capture during the layout, so the late `release` finds its token gone
  // and does nothing. Without that check it would take the shown page out of the window.
  set({ shown: [a], active: a.id })
  reconciler.showTabs()
  release()
  expect(stack()).toBe("overlay ui a")
})

it("publishes when the frame of the side panel changed, and touches nothing while the window closes", () => {
  const { a, view, calls, set, close, reconciler, stack } = makeStage()
  set({ sidePanel: view.panel })
  reconciler.layout()
  reconciler.layout()
  // The first layout publishes because no frame was known yet, and the second finds the same one.
  // This change moves the panel's frame, which makes two.
  set({ addressBar: "Unified" })
  reconciler.layout()
  expect(calls.filter((call) => call === "publish")).toHaveLength(2)
  // From here on neither the layout nor `detach` may take a view out, so the panel and a stay
  // although the scene has dropped the one and the test detaches the other.
  close()
  set({ sidePanel: undefined })
  reconciler.layout()
  reconciler.detach(a.view!)
  expect(stack()).toBe("overlay ui a panel")
})
