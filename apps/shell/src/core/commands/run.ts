/*
 * Gathers the handlers of all core commands into one table and runs each command by its tag. The
 * features come first: a handler of theirs replaces the core's for the same tag.
 */
import type { ShellCommand } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import type { Handlers } from "./handlers.ts"
import { overlayCommands } from "./overlay-commands.ts"
import { profileCommands } from "./profile-commands.ts"
import { settingCommands } from "./setting-commands.ts"
import { sidebarCommands } from "./sidebar-commands.ts"
import { siteCommands } from "./site-commands.ts"
import { tabCommands } from "./tab-commands.ts"
import { windowCommands } from "./window-commands.ts"

/**
 * If two groups had a handler for the same tag, the one spread later would win.
 */
const coreCommands = (browser: Cores) => ({
  ...tabCommands(browser),
  ...sidebarCommands(browser),
  ...overlayCommands(browser),
  ...siteCommands(browser),
  ...profileCommands(browser),
  ...settingCommands(browser),
  ...windowCommands(browser),
})

/** The commands that are left to the features. */
export type FeatureCommands = Omit<Handlers, keyof ReturnType<typeof coreCommands>>

/** Carries out what the interface asks for. */
export const makeRun = (browser: Cores) => {
  const core: Partial<Handlers> = coreCommands(browser)
  return {
    run: (command: ShellCommand) => {
      // Usage is told of the command before a handler is looked up, so commands that have none are
      // reported too; those then do nothing.
      browser.usage.ranCommand(command)
      const handler = browser.features.commands[command._tag] ?? core[command._tag]
      ;(handler as ((command: ShellCommand) => void) | undefined)?.(command)
    },
  }
}
