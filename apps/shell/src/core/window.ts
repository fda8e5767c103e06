/*
 * Puts the main window together from the native window, its variables and the parts that each
 * handle one concern. The parts get the whole `browser` and reach one another through
 * `browser.window` instead of importing each other. The result is one flat object.
 */
import type { MessageBox, Page } from "@ferrune/engine"
import type { LayoutPrefs } from "@ferrune/protocol"
import type { Cores } from "./cores.ts"
import { makePreferences } from "./state/preferences.ts"
import { makePublishing } from "./state/publishing.ts"
import { makeState } from "./state/state.ts"
import { makeAppIcon } from "./window/dock-icon.ts"
import { makeLayout } from "./window/layout.ts"
import { makeLittleWindowGrowth } from "./window/little/little-window-growth.ts"
import { makeLittleWindowToolbar } from "./window/little/little-window-toolbar.ts"
import { makeLittleWindows } from "./window/little/little-windows.ts"
import { makeOwnFind } from "./window/little/own-find.ts"
import { makePeek } from "./window/little/peek.ts"
import type { NativeWindow } from "./window/native-window.ts"
import { makeSidebarMotion } from "./window/sidebar-motion.ts"
import { windowVariables } from "./window/variables.ts"
import { makeWindowShowing } from "./window/window-events.ts"

/** The main window, the small ones beside it, and what their documents are told. */
export const makeWindow = (browser: Cores, native: NativeWindow, prefs: LayoutPrefs) => {
  // Looks at the small windows and documents anew on each call, since they come and go, while the
  // two views of the native window are fixed.
  const isUiPage = (page: Page): boolean =>
    page === native.ui.page ||
    page === native.overlayView.page ||
    browser.window.littleWindows.values().some(({ toolbar }) => toolbar.page === page) ||
    browser.features.documents().some((document) => document.page === page)

  // The names of all parts share one space: where two are equal, the later spread wins without a
  // word. Spreading also copies values, so a field reassigned later on `native` isn't seen here.
  return {
    ...native,
    ...windowVariables(prefs),
    isUiPage,
    /** Asks over the main window; answers the number of the button. */
    ask: (box: MessageBox) => browser.desktop.ask(native.host, box),
    tearingDown: (): boolean => browser.window.closing || native.host.isDestroyed(),

    ...makeWindowShowing(browser),
    ...makeLayout(browser, native),
    ...makeSidebarMotion(browser),
    ...makeAppIcon(browser),

    ...makeState(browser),
    ...makePublishing(browser),
    ...makePreferences(browser),

    ...makePeek(browser),
    ...makeLittleWindows(browser),
    ...makeLittleWindowGrowth(browser),
    ...makeLittleWindowToolbar(browser),
    ...makeOwnFind(browser),
  }
}

/**
 * Follows from what is returned, so a member added to a part needs no second declaration.
 */
export type MainWindow = ReturnType<typeof makeWindow>
