import type { BrowserContext } from "../context.ts"
import type { CommandOperations } from "../operations.ts"
import { makeActions } from "./actions/actions.ts"
import { makeFolderMenu } from "./menus/folder-menu.ts"
import { makePageMenu } from "./menus/page-menu.ts"
import { makeSiteMenu } from "./menus/site-menu.ts"
import { makeTabMenu } from "./menus/tab-menu.ts"
import { makeNumbered } from "./numbered.ts"
import { makeQuit } from "./quit.ts"
import { makeRun } from "./run.ts"

/** Everything that the user asks the browser to do comes in here. */
export const makeCommands = (browser: BrowserContext): Omit<CommandOperations, "showWindow"> => ({
  ...makeRun(browser),
  ...makeActions(browser),
  ...makeNumbered(browser),
  ...makePageMenu(browser),
  ...makeTabMenu(browser),
  ...makeSiteMenu(browser),
  ...makeFolderMenu(browser),
  ...makeQuit(browser),
})
