import type { Downloads } from "../features/downloads/downloads.ts"
import type { Media } from "../features/media/media.ts"
import type { Overlays } from "../features/overlays/overlays.ts"
import type { PageEngines } from "../features/page-engines/page-engines.ts"
import type { Permissions } from "../features/permissions/permissions.ts"
import type { Pictures } from "../features/pictures/pictures.ts"
import type { SidePanels } from "../features/side-panels/side-panels.ts"
import type { Usage } from "../features/usage/usage.ts"
import { type Commands, makeCommands } from "./commands.ts"
import type { Feature } from "./feature.ts"
import { makeTabPersistence, type TabPersistence } from "./profiles/tab-persistence.ts"
import { makeProfiles, type Profiles } from "./profiles.ts"
import type { Settings } from "./state/settings.ts"
import type { Surroundings } from "./surroundings.ts"
import { makeTabs, type Tabs } from "./tabs.ts"
import type { MainFrame } from "./window/main-frame.ts"
import { type MainWindow, makeWindow } from "./window.ts"

/** What the cores ask of the features. */
export interface Asked {
  /** All that any feature adds. */
  readonly features: Required<Feature>
  readonly overlays: Overlays
  readonly permissions: Permissions
  readonly pictures: Pictures
  readonly media: Media
  readonly sidePanels: SidePanels
  readonly pageEngines: PageEngines
  readonly downloads: Downloads
  readonly usage: Usage
}

/** The three cores, and what they share. */
export interface Cores extends Surroundings, Asked {
  readonly tabs: Tabs
  readonly profiles: Profiles
  readonly window: MainWindow
  readonly commands: Commands
  readonly persistence: TabPersistence
}

/** The cores and the features know each other, so each is looked up when it is asked. */
export const makeCores = (
  surroundings: Surroundings,
  settings: Settings,
  frame: MainFrame,
  asked: () => Asked,
): Cores => {
  const browser: Cores = {
    ...surroundings,
    get tabs() {
      return tabs
    },
    get profiles() {
      return profiles
    },
    get window() {
      return window
    },
    get commands() {
      return commands
    },
    get persistence() {
      return persistence
    },
    get features() {
      return asked().features
    },
    get overlays() {
      return asked().overlays
    },
    get permissions() {
      return asked().permissions
    },
    get pictures() {
      return asked().pictures
    },
    get media() {
      return asked().media
    },
    get sidePanels() {
      return asked().sidePanels
    },
    get pageEngines() {
      return asked().pageEngines
    },
    get downloads() {
      return asked().downloads
    },
    get usage() {
      return asked().usage
    },
  }
  const tabs = makeTabs(browser, settings.agentEnabled)
  const profiles = makeProfiles(browser, settings)
  const window = makeWindow(browser, frame, settings.prefs)
  const commands = makeCommands(browser)
  const persistence = makeTabPersistence(surroundings.storage, {
    profiles: () => profiles.all,
    tabs: tabs.all,
    tearingDown: window.tearingDown,
    foundSnapshots: (dir, names) => browser.pictures.snapshots.found(dir, names),
    groupOf: tabs.groupOf,
    groups: () => tabs.groups,
    setGroups: (groups) => {
      tabs.groups = groups
    },
    addTabs: tabs.addAll,
  })
  return browser
}
