/*
 * Runs rows of messages through update, each row from initialModel, and compares the resulting
 * model and the commands of the last step with what is expected. Browser states arrive as messages
 * too, so a test can put a click, a drop or a typed name between two states and see which side
 * wins. Commands are compared as values or by name and are not run, so timeouts and measurements
 * appear here as the messages that report them.
 */
import { revealElement } from "@ferrune/interface/runtime"
import { type BrowserState, DownloadId, FolderId, ProfileId, SplitId, TabId } from "@ferrune/protocol"
import { describe, expect, test } from "vitest"
import { someProfile, someState, someTab } from "../../../../packages/protocol/src/testing.ts"
import { sendCommand } from "../bridge/index.ts"
import type { Message } from "./message.ts"
import { initialModel, type Model } from "./model.ts"
import { bucketProgress } from "./sidebar/bucket.tsx"
import { ACTIVE_TAB } from "./tabs/active-tab.ts"
import { update } from "./update.ts"

/**
 * Tab c is the one with a name of its own in the states below; a and b go by their page titles.
 */
const [a, b, c] = [TabId.make("a"), TabId.make("b"), TabId.make("c")]
const folder = {
  id: FolderId.make("f"),
  profile: ProfileId.make("default"),
  name: "Trips",
  collapsed: false,
  parent: null,
  at: 0,
}

/**
 * Fields in over replace whole fields and don't reach into the profile. With activeTabId c, the
 * profile's own activeTabId therefore stays a, which some expectations below rely on.
 */
const day = (over: Partial<BrowserState> = {}): BrowserState =>
  someState({
    profiles: [someProfile({ activeTabId: a })],
    tabs: [someTab("a"), someTab("b"), someTab("c", { name: "Mine" })],
    activeTabId: a,
    folders: [folder],
    ...over,
  })

const showing = (state: BrowserState): Message => ({ _tag: "ChangedBrowserState", state })

/** What a row of messages leaves behind: the model, and the names and arguments of the last update's commands. */
const after = (...messages: ReadonlyArray<Message>) => {
  let model = initialModel
  let commands: ReadonlyArray<unknown> = []
  for (const message of messages) {
    const next = update(model, message)
    model = next[0]
    // Each round overwrites the commands of the one before, and an update that returns no commands
    // counts as an empty list.
    commands = next[1] ?? []
  }
  return { model, commands }
}

const names = (commands: ReadonlyArray<unknown>) => commands.map((command) => (command as { name: string }).name)

// Each message follows a first state. For the app menu, the left edge 4.6 is rounded to 5 and the
// top 8 plus the height 28 gives 36, so the menu opens at the button's lower left corner.
test.each<[message: Message, sent: unknown]>([
  [{ _tag: "ClickedAddress" }, sendCommand({ _tag: "OpenPalette", mode: "CurrentTab" })],
  [
    { _tag: "ClickedFerruneApp", url: "https://x.example/" },
    sendCommand({ _tag: "OpenTab", input: "https://x.example/" }),
  ],
  [{ _tag: "EndedDragging" }, sendCommand({ _tag: "EndedTabDrag" })],
  [
    { _tag: "CompletedMeasureBucket", anchor: null, expanded: true },
    sendCommand({ _tag: "OpenDownloads", anchor: null, expanded: true }),
  ],
  [
    { _tag: "CompletedMeasureAppMenu", menu: "File", anchor: { x: 4.6, y: 8, width: 40, height: 28 } },
    sendCommand({ _tag: "ShowAppMenu", menu: "File", x: 5, y: 36 }),
  ],
])("$_tag sends its command", (message, sent) => {
  const { model, commands } = after(showing(day()), message)
  expect(commands).toEqual([sent])
  // These messages only ask for something; the model must be equal to the one from before the
  // message.
  expect(model).toEqual(after(showing(day())).model)
})

// Two changes must reveal the active tab: d arriving ahead of it in the list, and its own zone
// turning into Favorite.
test("the active tab stays in view when new tabs come in above it or it is pinned, and only then", () => {
  const state = day()
  const arrived = { ...state, tabs: [someTab("d"), ...state.tabs] }
  const moved = state.tabs.map((tab) => (tab.id === state.activeTabId ? { ...tab, zone: "Favorite" as const } : tab))
  for (const next of [arrived, { ...state, tabs: moved }]) {
    // Looks at the last command alone, so others may come before the reveal, such as the
    // transition for moved tabs.
    const [reveal] = after(showing(state), showing(next)).commands.slice(-1)
    expect(reveal).toEqual(revealElement(ACTIVE_TAB))
  }
  // A new state object with the same contents isn't a change and must not scroll the list.
  expect(after(showing(arrived), showing({ ...arrived })).commands).toEqual([])
})

test("without a button to open at, menus stay closed", () => {
  const anchor = null
  for (const message of [
    { _tag: "CompletedMeasureSiteControls", anchor },
    { _tag: "CompletedMeasureNew", anchor },
    { _tag: "CompletedMeasureAppMenu", menu: null, anchor },
  ] as const)
    expect(after(showing(day()), message).commands).toEqual([])
})

// These messages need a browser state to work on. Until there is one, they must leave the model as
// it was and send nothing.
test("before the first state nothing can be selected, resized or dropped", () => {
  const item = { _tag: "Tab", id: a } as const
  const slot = { _tag: "Zone", zone: "Today", index: 0 } as const
  for (const message of [
    { _tag: "ClickedTab", id: a },
    { _tag: "PressedSidebarEdge" },
    { _tag: "PressedSplitDivider", id: SplitId.make("s"), index: 0 },
    { _tag: "Dropped", item, slot },
  ] as const)
    expect(after(message)).toEqual({ model: initialModel, commands: [] })
})

describe("a clicked tab", () => {
  // Reads the active tab in both places that hold it, the browser and its first profile, since a
  // click has to change them together.
  const shown = ({ browser, selecting }: Model) => [browser?.activeTabId, browser?.profiles[0]?.activeTabId, selecting]

  test("is shown as active until the state names it, or another", () => {
    const clicked = [showing(day()), { _tag: "ClickedTab", id: b }] as const
    // While a click is unanswered, selecting holds the clicked tab and the one to go back to.
    const pending = [b, b, { id: b, from: a }]
    expect(shown(after(...clicked).model)).toEqual(pending)
    // This state still names a, as it would if it had left before the click arrived, so b must
    // stay shown as active.
    expect(shown(after(...clicked, showing(day({ closedTabs: 1 }))).model)).toEqual(pending)
    // A state that names neither a nor b settles the matter: c is active, and the pending click is
    // dropped.
    expect(shown(after(...clicked, showing(day({ activeTabId: c }))).model)).toEqual([c, a, null])
    // Here the clicked tab is gone from the list, so there is nothing left to wait for and a is
    // active again.
    expect(shown(after(...clicked, showing(day({ tabs: [someTab("a")] }))).model)).toEqual([a, a, null])
  })

  test("gives way to the tab before the first click when the main process doesn't answer", () => {
    // The second click must keep a as the tab to go back to. Taking b, which was itself only
    // pending, would fall back to a tab that no state ever named as active.
    const { model } = after(
      showing(day()),
      { _tag: "ClickedTab", id: b },
      { _tag: "ClickedTab", id: c },
      { _tag: "ExpiredSelecting" },
    )
    expect(shown(model)).toEqual([a, a, null])
  })

  test("waits for the state when a split is on either side", () => {
    // Clicking b would bring up a split, and in the second case clicking a would leave one.
    // Neither is shown ahead of the state.
    const splits = [{ id: SplitId.make("s"), tabs: [b, c], sizes: [0.5, 0.5] }]
    const { model } = after(showing(day({ splits })), { _tag: "ClickedTab", id: b })
    expect(shown(model)).toEqual([a, a, null])
    const beside = after(showing(day({ splits, activeTabId: b })), { _tag: "ClickedTab", id: a })
    expect(beside.model.selecting).toBeNull()
  })
})

describe("renaming", () => {
  const begun = (id: TabId) => showing(day({ renamingTab: id }))
  const renamed = (id: TabId, name: string) => [sendCommand({ _tag: "RenameTab", id, name })]

  test("begins with the state, once, and puts the focus into the field", () => {
    // The order counts: the field is revealed, then focused, and then its text is selected.
    expect(names(after(showing(day()), begun(b)).commands)).toEqual([
      "elements/Reveal",
      "elements/Focus",
      "elements/SelectText",
    ])
    // A repeated state with the same renamingTab must not put the label back over what was typed.
    expect(after(begun(b), { _tag: "TypedTabName", value: "x" }, begun(b)).model.tabName).toBe("x")
  })

  // The last column is the name that goes out. An empty one stands for having no own name, so
  // Escape sends it for b but sends "Mine" for c.
  test.each<[name: string, id: TabId, messages: ReadonlyArray<Message>, sent: string]>([
    ["Enter sends what was typed", b, [{ _tag: "TypedTabName", value: "" }, { _tag: "PressedEnterInTabName" }], ""],
    ["Enter alone sends the label", b, [{ _tag: "PressedEnterInTabName" }], "Page b"],
    [
      "leaving sends too",
      b,
      [
        { _tag: "TypedTabName", value: "New" },
        { _tag: "BlurredTabName", id: b },
      ],
      "New",
    ],
    [
      "Escape keeps the own name",
      c,
      [{ _tag: "TypedTabName", value: "x" }, { _tag: "PressedEscapeInTabName" }],
      "Mine",
    ],
    ["Escape keeps having none", b, [{ _tag: "PressedEscapeInTabName" }], ""],
  ])("%s", (_, id, messages, sent) => {
    const { model, commands } = after(begun(id), ...messages)
    expect(commands).toEqual(renamed(id, sent))
    // A field can still lose its focus after the renaming is over. That late blur must send
    // nothing, or the name would go out a second time.
    expect(update(model, { _tag: "BlurredTabName", id })[1]).toBeUndefined()
  })

  test("keeps the text that is selected while the page changes its title", () => {
    // The new title arrives while nothing has been typed. The field keeps its first text, "Page
    // b", but Enter sends the label as it is now, "New".
    const retitled = day({ renamingTab: b, tabs: [someTab("a"), someTab("b", { title: "New" })] })
    const { model } = after(begun(b), showing(retitled))
    expect(model.firstTabName).toBe("Page b")
    expect(after(begun(b), showing(retitled), { _tag: "PressedEnterInTabName" }).commands).toEqual(renamed(b, "New"))
  })

  test("doesn't begin again while the old state still asks for it, but may once it was over", () => {
    const sent = [begun(b), { _tag: "PressedEnterInTabName" }] as const
    // The second state still has renamingTab b because the answer to Enter isn't in it yet. Only
    // after a state without it may the same tab be renamed again.
    expect(after(...sent, begun(b)).model.renamingTab).toBeNull()
    expect(after(...sent, showing(day()), begun(b)).model.renamingTab).toBe(b)
  })

  test("isn't ended by the field of the one before, which goes late", () => {
    // The blur names its tab, which is how a late one from b can be told from one that would end
    // the renaming of c.
    const next = after(begun(b), { _tag: "PressedEnterInTabName" }, begun(c), { _tag: "BlurredTabName", id: b })
    expect(next.model.renamingTab).toBe(c)
  })

  test("a folder goes its own way beside a tab", () => {
    // The second state asks for tab b and no longer for the folder, so the folder's renaming ends
    // as the tab's begins.
    const both = after(showing(day({ renamingFolder: folder.id })), begun(b))
    expect([both.model.renaming, both.model.renamingTab]).toEqual([null, b])
    const { commands } = after(showing(day({ renamingFolder: folder.id })), { _tag: "PressedEnterInFolderName" })
    expect(commands).toEqual([sendCommand({ _tag: "RenameFolder", id: folder.id, name: "Trips" })])
  })
})

test("only tabs that change their places are drawn in a transition", () => {
  const moved = [someTab("b"), someTab("a"), someTab("c")]
  // The order changes here too, but along with the profile: these are another profile's tabs, not
  // tabs that moved.
  const elsewhere = { activeProfileId: ProfileId.make("other"), tabs: moved }
  expect(names(after(showing(day()), showing(day({ tabs: moved }))).commands)).toEqual(["drawing/Transition"])
  expect(names(after(showing(day()), showing(day(elsewhere))).commands)).toEqual([])
  const retitled = [someTab("a", { title: "New" }), someTab("b"), someTab("c")]
  expect(names(after(showing(day()), showing(day({ tabs: retitled }))).commands)).toEqual([])
})

// Tabs a and b share the screen in a split and c is hidden. A busy page suppresses the transition
// if it is one of the two on screen.
test.each([
  ["the shown page wakes", "a", { waking: true }, []],
  ["the shown page loads", "a", { loading: true }, []],
  ["the page beside it loads", "b", { loading: true }, []],
  ["a hidden page loads", "c", { loading: true }, ["drawing/Transition"]],
])("a transition never waits for a page to draw: %s", (_, busy, change, expected) => {
  const shown = { activeTabId: a, splits: [{ id: SplitId.make("pair"), tabs: [a, b], sizes: [0.5, 0.5] }] }
  // The order goes from a, b, c to c, a, b in each case, so a missing transition can only come
  // from the busy page.
  const tabs = ["c", "a", "b"].map((id) => someTab(id, id === busy ? change : {}))
  expect(names(after(showing(day(shown)), showing(day({ ...shown, tabs }))).commands)).toEqual(expected)
})

test("what was dropped moves like any other tab", () => {
  const moved = day({ tabs: [b, a, c].map((id) => someTab(id)) })
  const slot = { _tag: "Zone", zone: "Today", index: 0 } as const
  // The last message is the state with b in first place. Its transition must still come although
  // the drop was already known.
  const dropped = [showing(day()), { _tag: "Dropped", item: { _tag: "Tab", id: b }, slot }, showing(moved)] as const
  expect(names(after(...dropped).commands)).toEqual(["drawing/Transition"])
})

test("a drop on the pages ends the drag in the sidebar", () => {
  // The overlay shows that the drag has gone over to the pages. When the next state comes without
  // it, both the dragged tab and the slot noted meanwhile are cleared.
  const { model } = after(
    showing(day()),
    { _tag: "StartedDraggingTab", id: b },
    showing(day({ overlay: { _tag: "SplitDrop", tab: b } })),
    { _tag: "DraggedOver", slot: { _tag: "Zone", zone: "Today", index: 1 } },
    showing(day()),
  )
  expect([model.dragging, model.dropSlot]).toEqual([null, null])
})

test("the sidebar's edge asks for widths that it may have, and only for new ones", () => {
  // The state with sidebarWidth arrives between the press and the drag, so the width in force is
  // the one compared with the wanted width.
  const dragged = (dx: number, sidebarWidth = 260) =>
    after(showing(day()), { _tag: "PressedSidebarEdge" }, showing(day({ sidebarWidth })), {
      _tag: "DraggedSidebarEdge",
      dx,
    }).commands
  // A pull of 500 is cut to the upper limit of 440. If the sidebar is already that wide, nothing
  // is sent.
  expect(dragged(500)).toEqual([sendCommand({ _tag: "ResizeSidebar", width: 440 })])
  expect(dragged(500, 440)).toEqual([])
})

test("pointing at the downloads opens them only if the pointer stays and nothing else is open", () => {
  const open = { overlay: { _tag: "Palette", mode: "NewTab" } } as const
  // Entering starts the wait, and CompletedHoverIntent reports its end. An open palette or a
  // LeftBucket in between makes that report count for nothing.
  const pointed = [{ _tag: "EnteredBucket" }, { _tag: "CompletedHoverIntent" }] as const
  expect(names(after(showing(day()), ...pointed).commands)).toEqual(["elements/Measure"])
  expect(after(showing(day(open)), ...pointed).commands).toEqual([])
  expect(after(showing(day()), pointed[0], { _tag: "LeftBucket" }, pointed[1]).commands).toEqual([])
})

test("the bucket's ring needs every running download to know its size", () => {
  const download = (receivedBytes: number, totalBytes: number) => ({
    id: DownloadId.make(String(totalBytes)),
    name: "file",
    url: "",
    state: "Progressing" as const,
    receivedBytes,
    totalBytes,
    startedAt: 0,
  })
  // The sizes are added up before dividing: 30 of 120 bytes is 0.25, not the mean of 0.1 and 1. A
  // total of 0 means an unknown size and gives null, as does an empty list.
  expect(bucketProgress([download(10, 100), download(20, 20)])).toBe(0.25)
  expect(bucketProgress([download(10, 100), download(20, 0)])).toBeNull()
  expect(bucketProgress([])).toBeNull()
})
