/*
 * Builds the Till object that verbs and sheets work with, and the function that draws it. Verbs
 * change the shared state and call render or open; the drawer then corrects the view, marks the
 * root, draws the contents of the screens and finally handles scrolling and keyboard. The till,
 * its register client and the drawer refer to each other, so these links are functions that are
 * called only after everything exists.
 */
import type { AddOns } from "./addons/add-ons.ts"
import { dispatchAction } from "./dispatcher.ts"
import { DrawingRoot } from "./drawing/drawing-root.ts"
import { contents, frame } from "./drawing/screens.ts"
import type { TillElement, TillEnvironment } from "./environment.ts"
import { NOTHING } from "./markup/html.ts"
import { SCREENS, SLOTS, VERBS } from "./modules.ts"
import { makeRegisterClient } from "./register/make-register-client.ts"
import { newId } from "./rules/identifiers.ts"
import { mayDo } from "./rules/permissions.ts"
import type { Settings } from "./settings.ts"
import { SheetKeyboard } from "./sheets/sheet-keyboard.ts"
import { firstState, type TillState } from "./state.ts"
import type { Till } from "./till.ts"

export type Confirm = (question: string) => boolean

/**
 * Has to run after the drawing, when the new line is on the page. The request is cleared before
 * the search, so it scrolls at most once, even if the line isn't found.
 */
const revealLine = (root: TillElement, state: TillState): void => {
  const lineId = state.lineToReveal
  if (lineId === null) return
  state.lineToReveal = null
  const lines = [...root.querySelectorAll(".tk-line")]
  lines.find((line) => line.getAttribute("data-line") === lineId)?.scrollIntoView?.({ block: "nearest" })
}

/**
 * Writes only a changed value, so a redraw doesn't touch the root for nothing.
 */
const mark = (root: TillElement, name: string, value: string): void => {
  if (root.getAttribute(name) !== value) root.setAttribute(name, value)
}

const drawer = (till: Till, root: TillElement, drawing: DrawingRoot) => {
  const keyboard = new SheetKeyboard()
  return (): void => {
    const { state } = till
    // Ordering and paying need a ticket. The correction comes first because the marks and the
    // contents below depend on the view.
    if (state.ticket === null && (state.view === "order" || state.view === "pay")) state.view = "floor"
    mark(root, "data-view", state.view)
    mark(root, "data-menu-open", state.view === "order" && state.catalogue.open ? "1" : "0")
    for (const [id, content] of contents(till, SCREENS)) drawing.draw(id, content)
    revealLine(root, state)
    // The page of a document in memory has the keyboard.
    if (root.ownerDocument !== undefined) keyboard.follow(root as unknown as Element)
  }
}

/**
 * Gives an action started by code the shape of a click on the root; there is no real event to
 * stop, so its methods do nothing.
 */
const clickOf = (target: TillElement) => ({ target, preventDefault: () => {}, stopPropagation: () => {} })

export interface TillParts {
  readonly environment: TillEnvironment
  readonly root: TillElement
  readonly settings: Settings
  readonly addOns: AddOns
  readonly confirm: Confirm
}

/** Puts the till together on its root element; nothing is drawn yet. */
export const makeTill = (parts: TillParts): { readonly till: Till; readonly drawing: DrawingRoot } => {
  const { environment, root, settings, addOns, confirm } = parts
  const { document, window } = environment
  const state = firstState(settings, window)
  const drawing = new DrawingRoot(document)
  const till: Till = {
    environment,
    settings,
    state,
    addOns,
    register: makeRegisterClient({
      // A function, because till has no value yet while its own object is being built.
      till: () => till,
      environment,
      shopKey: settings.shopKey,
      online: environment.navigator.onLine !== false,
    }),
    // draw is declared further down, so it is wrapped; calling render before that line has run
    // would throw.
    render: () => draw(),
    redraw: (id, content) => drawing.redraw(id, content),
    slot: (name) => SLOTS[name]?.(till) ?? NOTHING,
    toast: (message, kind = "") => window.zintToast?.(message, kind),
    confirm,
    can: (permission) => mayDo(settings.permissions, state.staff?.role, permission),
    newId: (prefix) => newId(prefix, window.crypto),
    open: (sheet) => {
      // There is one place for a sheet, so opening one replaces the sheet shown before.
      state.sheet = sheet
      draw()
    },
    go: (address) => {
      environment.location.href = address
    },
    act: (verb, argument = "") => dispatchAction(till, VERBS, verb, argument, root, clickOf(root)),
    // Null means that the field isn't on the page, whereas an emptied field gives an empty string;
    // callers rely on the difference to keep or clear a text.
    field: (id) => document.getElementById(id)?.value ?? null,
    focusSoon: (id) => {
      // Waits for the next frame, so a field drawn just after this call can still be found.
      environment.requestAnimationFrame(() => document.getElementById(id)?.focus?.())
    },
  }
  const draw = drawer(till, root, drawing)
  root.className = "pos"
  // Lays down the frame before the first drawing, which fills its parts by id.
  root.innerHTML = frame().text
  return { till, drawing }
}
