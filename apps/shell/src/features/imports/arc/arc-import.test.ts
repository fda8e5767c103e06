/*
 * Checks how the looks of Arc's spaces become themes, and how a whole library is imported into a
 * test browser. The import gets a reader with fixed answers and callbacks onto the fixture's tabs,
 * profiles and overlays, so its results can be read from the browser as well as from its state.
 * The library holds one case each of a duplicate, an address that is already open and an empty
 * space, and some steps are made to fail.
 */
import type { ArcItem, ArcLibrary, ArcSelection, Theme } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, test } from "vitest"
import { inBrowser, type TestBrowser } from "../../../core/browser-fixture.ts"
import type { ProfileRecord } from "../../../core/state/records.ts"
import { makeArcImport, type NewProfile } from "./arc-import.ts"
import { ArcImportProblem, type ArcReader } from "./arc-reader.ts"
import { arcThemes } from "./themes.ts"

/**
 * The name serves as id, title and host, and the folders are the path from the outermost inwards.
 */
const item = (name: string, ...folders: ReadonlyArray<string>): ArcItem => ({
  id: name,
  url: `https://${name}.example/`,
  title: name,
  favicon: null,
  folders: folders.map((id) => ({ id, name: id })),
})
const space = (id: string, ...pinned: ReadonlyArray<ArcItem>) => ({ id, title: id, icon: "🌿", colors: [], pinned })
/**
 * "mail" is both a favourite and pinned in Garden, and "open" will already be open in the browser:
 * these are the two that get skipped.
 */
const library: ArcLibrary = {
  favorites: [item("mail"), item("open")],
  spaces: [
    space("Garden", item("seeds", "Beds"), item("roses", "Beds"), item("mail")),
    space("Travel", item("alps")),
    space("Empty"),
  ],
  cookies: { count: 2, sites: 1 },
  extensions: ["dark", "words"].map((id) => ({ id, name: id, icon: null, installed: false })),
}
const everything: ArcSelection = {
  favorites: true,
  spaceIds: ["Garden", "Travel", "Empty"],
  cookies: true,
  extensionIds: ["dark", "words"],
}

/**
 * Parts run from 0 to 1: 0.2, 0.4 and 0.6 of 255 are 51, 102 and 153, which is #336699.
 */
const colour = { red: 0.2, green: 0.4, blue: 0.6 }
const background = {
  single: {
    _0: {
      contentOverBackgroundAppearance: "light",
      style: { color: { _0: { blendedSingleColor: { _0: { color: colour, modifiers: { noiseFactor: 0.3 } } } } } },
    },
  },
}
/**
 * Differs from the light colour in its red alone, so the dark look has to be #006699.
 */
const semanticColorPalette = { appearanceBased: { dark: { background: { ...colour, red: 0 } } } }
const themed = (id: string, title: string | undefined, windowTheme: object) => ({
  id,
  title,
  customInfo: { windowTheme },
})
/**
 * Holds a container without spaces, a title with spaces around it, a space without a title and one
 * without any look.
 */
const SIDEBAR = JSON.stringify({
  sidebar: {
    containers: [
      {},
      {
        spaces: [
          themed("Travel", " Travel ", { background, semanticColorPalette }),
          themed("x", undefined, { background }),
          { id: "plain" },
        ],
      },
    ],
  },
})

// Travel has a dark colour too and becomes adaptive, "x" has none and stays fixed, and "plain"
// gets no theme at all.
test("the looks of spaces become themes, for light and dark where both are known", () => {
  const light = { colors: ["#336699"], intensity: 1, grain: 0.3, scheme: "Light" }
  expect(arcThemes(SIDEBAR)).toEqual([
    {
      id: "arc-Travel",
      name: "Travel",
      origin: "Arc",
      look: { _tag: "Adaptive", light, dark: { ...light, colors: ["#006699"], scheme: "Dark" } },
    },
    { id: "arc-x", name: "Arc Space 1", origin: "Arc", look: { _tag: "Fixed", backdrop: light } },
  ])
  // JSON of another shape gives undefined, which is not the same as an empty list of themes.
  expect(arcThemes("[]")).toBeUndefined()
})

/**
 * Gives the profile an empty list of extensions and an installer that refuses "words". The others
 * are noted in an array shared by the profiles.
 */
const withExtensions = (profile: ProfileRecord, installed: Array<string>) => {
  Object.assign(profile.session.extensions, {
    list: () => [],
    install: (id: string) =>
      id === "words" ? Effect.fail(new Error("gone")) : Effect.sync(() => installed.push(id) > 0),
  })
  return profile
}

/**
 * Draws the pinned tree as nested lists: a tab is its title, a folder a list that starts with its
 * name.
 */
const outline = (browser: TestBrowser, { pinnedTree }: ProfileRecord) => {
  const draw = (nodes: ProfileRecord["pinnedTree"]): ReadonlyArray<unknown> =>
    nodes.map((node) => (node._tag === "Tab" ? browser.tabs.get(node.id)?.title : [node.name, ...draw(node.children)]))
  return draw(pinnedTree)
}

test(
  "favourites, spaces and extensions find their places, and what fails is told once",
  inBrowser(function* (browser) {
    const installed: Array<string> = []
    const made: Array<NewProfile> = []
    const target = withExtensions(browser.profiles.shown, installed)
    browser.add("Today", "https://open.example/")
    const { actions, commands, state } = makeArcImport({
      reader: {
        readLibrary: () => Effect.succeed({ _tag: "Ready", library }),
        readThemes: Effect.succeed<ReadonlyArray<Theme> | undefined>(arcThemes(SIDEBAR)),
        // Cookies fail on purpose: the rest of the import has to go on and report the message.
        importCookies: () => Effect.fail(new ArcImportProblem({ message: "Refused" })),
      } as unknown as ArcReader,
      overlay: () => browser.overlays.shown,
      overlayExiting: () => browser.overlays.exiting,
      openOverlay: browser.overlays.open,
      publish: () => {},
      runFork: browser.runFork,
      shownProfile: () => browser.profiles.shown,
      publicProfiles: () => browser.profiles.all,
      isOpen: (profile) => browser.profiles.all.includes(profile),
      // What is open in a profile, by address, which is how "open" is found to be there already.
      addressesIn: (owner) => new Set(owner.order.flatMap(({ id }) => browser.tabs.get(id)?.url ?? [])),
      addTabs: browser.tabs.addAsleep,
      makeProfile: (profile) =>
        Effect.sync(() => {
          // Noted before the fixture makes the profile, as the fixture is given only the name and
          // would lose the theme and the icon.
          made.push(profile)
          return withExtensions(browser.addProfile(profile.name), installed)
        }),
      iconUrl: (icon) => icon,
    })
    // The library is read first and the selection made from it afterwards, with a pass after each
    // so that the forked work can finish.
    actions.ImportFromArc()
    yield* browser.pass()
    commands.ImportFromArc({ _tag: "ImportFromArc", selection: everything })
    yield* browser.pass()

    // Of the six items, one becomes a favourite, three are pinned and two skipped. "words" fails
    // in both profiles but is told once, and "dark" counts once too.
    expect(state().arcImport).toEqual({
      _tag: "Done",
      favorites: 1,
      pinned: 3,
      profiles: 1,
      skipped: 2,
      cookies: 0,
      extensions: 1,
      problems: ["Refused", "words couldn't be installed from the Chrome Web Store."],
    })
    // Garden goes into the shown profile and Empty has nothing to bring, so only Travel gets a
    // profile of its own.
    expect(made).toMatchObject([{ name: "Travel", theme: { id: "arc-Travel" }, icon: { emoji: "🌿" } }])
    const travel = browser.profiles.all.find(({ id }) => id === "Travel")
    expect([outline(browser, target), travel && outline(browser, travel)]).toEqual([
      [["Beds", "seeds", "roses"]],
      ["alps"],
    ])
    // Twice, because the shown profile and the new one each get their own.
    expect(installed).toEqual(["dark", "dark"])
  }),
)
