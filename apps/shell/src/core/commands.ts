/*
 * Joins the makers of commands, actions, menus and quitting into one flat object over the same
 * cores; should two makers return the same name, the later spread wins.
 */
import { makeActions } from "./commands/actions/actions.ts"
import { makeFolderMenu } from "./commands/menus/folder-menu.ts"
import { makePageMenu } from "./commands/menus/page-menu.ts"
import { makeSiteMenu } from "./commands/menus/site-menu.ts"
import { makeTabMenu } from "./commands/menus/tab-menu.ts"
import { makeQuit } from "./commands/quit.ts"
import { makeRun } from "./commands/run.ts"
import type { Cores } from "./cores.ts"

/** Everything that the user asks the browser to do comes in here. */
export const makeCommands = (browser: Cores) => ({
  ...makeRun(browser),
  ...makeActions(browser),
  ...makePageMenu(browser),
  ...makeTabMenu(browser),
  ...makeSiteMenu(browser),
  ...makeFolderMenu(browser),
  ...makeQuit(browser),
})

/**
 * Derived from the makers, so a function added to one of them appears here too.
 */
export type Commands = ReturnType<typeof makeCommands>
