/*
 * Ties tabs, profiles, window, commands and persistence into one `browser` object that each of
 * them receives while it is made. Getters defer the lookups, so the parts can refer to each other
 * in a circle. Services and features come through functions, and so may be made after `makeCores`
 * has returned.
 */
import type { Asked, Services } from "./asked.ts"
import { type Commands, makeCommands } from "./commands.ts"
import { makeTabPersistence, type TabPersistence } from "./profiles/tab-persistence.ts"
import { makeProfiles, type Profiles } from "./profiles.ts"
import type { Settings } from "./state/settings.ts"
import type { Surroundings } from "./surroundings.ts"
import { makeTabs, type Tabs } from "./tabs.ts"
import type { NativeWindow } from "./window/native-window.ts"
import { type MainWindow, makeWindow } from "./window.ts"

/** The three cores, and what they share. */
export interface Cores extends Surroundings, Services, Asked {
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
  native: NativeWindow,
  services: () => Services,
  asked: () => Asked,
): Cores => {
  // Copying this object by spreading would read every getter at once and fix the values, which
  // undoes the late lookup.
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
    // `asked()` is called anew at each read, so nothing may read this before the caller can answer
    // it.
    get features() {
      return asked().features
    },
    get overlays() {
      return services().overlays
    },
    get permissions() {
      return services().permissions
    },
    get pictures() {
      return services().pictures
    },
    get media() {
      return services().media
    },
    get sidePanels() {
      return services().sidePanels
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
  // The order matters: a getter whose constant is not yet set throws. While `makeTabs` runs, none
  // of the five can be read; `makeWindow` could already read tabs and profiles.
  const tabs = makeTabs(browser, settings.agentEnabled)
  const profiles = makeProfiles(browser, settings)
  const window = makeWindow(browser, native, settings.prefs)
  const commands = makeCommands(browser)
  const persistence = makeTabPersistence(browser)
  return browser
}
