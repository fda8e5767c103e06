/*
 * Shows the window's interface in a preview, works it with pointer and keyboard, and checks what
 * it draws and which commands it sends. Each journey names the state to begin with and may give a
 * size. The object preview holds that state: preview.change alters it as the application would,
 * and preview.sent gathers the commands. The main interface is in one frame and what lies over it
 * in another, so code that runs in the page says which frame it means. Commands stay until a check
 * takes them, so leftovers have to be cleared before a new step.
 */
import { once } from "node:events"
import { createServer, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { type ActionId, type BrowserState, ONE_PASSWORD_MOD } from "@ferrune/protocol"
import { expect } from "vitest"
// What lies over the window is tried in the same browser.
import "./overlay-controls.ts"
import { PATIENCE } from "./patience.ts"
import { atRest, each, expectSent, journey, page, shown } from "./previewed-window.ts"

/**
 * Replaces the named fields of one tab and leaves the other tabs the same objects. The values
 * travel as JSON inside the code, so they must be plain data.
 */
const changeTab = (id: string, over: object) =>
  page.evaluate(`preview.change({
    tabs: preview.state.tabs.map((tab) => (tab.id === "${id}" ? { ...tab, ...${JSON.stringify(over)} } : tab)),
  })`)

journey("tabs and folders are dragged to where they shall be", "state=day", async () => {
  // Opens the second folder, whose empty place is one of the targets below.
  await page.click(".folder:nth-child(2) .select")
  await page.find(".folder:nth-child(2):not(.collapsed)")
  await atRest()
  // Takes away what the click sent, so the first check sees the drag alone.
  await page.sent()
  // Each row has the tab, the place to drop it and the command expected. A place is either a
  // selector or a distance from where the drag began: { x: 72, y: 0 } is 72 px to the right.
  for (const [id, place, moves] of [
    ["radio", ".favorites", { _tag: "MoveTab", id: "radio", zone: "Favorite", index: 6 }],
    ["courrier", { x: 72, y: 0 }, { _tag: "MoveTab", id: "courrier", zone: "Favorite", index: 1 }],
    ["radio", ".profile-name", { _tag: "MovePinnedTab", id: "radio", folder: null, index: 0 }],
    ["radio", ".folder:nth-child(2) .empty", { _tag: "MovePinnedTab", id: "radio", folder: "clients", index: 0 }],
    ["radio", "[data-tab=four]", { _tag: "CreateFolder", at: "four", add: "radio" }],
    ["radio", ".new-tab", { _tag: "MoveTab", id: "radio", zone: "Today", index: 0 }],
    ["radio", { x: 0, y: 40 }, { _tag: "MoveTab", id: "radio", zone: "Today", index: 6 }],
  ] as const) {
    await page.drag(`[data-tab=${id}]`, place)
    // Exactly one command stands between beginning and end. A drag that sent a move for each place
    // it passed would fail here.
    await expectSent({ _tag: "BeganTabDrag", id }, moves, { _tag: "EndedTabDrag" })
  }
  // A folder that is dragged sends no beginning, just its move and the end.
  await page.drag(".folder:nth-child(1) > .row", "[data-tab=four]")
  await expectSent({ _tag: "MoveFolder", id: "ecrins", parent: null, index: 2 }, { _tag: "EndedTabDrag" })

  // Room for the first favourite opens above the profile's name once a tab is dragged.
  await page.evaluate(`preview.change({ tabs: preview.state.tabs.filter(({ zone }) => zone !== "Favorite") })`)
  // The drag must not begin while the old favourites are still drawn, as it would find their place
  // instead of the room that opens.
  await page.until(`!frames[0].document.querySelector(".profile-pane.active .favorites")`)
  await page.drag("[data-tab=radio]", ".profile-name")
  await expectSent(
    { _tag: "BeganTabDrag", id: "radio" },
    { _tag: "MoveTab", id: "radio", zone: "Favorite", index: 0 },
    { _tag: "EndedTabDrag" },
  )
})

journey(
  "a tab dropped on a live folder stays where it is, and below all tabs becomes the last",
  "state=additions",
  async () => {
    // Fewer tabs, closed folders and no mods, groups or splits leave a list short enough to have
    // room below its last row.
    await page.evaluate(`{
      const { tabs, liveFolders, folders } = preview.state
      const shut = folders.map((folder) => ({ ...folder, collapsed: true }))
      const short = { tabs: tabs.slice(0, 13), liveFolders: liveFolders.slice(1), folders: shut }
      preview.change({ ...short, mods: [], groups: [], splits: [] })
    }`)
    await atRest()
    await page.drag("[data-tab=four]", ".live-folder > .row")
    // Ends 120 px below where the tab was, past the last row, which makes it the last of Today at
    // index 2.
    await page.drag("[data-tab=garde]", { x: 0, y: 120 })
    // The first drag has a beginning and an end but no move between them: a live folder takes no
    // tabs.
    await expectSent(
      { _tag: "BeganTabDrag", id: "four" },
      { _tag: "EndedTabDrag" },
      { _tag: "BeganTabDrag", id: "garde" },
      { _tag: "MoveTab", id: "garde", zone: "Today", index: 2 },
      { _tag: "EndedTabDrag" },
    )
  },
)

journey("what is renamed has its field in its place, and a favourite below the others", "state=day", async () => {
  // The first click of the two already selects the tab, and the second opens the field, which is
  // why both commands are expected.
  await page.click("[data-select-tab=atlas]", "left", 2)
  await page.find("[data-tab=atlas] input:focus")
  await page.type("Huts")
  await page.key("Enter")
  await expectSent(
    { _tag: "SelectTab", id: "atlas" },
    { _tag: "EditTabName", id: "atlas" },
    { _tag: "RenameTab", id: "atlas", name: "Huts" },
  )
  await expect.poll(() => shown("[data-tab=atlas] .label"), PATIENCE).toEqual(["Huts"])

  // Both clicks toggle the folder before its name is edited, so it ends folded or open as it was.
  await page.click(".folder .select", "left", 2)
  await page.find(".folder input:focus")
  await page.type("Alps")
  await page.key("Enter")
  await expectSent(
    { _tag: "ToggleFolderCollapsed", id: "ecrins" },
    { _tag: "ToggleFolderCollapsed", id: "ecrins" },
    { _tag: "EditFolderName", id: "ecrins" },
    { _tag: "RenameFolder", id: "ecrins", name: "Alps" },
  )
  await expect.poll(() => shown(".folder:first-child > .row"), PATIENCE).toEqual(["Alps"])

  // Here the renaming begins by the state and not by a double click, as it would when a command
  // from elsewhere asks for it.
  await page.evaluate(`preview.change({ renamingTab: "courrier" })`)
  await page.find(".renaming input:focus")
  await page.type("Post")
  await page.key("Enter")
  await expectSent({ _tag: "RenameTab", id: "courrier", name: "Post" })

  await page.evaluate(`preview.change({ renamingTab: "meteo" })`)
  await page.find(".split-row input:focus")
  // Escape also ends the renaming with a command; its empty name stands for no new name.
  await page.key("Escape")
  await expectSent({ _tag: "RenameTab", id: "meteo", name: "" })
})

/**
 * Handed to the preview as JSON in its address. The journey below expects the same values in the
 * commands.
 */
const services = {
  support: "https://help.example/",
  manageOrigin: "https://desk.example",
  appsPage: "https://apps.example/",
}

const runs = (id: ActionId) => ({ _tag: "RunAction", id })

/** A control, the command that it sends, and the mouse button if it isn't the left one. */
type Use = readonly [control: string, sends: object, button?: "right" | "middle" | "none"]

type Place = { readonly x: number; readonly y: number }
/**
 * A command may say where its menu or sheet belongs, either by x and y of its own or by an anchor.
 */
type Sent = object & Partial<Place> & { readonly anchor?: Place }

/**
 * Uses the controls one after the other and checks that each sends exactly one command, from its
 * own place. The state stands still meanwhile, so every control has to be there from the start.
 */
const useEach = async (uses: ReadonlyArray<Use>) => {
  // What the preview makes of a command could lie over the next control.
  await page.evaluate("preview.change = () => {}")
  for (const [control, sends, button] of uses) {
    // Pointing at a row makes room for its ×.
    await page.hover(control)
    const at = await page.find(control)
    // With "none" the pointer just rests on the control, and that alone must send the command.
    if (button !== "none") await page.click(control, button)
    // Takes the commands out as soon as there is one, so the next control starts with an empty
    // list.
    const sent = await page.until<ReadonlyArray<Sent>>("preview.sent.length > 0 && preview.sent.splice(0)", control)
    // Splits the position from the rest of the command, which is then compared exactly. A command
    // without a position counts as coming from the control itself, at distance 0. With the control
    // at 100, 20 and an anchor at 110, 36 the distance is about 19 px, which is within the 30
    // allowed.
    const commands = sent.map(({ x = at.x, y = at.y, anchor = { x, y }, ...command }) => {
      expect(Math.hypot(anchor.x - at.x, anchor.y - at.y), `from ${control} to what it opens`).toBeLessThan(30)
      return command
    })
    expect(commands, control).toEqual([sends])
  }
  // The function set above merely hid the inherited one, which comes back when it is deleted.
  await page.evaluate("delete preview.change")
}

journey(
  "the controls of the window send their commands",
  `state=busy&services=${encodeURIComponent(JSON.stringify(services))}`,
  async () => {
    // The sample can't go forward or to a previous track at first, and a disabled button sends
    // nothing.
    await changeTab("terres", { canGoForward: true })
    await page.evaluate(`preview.change({
      nowPlaying: preview.state.nowPlaying.map((playing) => ({ ...playing, canPrevious: true })),
    })`)
    // Waits until the change has been drawn, since nothing redraws once useEach has begun.
    await page.find("[aria-label='Previous Track']:enabled")
    // One control can appear several times with different buttons: left selects, middle closes and
    // right opens a menu. The bucket opens small when the pointer rests on it and expanded by a
    // click.
    await useEach([
      ["[aria-label=Menu]", { _tag: "ShowAppMenu", menu: null }],
      ["[aria-label='Hide Sidebar']", runs("ToggleSidebar")],
      ["[aria-label=Back]", runs("GoBack")],
      ["[aria-label=Forward]", runs("GoForward")],
      ["[aria-label='Site Controls']", { _tag: "OpenSiteControls" }],
      [".address .go", { _tag: "OpenPalette", mode: "CurrentTab" }],
      ["[aria-label='Copy Link']", runs("CopyUrl")],
      ["[aria-label=Reload]", runs("Reload")],
      ["[aria-label=Minimize]", { _tag: "PressWindowButton", button: "Minimize" }],
      ["[aria-label=Maximize]", { _tag: "PressWindowButton", button: "Zoom" }],
      ["[aria-label=Close]", { _tag: "PressWindowButton", button: "Close" }],

      [".home", { _tag: "ShowFerruneHome" }],
      ["[data-tab=courrier]", { _tag: "SelectTab", id: "courrier" }],
      ["[data-tab=agenda]", { _tag: "ShowTabMenu", id: "agenda" }, "right"],
      ["[data-tab=fil]", { _tag: "CloseTab", id: "fil" }, "middle"],
      [".profile-name", { _tag: "EditProfile", id: "default" }],
      [".profile-name", { _tag: "ShowProfileMenu", id: "default" }, "right"],
      [".folder .select", { _tag: "ToggleFolderCollapsed", id: "ecrins" }],
      [".folder .select", { _tag: "ShowFolderMenu", id: "ecrins" }, "right"],
      ["[data-tab=atlas] .close", { _tag: "CloseTab", id: "atlas" }],
      ["[data-tab=four] .close", { _tag: "RemoveTab", id: "four" }],
      [".divide button", runs("ClearToday")],
      [".new-tab", { _tag: "OpenPalette", mode: "NewTab" }],
      [".group .select", { _tag: "ToggleGroupCollapsed", id: "gear" }],
      [".group .close", { _tag: "CloseGroup", id: "gear" }],
      ["[data-tab=garde]", { _tag: "ShowTabMenu", id: "garde" }, "right"],
      [".part + .part .select", { _tag: "SelectTab", id: "lumen" }],
      [".part + .part .close", { _tag: "CloseTab", id: "lumen" }],
      [".part + .part", { _tag: "ShowTabMenu", id: "lumen" }, "right"],
      ["[data-tab=radio] .sound", { _tag: "ToggleTabMuted", id: "radio" }],

      [".status .button", { _tag: "StopAgents" }],
      [".status.ready", runs("RestartToUpdate")],
      [".bucket", { _tag: "OpenDownloads", expanded: false }, "none"],
      [".bucket", { _tag: "OpenDownloads", expanded: true }],
      ["nav [aria-label=Maison]", { _tag: "SelectProfile", id: "home" }],
      ["nav [aria-label=Maison]", { _tag: "ShowProfileMenu", id: "home" }, "right"],
      ["nav [aria-label=Atelier]", runs("EditTheme")],
      ["[aria-label=New]", { _tag: "ShowNewMenu" }],
      ["[aria-label='Support Ferrune']", { _tag: "OpenTab", input: services.support }],

      ["[aria-label=Pause]", { _tag: "ControlMedia", id: "radio", action: "Pause" }],
      ["[aria-label='Previous Track']", { _tag: "ControlMedia", id: "radio", action: "PreviousTrack" }],
      ["[aria-label='Next Track']", { _tag: "ControlMedia", id: "radio", action: "NextTrack" }],
      ["[aria-label=Mute]", { _tag: "ToggleTabMuted", id: "radio" }],
      [".media .body", { _tag: "SelectTab", id: "radio" }],
      ["[aria-label='Close Player']", { _tag: "DismissMedia", id: "radio" }],
    ])
    // The card behind has come out by then.
    await atRest()
    await useEach([["[aria-label=Play]", { _tag: "ControlMedia", id: "fil", action: "Play" }]])

    // With no active tab the window shows the page for a new one, whose controls come next. The
    // address then opens the palette for a new tab and no longer for the current one.
    await page.evaluate("preview.change({ activeTabId: null })")
    await useEach([
      [".new-tab-page .search", { _tag: "OpenPalette", mode: "NewTab" }],
      [".shortcuts button", { _tag: "OpenTab", input: "https://desk.example/manage/crm/contacts/clients" }],
      [".apps button", { _tag: "OpenTab", input: "https://desk.example/manage/sites" }],
      ["header .link", { _tag: "OpenTab", input: services.appsPage }],
      [".new-tab-page footer .link", runs("ReopenClosedTab")],
      [".address .go", { _tag: "OpenPalette", mode: "NewTab" }],
    ])
  },
  { width: 1280, height: 1200 },
)

journey(
  "the controls of mods, extensions and live folders send their commands",
  "state=additions&address=Sidebar&buttons=FullScreen",
  async () => {
    // Adds a side panel to close and a mod whose provider is missing, which is what brings up the
    // button to install it.
    await page.evaluate(`preview.change({
      sidePanel: { extension: "Notes", name: "Notes", icon: "", frame: { x: 800, y: 8, width: 360, height: 800 } },
      mods: [...preview.state.mods, ${JSON.stringify({
        manifest: ONE_PASSWORD_MOD,
        enabled: true,
        rows: [],
        status: "Ready",
        providerState: "Missing",
      })}],
    })`)
    const profile = "default"
    // What both uses of the extension have in common: a left click opens it, and a right click
    // asks for its menu.
    const extension = { _tag: "ActivateExtension", profile, id: "Lexique", alignment: "bottom right" }
    await useEach([
      ["[aria-label=Close]", { _tag: "PressWindowButton", button: "Close" }],
      ["[aria-label='Exit Full Screen']", { _tag: "PressWindowButton", button: "Zoom" }],
      ["[aria-label='Close side panel']", { _tag: "CloseSidePanel" }],
      [".extension-button", { ...extension, menu: false }],
      [".extension-button", { ...extension, menu: true }, "right"],
      [".mod-expand", { _tag: "OpenModCommand", profile, id: "vesk.focus", command: "sessions", detach: false }],
      ["[aria-label='Refresh Rome weather']", { _tag: "RefreshMod", profile, id: "weather.rome" }],
      [
        "[aria-label='Rome weather'] > button",
        { _tag: "OpenModLink", profile, id: "weather.rome", url: "https://fil.example/refuge" },
      ],
      ["[title='Install 1Password']", { _tag: "UseModProvider", profile, id: ONE_PASSWORD_MOD.id, action: "Install" }],
      [".live-folder .select", { _tag: "ToggleLiveFolderCollapsed", id: "Ready" }],
      [".live-folder .select", { _tag: "ShowLiveFolderMenu", id: "Ready" }, "right"],
      [
        ".live-folder li .select",
        { _tag: "OpenLiveFolderItem", id: "Ready", url: "https://github.com/refuges/atlas/pull/214" },
      ],
      ["[aria-label='Sign in to GitHub']", { _tag: "ConnectLiveFolder", id: "SignedOut" }],
    ])
  },
  { width: 1280, height: 1200 },
)

/** How the window and what is behind it are coloured. Two profiles are behind it while one gives way to the other. */
const colours = () =>
  each<string>(
    ".app, .backdrop:not([style*='opacity: 0'])",
    `{
      const { colorScheme, backgroundImage } = frames[0].getComputedStyle(e)
      return colorScheme + backgroundImage
    }`,
  )

journey("the window shows what changes, in the colours of its profile", "state=day", async () => {
  const file = { id: "1", name: "tents.pdf", url: "https://a.example/", receivedBytes: 1, totalBytes: 2, startedAt: 0 }
  // Each row is something to click or a change of the state, with a text that must then appear or
  // vanish.
  for (const [change, text] of [
    ["[data-tab=radio] .sound", "button: Unmute Radio Brume, en direct"],
    ["[data-tab=carnet]", "StaticText: carnet.example"],
    [".folder .select", "button: Carte des refuges"],
    [".group .select", "button: Panier, 3 articles"],
    ["[aria-label='Hide Sidebar']", "button: Nouvel onglet"],
    ["[aria-label='Show Sidebar']", "button: Nouvel onglet"],
    [{ downloads: [{ ...file, state: "Progressing" }] }, "button: Downloads, 1 in progress"],
    [{ downloads: [{ ...file, state: "Completed" }] }, "StaticText: tents.pdf downloaded"],
    [
      { update: { version: "1.0.0", status: { _tag: "UpToDate" }, manual: true } },
      "StaticText: Ferrune 1.0.0 is up to date",
    ],
    [{ agent: { enabled: true, clients: 1, driving: ["radio"] } }, "image: An agent is acting on this tab"],
  ] as const) {
    const isThere = async () => (await page.spoken()).includes(text)
    // Looks first and then waits for the opposite, so one loop serves both directions. Hiding the
    // sidebar takes "Nouvel onglet" away, and the next row, which shows the sidebar, brings the
    // same text back.
    const was = await isThere()
    if (typeof change === "string") {
      // Pointing first brings out controls that are hidden until the pointer is over their row.
      await page.hover(change)
      await page.click(change)
    } else await page.evaluate(`preview.change(${JSON.stringify(change)})`)
    await expect.poll(isThere, { ...PATIENCE, message: text }).toBe(!was)
  }
  // The active tab stays in sight in a folded folder.
  expect(await page.spoken()).toContain("button: Carnet de route")
  // Waits until something has been painted: some byte of the picture differs from zero, while an
  // untouched canvas has nothing but zeros.
  await page.until(`[...frames[0].document.querySelectorAll(".agent-orb-canvas")].every((orb) =>
    orb.getContext("2d").getImageData(0, 0, orb.width, orb.height).data.some(Boolean))`)

  await page.click("[aria-label='Copy Link']")
  await page.find(".toast")
  // The toast is in the frame over the window. Once it is gone this gives undefined, which the
  // last check of the toast waits for.
  const told = () => page.evaluate("frames.overlay.document.querySelector('.toast')?.textContent")
  expect(await told()).toBe("Copied URL")
  await page.evaluate(`preview.change({ toast: { id: 2, kind: "Zoomed", zoom: 110 } })`)
  await page.find(".toast[aria-label='Zoom 110%']")
  await page.evaluate("preview.change({ toast: null })")
  await expect.poll(told, PATIENCE).toBeUndefined()

  const light = expect.stringMatching(/^light/)
  const dark = expect.stringMatching(/^dark/)
  // Two entries: the window itself and the one profile behind it.
  expect(await colours()).toEqual([light, light])
  await page.evaluate(`preview.change({ appearance: "Dark" })`)
  await expect.poll(colours, PATIENCE).toEqual([dark, dark])
  const [, before = ""] = await colours()
  await page.click("nav [aria-label=Maison]")
  // While one profile gives way to the other there are three entries, so this waits for the end of
  // the change. The background must then differ from the one before.
  await expect.poll(colours, PATIENCE).toEqual([dark, expect.not.stringContaining(before)])
  // The pane of the new profile has slid all the way to the left edge.
  await expect.poll(() => each(".profile-pane.active", "e.getBoundingClientRect().x"), PATIENCE).toEqual([0])
  await page.evaluate("preview.change({ windowOpacity: 0.4 })")
  await expect.poll(() => each(".backdrops", "frames[0].getComputedStyle(e).opacity"), PATIENCE).toEqual(["0.4"])
  // The bar above the pages takes the window's buttons from a sidebar that goes.
  await page.evaluate(`preview.change({ addressBar: "TopBar", sidebarVisible: false })`)
  await page.find(".top-bar [aria-label=Close]")
})

journey("tabs are closed one after the other while the rows still move", "state=day", async () => {
  /** The rows below have their new places then, and only slide there. */
  const whenGone = (id: string) => page.until(`!frames[0].document.querySelector("[data-tab=${id}]")`)
  // Nothing waits for rest here, on purpose: the next click falls while the rows slide, and must
  // still hit the tab that it is meant for.
  await page.click("[data-tab=musee]", "middle")
  await whenGone("musee")
  await page.click("[data-tab=radio] .close")
  await whenGone("radio")
  await page.click("[data-tab=garde] .close")
  await expectSent(...["musee", "radio", "garde"].map((id) => ({ _tag: "CloseTab", id })))
})

journey("a press counts for the row where it began, though that moves on meanwhile", "state=day", async () => {
  // Takes away the row of another tab in the very moment of the press, so the list moves under a
  // pointer that is still down.
  await page.evaluate(`{
    const close = () => preview.change({ tabs: preview.state.tabs.filter(({ id }) => id !== "garde") })
    frames[0].document.addEventListener("pointerdown", close, { once: true })
  }`)
  // A drag by nothing is a press and a release at the same place, with time in between for the
  // rows to move.
  await page.drag("[data-tab=radio] .close", { x: 0, y: 0 })
  await page.until(`!frames[0].document.querySelector("[data-tab=garde]")`)
  // The release may lie over a different row by now, yet the command names the tab where the press
  // began, and there is just one.
  await expectSent({ _tag: "CloseTab", id: "radio" })
})

// One event for each swipe: a pause between two would end it.
journey("a swipe shows the next profile, a short one the same again", "state=day", async () => {
  expect(await shown("[aria-label=Maison] .tab")).toEqual(["Le Fil", "Agenda familial"])
  // Counts the events that arrive, so the test can tell that a swipe has been seen before it looks
  // at the result.
  await page.evaluate(`globalThis.wheels = 0; frames[0].addEventListener("wheel", () => wheels++)`)
  // 180 px are enough to change the profile. The 60 px back are too few, so the pane returns to
  // Maison.
  for (const [at, dx] of [180, -60].entries()) {
    await page.wheel(".profile-viewport", dx, 0)
    await page.until(`wheels === ${at + 1}`)
    await page.find(".profile-pane.active[aria-label=Maison]")
    // The pane must also come to rest at the edge, and not stay where the swipe left it.
    await expect.poll(() => each(".profile-pane.active", "e.getBoundingClientRect().x"), PATIENCE).toEqual([0])
  }
  // One command for two swipes: the short one sends none.
  await expectSent({ _tag: "SelectProfile", id: "home" })
})

journey("rows move to their new places, unless less motion is asked for", "state=day", async () => {
  // Wraps the browser's function to note whether a transition begins, and what name a row below
  // has at that moment. It is bound to the document because it fails when it is called without it.
  await page.evaluate(`{
    const { document } = frames[0]
    const start = document.startViewTransition.bind(document)
    globalThis.moved = []
    document.startViewTransition = (options) => {
      const transition = start(options)
      moved.push(frames[0].getComputedStyle(document.querySelector("[data-tab=terres]")).viewTransitionName)
      return transition
    }
  }`)
  for (const [id, reduced] of [
    ["musee", true],
    ["radio", false],
  ] as const) {
    await page.preferReducedMotion(reduced)
    // The setting has to have reached the page before the click, or the row would still move by
    // the old one.
    await page.until(`frames[0].matchMedia("(prefers-reduced-motion)").matches === ${reduced}`)
    await page.click(`[data-tab=${id}]`, "middle")
    await expect.poll(() => shown(`[data-tab=${id}]`), PATIENCE).toEqual([])
    // The first round adds nothing to the list. The second adds one entry, so just one transition
    // was begun in both rounds.
    expect(await page.evaluate("moved")).toEqual(reduced ? [] : ["tab-terres"])
  }
})

journey(
  "the keyboard alone reaches a tab and its buttons, and goes on from the next when it is closed",
  "state=day",
  async () => {
    // The frame needs the focus before an element in it can receive keys.
    await page.evaluate(`frames.main.focus(); frames.main.document.querySelector("[data-select-tab=radio]").focus()`)
    // Enter selects the tab, Tab goes to its sound button, Enter mutes, Tab goes to the closing
    // button and Enter closes.
    for (const key of ["Enter", "Tab", "Enter", "Tab", "Enter"]) await page.key(key)
    await expectSent(
      { _tag: "SelectTab", id: "radio" },
      { _tag: "ToggleTabMuted", id: "radio" },
      { _tag: "CloseTab", id: "radio" },
    )
    const focused = "frames.main.document.activeElement.dataset.selectTab"
    // Without this step the focus would be lost with the row, and the keyboard would have to start
    // over.
    await expect.poll(() => page.evaluate(focused), PATIENCE).toBe("musee")
  },
)

journey(
  "a divider is dragged until a pane is at its narrowest, and evened by a double click",
  "state=split",
  async () => {
    const widths = () => each(".pane", "Math.round(e.getBoundingClientRect().width)")
    await page.drag(".split-divider", { x: 300, y: 0 })
    // The drag asks for more than there is. The pane stops at 240, and both together keep their
    // 724 px: 484 + 240 now, twice 362 after the double click.
    await expect.poll(widths, PATIENCE).toEqual([484, 240])
    await page.click(".split-divider", "left", 2)
    await expect.poll(widths, PATIENCE).toEqual([362, 362])

    // Clears what the divider sent, so the sidebar's commands stand alone.
    await page.sent()
    await page.drag(".sidebar-edge", { x: 60, y: 0 })
    await expect.poll(() => each(".sidebar", "e.offsetWidth"), PATIENCE).toEqual([320])
    const sent = (await page.sent()).map(({ _tag }) => _tag)
    // How many steps a drag sends in between isn't fixed, so just the first and the last count.
    expect([sent[0], sent.at(-1)]).toEqual(["BeginSidebarResize", "EndSidebarResize"])
    // Until the pane has followed, it lies over the edge.
    await page.until(`frames[0].document.elementFromPoint(317, 400).matches(".sidebar-edge")`)
    // The double click takes the sidebar from 320 px back to 260.
    await page.click(".sidebar-edge", "left", 2)
    await expect.poll(() => each(".sidebar", "e.offsetWidth"), PATIENCE).toEqual([260])
  },
)

journey("a page that failed says why, also while it wakes, and is tried again", "state=problem", async () => {
  // Both at once: a tab that is waking and has failed. The problem must win, as the check of
  // .waking shows.
  await changeTab("terres", { waking: true, problem: { _tag: "LoadFailed", code: -202, description: "" } })
  await expect
    .poll(() => shown(".pane > * > :not(.mark)"), PATIENCE)
    .toEqual([
      "This site’s connection isn’t private",
      "Its certificate isn’t trusted, so the page wasn’t loaded.",
      "-202",
      "Try Again",
    ])
  expect(await shown(".waking")).toEqual([])
  await page.click(".problem button")
  await expectSent({ _tag: "ReloadTab", id: "terres" })
  // Without the problem the tab is merely waking, and the window shows its picture until the page
  // is there. A width above zero means that the picture has really loaded.
  await changeTab("terres", { problem: null, snapshot: "/preview/sample/ridges.svg" })
  await expect.poll(() => each(".pane img", "e.naturalWidth > 0"), PATIENCE).toEqual([true])
})

journey("an icon that doesn't load gives way to the tab's initial", "state=day", async () => {
  // An address that can never give a picture, so the image fails without a server.
  await changeTab("radio", { favicon: "data:image/png,broken" })
  await expect.poll(() => shown("[data-tab=radio] .placeholder"), PATIENCE).toEqual(["R"])
})

journey("an icon that is long in coming leaves its place to the tab's initial until then", "state=day", async () => {
  // Resolves with the response itself. The server thus leaves the request open, and the test
  // decides when the icon arrives.
  const asked = Promise.withResolvers<ServerResponse>()
  const site = createServer((_, response) => asked.resolve(response)).listen(0, "127.0.0.1")
  await once(site, "listening")
  await changeTab("radio", { favicon: `http://127.0.0.1:${(site.address() as AddressInfo).port}/` })
  const response = await asked.promise
  // The request is open at this point, so the initial must be there while the icon is still
  // awaited, not just after it failed.
  await expect.poll(() => shown("[data-tab=radio] .placeholder"), PATIENCE).toEqual(["R"])
  response
    .setHeader("content-type", "image/svg+xml")
    .end('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')
  await expect.poll(() => shown("[data-tab=radio] .placeholder"), PATIENCE).toEqual([])
  site.close()
})

const CAPTION = ["Minimize", "Maximize", "Close"]
const NAVIGATION = ["Hide Sidebar", "Back", "Forward"]
const ADDRESS = ["Search or enter URL", "Copy Link"]
const MENUS = ["Menu", "File", "Edit", "View", "Profiles", "Tabs", "Archive", "Extensions", "Window", "Help"]

// One journey for each place of the bar. The lists give the names in the order in which a screen
// reader meets them.
for (const [place, buttons] of Object.entries({
  Unified: [...MENUS, ...NAVIGATION, "Site Controls", ...ADDRESS, "Reload", ...CAPTION],
  TopBar: [...NAVIGATION, "Reload", ...ADDRESS, "Site Controls", ...CAPTION, "Menu"],
  Sidebar: [...CAPTION, "Menu", ...NAVIGATION, "Reload", ...ADDRESS, "Site Controls"],
}))
  journey(
    `the bar at ${place} names its buttons, and the smallest window has room for them beside a long address`,
    `state=day&address=${place}&buttons=Windows&sidebar=200`,
    async () => {
      // An address far wider than the window, with a warning beside it, takes as much room as
      // possible from the buttons.
      await changeTab("terres", {
        url: `https://${"long.".repeat(20)}example/${"path/".repeat(40)}`,
        certificateError: true,
      })
      await page.find(".not-secure")
      // Cuts off "button: ", which is 8 characters, and leaves the name. A button without a name
      // would become an empty text, which is refused below.
      const spoken = (await page.spoken()).filter((line) => line.startsWith("button: ")).map((line) => line.slice(8))
      // "Accueil Ferrune" is the first button after the bar, so what comes before it must be
      // exactly the bar's own.
      expect(spoken.slice(0, spoken.indexOf("Accueil Ferrune"))).toEqual(buttons)
      expect(spoken).not.toContain("")
      // Asks what lies at the middle of each enabled button. Where that is the button itself the
      // result is empty; otherwise it is the name of the button, which then shows in the failure.
      const covered = await each(
        ":is(header, .address) .icon-button:enabled",
        `{
          const { x, y, width, height } = e.getBoundingClientRect()
          return e.contains(frames[0].document.elementFromPoint(x + width / 2, y + height / 2)) ? "" : e.ariaLabel
        }`,
      )
      expect(covered.filter(Boolean)).toEqual([])
    },
    { width: 720, height: 480 },
  )

journey(
  "the bar across a wide window holds every menu, and mods before extensions",
  "state=additions&address=Unified&buttons=Windows",
  async () => {
    await page.click("[data-name='App.appMenu.View']")
    await page.until("preview.sent.length > 0")
    expect(await page.sent()).toMatchObject([{ _tag: "ShowAppMenu", menu: "View" }])
    // The toolbar's children stand in the order in which they are drawn, with the mods first.
    expect(await each(".toolbar > *", "e.ariaLabel")).toEqual(["Vesk mods", "Extensions"])
  },
  { width: 1280, height: 800 },
)

/** Whether the pointer reaches them. */
const reached = (selector: string) =>
  each<boolean>(
    selector,
    `{
      const { left, right, y, height } = e.getBoundingClientRect()
      return [left + 1, right - 1].every((x) => e.contains(frames[0].document.elementFromPoint(x, y + height / 2)))
    }`,
  )

for (const width of [720, 1280, 1440])
  journey(
    `the address has the middle of a bar ${width} px wide, and shows its host beside an agent, mods and many extensions`,
    "state=additions&address=Unified&buttons=Windows&no-sidebar",
    async () => {
      await page.evaluate(`preview.change({ agent: { enabled: true, clients: 1, driving: ["terres"] } })`)
      await page.find(".unified-bar .status")
      const [address] = await each<DOMRect>(".address", "e.getBoundingClientRect().toJSON()")
      // The address is centred when its left and right edges add up to the width: from 400 to 880
      // in a bar of 1,280 px.
      expect(address && address.left + address.right).toBe(width)
      const [host = 0] = await each<number>(".host", "e.getBoundingClientRect().width")
      // The host must keep some room however much stands beside it; 60 px is the least.
      expect(host).toBeGreaterThan(60)
      // The button of the agent's status and the three of the window, each reached at both of its
      // ends.
      expect(await reached(".unified-bar :is(.status button, .caption-buttons > *)")).toEqual([true, true, true, true])
    },
    { width, height: 480 },
  )

journey(
  "extensions that don't fit beside the address are in the bar for the keyboard alone",
  "state=additions&address=Unified&buttons=Windows",
  async () => {
    const first = await reached(".extension-button")
    // Two of the six fit at this width. The others are in the document but out of the pointer's
    // reach.
    expect(first).toEqual([true, true, false, false, false, false])
    // The focus has to bring the last one into view. After the blur the bar must look as it did at
    // first.
    await page.evaluate(`frames[0].document.querySelector(".extension-button:last-child").focus()`)
    await expect.poll(() => reached(".extension-button:last-child"), PATIENCE).toEqual([true])
    await page.evaluate(`frames[0].document.activeElement.blur()`)
    await expect.poll(() => reached(".extension-button"), PATIENCE).toEqual(first)
  },
  { width: 720, height: 480 },
)

journey(
  "a little window shows its own page, a toast in its place, and sends for itself",
  "state=additions&view=little&id=2",
  async () => {
    const page2 = { id: "2", profile: "home", url: "https://www.b.example/", title: "", favicon: null }
    const record = { ...page2, loading: false, canGoBack: true, canGoForward: false, toast: null }
    // Puts the record of another window first, so a window that took the first record instead of
    // the one with its own id would show "Other".
    const show = (over: object) =>
      page.evaluate(
        `preview.change({ razaziVavs: ${JSON.stringify([
          { ...record, id: "1", title: "Other" },
          { ...record, ...over },
        ])} })`,
      )
    await show({})
    await expect.poll(() => shown(".page > *"), PATIENCE).toEqual(["b", "b.example"])
    await show({ toast: { id: 1, kind: "CopiedUrl" } })
    await page.find(".saying")
    await show({ title: "🏔️ Huts" })
    // A symbol at the start of the title takes the place of the initial, while the title keeps it
    // as well.
    await expect.poll(() => shown(".page > *, .said"), PATIENCE).toEqual(["🏔️", "🏔️ Huts", "b.example", "Copied URL"])
    // This page can't go forward, so the click must send nothing. Otherwise its command would turn
    // up in the first check below, which wants Back alone.
    await page.click("[aria-label=Forward]")
    await useEach([
      ["[aria-label=Back]", { _tag: "NavigateRazaziVav", id: "2", navigation: "Back" }],
      ["[aria-label=Reload]", { _tag: "NavigateRazaziVav", id: "2", navigation: "Reload" }],
      [
        ".mod-expand",
        { _tag: "OpenModCommand", profile: "default", id: "vesk.focus", command: "sessions", detach: true },
      ],
      ["[aria-label='Copy Link']", { _tag: "CopyRazaziVavUrl", id: "2" }],
      [".little-arc-open", { _tag: "OpenRazaziVavInWindow", id: "2" }],
      ["[aria-label=Minimize]", { _tag: "PressWindowButton", button: "Minimize" }],
      ["[aria-label=Close]", { _tag: "PressWindowButton", button: "Close" }],
    ])
    await page.key("Escape")
    await expectSent({ _tag: "CloseOverlay" })
    await page.evaluate(`preview.change({ appearance: "Dark" })`)
    await expect
      .poll(() => each(".little-arc", "frames[0].getComputedStyle(e).colorScheme"), PATIENCE)
      .toEqual(["dark"])
  },
)

journey(
  "a mod's window shows the command that it was opened for, and closes",
  "state=additions&view=mod&id=vesk.focus&command=sessions",
  async () => {
    // The bar joins the name of the mod and that of the command, so the window has found both from
    // its address.
    await expect.poll(() => shown(".mod-titlebar .label"), PATIENCE).toEqual(["Focus tracker · Track focus sessions"])
    await page.find(".mod-window iframe")
    await page.click("[aria-label=Close]")
    await expectSent({ _tag: "PressWindowButton", button: "Close" })
  },
)

journey("with a thousand tabs, a new title touches one row", "state=many", async () => {
  // Waits until the row is drawn and has its name for moving, so that this late work isn't counted
  // as caused by the new title.
  await expect.poll(() => each("[data-tab=tab-45]", "e.dataset.movesAs"), PATIENCE).toEqual(["tab-tab-45"])
  // Notes the tab of each row in which anything changes. A text node has no closest(), so its
  // parent is asked instead. A change outside the rows is noted as undefined and would fail the
  // check as well. The wait comes before the question, so other changes have at least 20 ms to
  // show up.
  const touched = await page.evaluate(`(async () => {
    const { document, MutationObserver } = frames.main
    const rows = new Set()
    const observer = new MutationObserver((changes) => {
      for (const { target } of changes) rows.add((target.closest ? target : target.parentElement).closest("li")?.dataset.tab)
    })
    observer.observe(document, { subtree: true, childList: true, attributes: true, characterData: true })
    const tabs = preview.state.tabs.with(45, { ...preview.state.tabs[45], title: "New title" })
    preview.change({ tabs })
    do await new Promise((resolve) => setTimeout(resolve, 20))
    while (!rows.has("tab-45"))
    return [...rows]
  })()`)
  expect(touched).toEqual(["tab-45"])
})

/**
 * This is a piece of code as text, put into what the page evaluates; it finds the list anew each
 * time.
 */
const LIST = `frames.main.document.querySelector(".profile-pane.active .tab-list")`

/** The numbers of the tabs whose rows are in sight; null for the room of rows that aren't drawn. */
const inSight = () =>
  page.evaluate<ReadonlyArray<number | null>>(`(() => {
    const { top, bottom } = ${LIST}.getBoundingClientRect()
    return [...${LIST}.querySelectorAll(":is(.tab, .gap):not([inert] *)")]
      .filter((row) => row.getBoundingClientRect().bottom > top && row.getBoundingClientRect().top < bottom)
      .map(({ dataset }) => (dataset.tab ? Number(dataset.tab.slice(4)) : null))
  })()`)

/**
 * Waits until the tab is in sight and no undrawn room is. Fewer than 120 rows may exist then, so
 * the list must not reach this by drawing all thousand.
 */
const untilFilledAround = async (tab: number) => {
  await expect
    .poll(inSight, PATIENCE)
    .toSatisfy((rows: Array<number | null>) => rows.includes(tab) && !rows.includes(null))
  expect((await each(".profile-pane.active .tab:not([inert] *)", "1")).length).toBeLessThan(120)
}

journey(
  "a long list draws the rows in sight, past folders and groups, and keeps its length",
  "state=many",
  async () => {
    // Tabs 0 to 199 go into a closed folder, 200 to 399 into an open one, and 500 to 699 into a
    // group. The list thus has rows that are hidden, nested and plain.
    await page.evaluate(`{
    const { tabs, activeProfileId: profile } = preview.state
    const folder = (id, at, collapsed) => ({ id, name: id, profile, parent: null, at, collapsed })
    preview.change({
      tabs: tabs.map((tab, at) => (at < 400 ? { ...tab, zone: "Pinned", folder: at < 200 ? "shut" : "open" } : tab)),
      folders: [folder("shut", 0, true), folder("open", 1, false)],
      groups: [{ id: "1", name: "Work", color: "Gray", collapsed: false, tabs: tabs.slice(500, 700).map(({ id }) => id) }],
      activeTabId: "tab-300",
    })
  }`)
    await untilFilledAround(300)
    await atRest()
    const length = await page.evaluate(`${LIST}.scrollHeight`)
    // One in the group, one far below it, one between the folders and the group, and the first one
    // in the open folder.
    for (const tab of [600, 900, 450, 200]) {
      await page.evaluate(`preview.change({ activeTabId: "tab-${tab}" })`)
      await untilFilledAround(tab)
      // Undrawn rows must take exactly the room that they have when drawn. Otherwise the length
      // would change with the place, and the list would jump.
      expect(await page.evaluate(`${LIST}.scrollHeight`)).toBe(length)
    }
    // The rows of the closed folder weren't in the list until now; opening it must draw them from
    // tab 0 on.
    await page.click(".folder.collapsed > .row > .select")
    await untilFilledAround(0)
  },
)

journey(
  "a list keeps its first rows in sight when it is drawn before its frame has its size",
  "state=day",
  async () => {
    const resize = (width: string, height: string) =>
      page.evaluate(`Object.assign(frames.main.frameElement.style, ${JSON.stringify({ width, height })})`)
    await page.evaluate(`preview.change({ activeTabId: null })`)
    // Makes the frame small before the tab becomes active, so the list may scroll to it in a size
    // that isn't the final one.
    await resize("300px", "150px")
    await page.evaluate(`preview.change({ activeTabId: "garde" })`)
    await page.until(`frames.main.document.querySelector("[data-tab=garde].active")`)
    // Empty values take the sizes set above away again, and the frame gets back its own.
    await resize("", "")
    await atRest()
    // In the full size the tab fits without scrolling, so nothing may be left of a scroll made in
    // the small one.
    expect(await page.evaluate(`${LIST}.scrollTop`)).toBe(0)
  },
)

journey("Today's first tab comes into sight with all that stands above it", "state=many", async () => {
  await untilFilledAround(50)
  // Scrolls until the line above Today lies 15 px past the upper edge. The first tab below it is
  // then nearly in sight while the line isn't.
  await page.evaluate(`${LIST}.scrollTop = ${LIST}.querySelector(".divide").offsetTop - ${LIST}.offsetTop + 15`)
  await page.evaluate(`preview.change({ activeTabId: "tab-40" })`)
  // Showing the tab alone would not do: the line above it has to come into sight too.
  await page.until(
    `${LIST}.querySelector(".divide").getBoundingClientRect().top >= ${LIST}.getBoundingClientRect().top`,
  )
})

journey("the keyboard walks a long list row by row, also from a row that was scrolled away", "state=many", async () => {
  // Joins the tab, its position and the size of the set as a screen reader gets them.
  const focused = () => each("li:focus-within", "[e.dataset.tab, e.ariaPosInSet, e.ariaSetSize].join()")
  await untilFilledAround(50)
  // Begins at the last button of a row, so the next Tab leads into the row below.
  await page.evaluate(`${LIST}.querySelector("[data-tab=tab-45] .close").focus()`)
  // The focused row is now far out of sight. It must stay in the document all the same, or the
  // focus would be lost.
  await page.evaluate(`${LIST}.scrollTop = ${LIST}.scrollHeight`)
  await untilFilledAround(999)
  for (let tab = 46; tab < 90; tab++) {
    await page.key("Tab")
    // Today begins with tab 40 and has 960 tabs. Tab 46 is therefore the seventh, 46 - 39, and the
    // size stays 960 though few rows are drawn.
    expect(await focused()).toEqual([`tab-${tab},${tab - 39},960`])
    // Goes on to the row's closing button, so that the next round begins from there.
    await page.key("Tab")
  }
  await untilFilledAround(89)
})

/** Presses a button of the question on screen as soon as that listens. */
const answerWith = async (label: string) => {
  // A question that is on its way out is inert and may still be there when the next one has come,
  // so it is passed over.
  const buttons = `[...frames.overlay.document.querySelectorAll(".prompt:not([inert]) .answers button")]`
  const isMeant = `(button) => !button.disabled && button.textContent === ${JSON.stringify(label)}`
  // nth-child counts from 1, hence the added one. A button that isn't found gives -1 and so 0,
  // which counts as not yet, and the wait goes on.
  const place = await page.until<number>(`1 + ${buttons}.findIndex(${isMeant})`, label)
  await page.click(`.prompt .answers button:nth-child(${place})`)
}

const asked = () => page.until<string>(`frames.overlay.document.querySelector(".prompt p")?.textContent`)

journey("a site gets the answer that its user presses", "state=day&overlay=PermissionPrompt", async () => {
  expect(await asked()).toBe("www.hautes-terres.example wants to use your camera and microphone")
  // Kept from the start, because an answer closes the question and each round has to put it back.
  const { overlay, prompt } = await page.evaluate<Pick<BrowserState, "overlay" | "prompt">>("preview.state")
  for (const [label, answer] of [
    ["Block", "Block"],
    ["Allow Once", "AllowOnce"],
    ["Allow", "Allow"],
  ] as const) {
    // The question gets the expected answer as its id, so the command shows that it belongs to
    // this round and not to the one before.
    await page.evaluate(`preview.change(${JSON.stringify({ overlay, prompt: { ...prompt, id: answer } })})`)
    await answerWith(label)
    // The second command comes when the question has left the screen, so the next round doesn't
    // begin while it is still going.
    await expectSent({ _tag: "AnswerPermissionPrompt", id: answer, answer }, { _tag: "FinishedOverlayExit" })
  }
})

journey("a site that asks for a sign-in gets what is typed, or nothing", "state=day&overlay=SignIn", async () => {
  expect(await asked()).toBe("refuge.example asks you to sign in“Gardiens”")
  const { overlay, signIn } = await page.evaluate<Pick<BrowserState, "overlay" | "signIn">>("preview.state")
  const credentials = { username: "ada", password: "s3cret" }
  // Enter and the button must send what was typed. Cancel sends null although the fields are
  // filled.
  for (const [id, finish, sent] of [
    ["1", () => page.key("Enter"), credentials],
    ["2", () => answerWith("Sign In"), credentials],
    ["3", () => answerWith("Cancel"), null],
  ] as const) {
    await page.evaluate(`preview.change(${JSON.stringify({ overlay, signIn: { ...signIn, id } })})`)
    // Waits for the focus in the new question, so that no letter goes to the one before.
    await page.find(".prompt:not([inert]) [autocomplete=username]:focus")
    await page.type(credentials.username)
    await page.key("Tab")
    await page.type(credentials.password)
    await finish()
    await expectSent({ _tag: "AnswerSignIn", id, credentials: sent }, { _tag: "FinishedOverlayExit" })
  }
})
