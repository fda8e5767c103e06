import type { BrowserContext } from "../../context.ts"
import type { SecondaryWindowOperations } from "../../operations.ts"
import { makeLittleWindowGrowth } from "./little-window-growth.ts"
import { makeLittleWindowToolbar } from "./little-window-toolbar.ts"
import { makeLittleWindows } from "./little-windows.ts"
import { makePeek } from "./peek.ts"

/** Pages that are shown elsewhere than in a tab. */
export const makeSecondaryWindows = (browser: BrowserContext): SecondaryWindowOperations => ({
  ...makePeek(browser),
  ...makeLittleWindows(browser),
  ...makeLittleWindowGrowth(browser),
  ...makeLittleWindowToolbar(browser),
})
