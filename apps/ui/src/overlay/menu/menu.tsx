/*
 * Draws the browser's context menu, one panel for each open level, and turns keys, pointer moves
 * and clicks into a new cursor or a command to the browser. Both kinds of input go through the
 * cursor functions, and the panels are placed anew from the trail on each draw. Choosing and
 * dismissing only send a command and leave the model alone, since what is shown follows from the
 * menu in the browser's state. While the menu is open, one element bears the focus name, and the
 * focus command sent after a move relies on it.
 */
import { glyphIcon } from "@ferrune/interface/kit"
import { focusElement, named, onDocument, revealElement, type Send, subscription } from "@ferrune/interface/runtime"
import { hasOverlay, type MenuEntry, type OpenMenu } from "@ferrune/protocol"
import { sendCommand } from "../../bridge/index.ts"
import { defineLayer, type LayerModel, type LayerNext, type LayerProps } from "../layer/index.ts"
import { onPointing } from "../search/index.ts"
import { cursorAt, isHighlighted, MENU_KEYS, MENU_START, type MenuCursor, menuKeyStep } from "./cursor.ts"
import { type MenuPanel, menuPanels } from "./panels.ts"

type MenuMessage =
  | { readonly _tag: "BlurredWindow" }
  | { readonly _tag: "PressedKey"; readonly key: string }
  | { readonly _tag: "HoveredRow"; readonly level: number; readonly index: number }
  | { readonly _tag: "LeftRow"; readonly level: number }
  | { readonly _tag: "ClickedRow"; readonly level: number; readonly index: number }

/**
 * A loss of focus shorter than this does not dismiss the menu.
 */
const KEYBOARD_IS_BACK_WITHIN_MS = 500

/** Where the keyboard follows the pointer, it leaves the window for a moment with that. */
const LostKeyboard = subscription<{}, void>("Menu/LostKeyboard", (_, emit) => {
  // The question is asked again when the time is up, because the blur event alone cannot tell a
  // short absence from a lasting one.
  const left = () => setTimeout(() => document.hasFocus() || emit(), KEYBOARD_IS_BACK_WITHIN_MS)
  addEventListener("blur", left)
  return () => removeEventListener("blur", left)
})

type Step = LayerNext<MenuCursor, MenuMessage>

/** Bears the focus: the highlighted row, or the innermost panel while none is. */
const FOCUSED = "Menu.focused"
const focus = focusElement(FOCUSED)

const update = (model: LayerModel<MenuCursor>, message: MenuMessage): Step => {
  const menu = model.browser?.menu
  // The loose comparison covers both a model without a browser state and a state without a menu.
  // All messages are dropped then.
  if (menu == null) return [model]
  // The menu's id goes along with the row's, so the command says which menu the choice belongs to.
  const choose = (item: number): Step => [model, [sendCommand({ _tag: "ChooseMenuItem", menu: menu.id, item })]]
  const dismiss: Step = [model, [sendCommand({ _tag: "DismissMenu", menu: menu.id })]]
  switch (message._tag) {
    case "BlurredWindow":
      return dismiss
    case "PressedKey": {
      // The model is itself a cursor, as the layer's own fields lie directly in it; the new cursor
      // is spread back the same way.
      const step = menuKeyStep(menu.items, model, message.key)
      if (step._tag === "Dismiss") return dismiss
      // Only a key also scrolls to the highlighted row, as a row under the pointer is in sight
      // already.
      return step._tag === "Choose" ? choose(step.id) : [{ ...model, ...step.cursor }, [focus, revealElement(FOCUSED)]]
    }
    case "HoveredRow":
      return [{ ...model, ...cursorAt(menu.items, model, message.level, message.index) }, [focus]]
    // Pointing at row 4 of the top level makes the trail [4], so leaving that row reports level 0
    // against a length of 1 and changes nothing. Leaving a plain row of the deepest level clears
    // the highlight, and the panel takes the focus.
    case "LeftRow":
      // On its way into a submenu the pointer leaves the row that opened it.
      return message.level === model.trail.length ? [{ ...model, highlighted: null }, [focus]] : [model]
    case "ClickedRow": {
      // A click first moves the cursor to its row, as it may come without a hover before it, and
      // then acts like Enter. A submenu or a disabled row ends up with no highlighted row, so
      // Enter chooses nothing and the moved cursor is kept.
      const cursor = cursorAt(menu.items, model, message.level, message.index)
      const step = menuKeyStep(menu.items, cursor, "Enter")
      return step._tag === "Choose" ? choose(step.id) : [{ ...model, ...cursor }, [focus]]
    }
    default:
      // Fails to compile when a kind of message is added without a case here.
      return message satisfies never
  }
}

type RowProps = {
  readonly row: MenuEntry
  readonly level: number
  readonly index: number
  readonly highlighted: boolean
  readonly focused: boolean
  readonly send: Send<MenuMessage>
}

/**
 * The index serves both as the key and as the row's place in messages, so separators and headers
 * count too and the rows must not be filtered before they get here.
 */
const rowView = ({ row, level, index, highlighted, focused, send }: RowProps) => {
  switch (row._tag) {
    case "Separator":
      return <hr key={index} />
    case "Header":
      return (
        // biome-ignore lint/a11y/noInteractiveElementToNoninteractiveRole: a header here would name the document
        <header key={index} role="presentation">
          {row.label}
        </header>
      )
    default: {
      // Null means that the row is no choice among several, which is different from false: only
      // true and false make it a radio item.
      const checked = row._tag === "Action" ? row.checked : null
      const opens = row._tag === "Submenu"
      return (
        <button
          key={index}
          {...(focused ? named(FOCUSED) : {})}
          type="button"
          {...(checked === null ? { role: "menuitem" } : { role: "menuitemradio", "aria-checked": checked })}
          class={highlighted ? "highlighted" : undefined}
          tabIndex={-1}
          disabled={!row.enabled}
          aria-haspopup={opens ? "menu" : undefined}
          aria-expanded={opens ? highlighted : undefined}
          {...onPointing(() => send({ _tag: "HoveredRow", level, index }))}
          onPointerLeave={() => send({ _tag: "LeftRow", level })}
          onClick={() => send({ _tag: "ClickedRow", level, index })}
        >
          {checked === true ? glyphIcon("check") : null}
          <span class="label">{row.label}</span>
          {opens ? glyphIcon("chevron-right") : null}
        </button>
      )
    }
  }
}

/** A finger comes down again within this of where its long press opened the menu. */
const SAME_PLACE_PX = 16

/** A finger's press goes to the nearest thing to press, also from beside the menu. */
const isStray = ({ pointerType, clientX, clientY }: PointerEvent, { x, y }: OpenMenu): boolean =>
  pointerType === "touch" &&
  (Math.hypot(clientX - x, clientY - y) < SAME_PLACE_PX ||
    !document.elementFromPoint(clientX, clientY)?.closest("[role=menu]"))

/**
 * A press by a stray finger is caught here and sent as one outside the menu, because the panel is
 * what receives it.
 */
const panelView = ({ level, rows, left, top }: MenuPanel, menu: OpenMenu, props: Props) => {
  const { model, open, send } = props
  // Gives a row index, "panel" or null. Row 0 is a valid highlight, so the fallback must test for
  // null and not for falsiness. While the menu leaves, or on an outer level, nothing in the panel
  // bears the focus name.
  const focused = open && level === model.trail.length ? (model.highlighted ?? "panel") : null
  return (
    <div
      key={level}
      {...(focused === "panel" ? named(FOCUSED) : {})}
      tabIndex={-1}
      role="menu"
      aria-label={menu.label}
      class={level === 0 ? "float menu" : "float menu submenu"}
      style={{ left: `${left}px`, top: `${top}px` }}
      onPointerDown={(event) => isStray(event, menu) && send({ _tag: "PressedOutside" })}
    >
      {rows.map((row, index) =>
        rowView({
          row,
          level,
          index,
          highlighted: open && isHighlighted(model, level, index),
          focused: focused === index,
          send,
        }),
      )}
    </div>
  )
}

type Props = LayerProps<MenuCursor, MenuMessage>

const view = (props: Props) => {
  // Reads the shown state and not the model's browser state, so the menu can still be drawn during
  // its exit.
  const { menu } = props.shown
  if (menu === null) return null
  // A leaving menu is drawn without its submenus.
  return menuPanels(menu, props.open ? props.model.trail : []).map((panel) => panelView(panel, menu, props))
}

/** The context menus of the browser's own interface. */
export const Menu = defineLayer<MenuCursor, MenuMessage>({
  name: "Menu",
  class: "menu-layer",
  // The id tells one menu from the next, where a mere yes or no could not.
  shows: ({ menu }) => menu?.id ?? null,
  exitMillis: 150,
  // A menu may also lie over the site controls, which stay open.
  reportsExit: (leaving) => hasOverlay(leaving, "Menu"),
  // With no menu in the state there is no id to dismiss, so the overlay is closed instead.
  askToClose: ({ menu }) =>
    sendCommand(menu === null ? { _tag: "CloseOverlay" } : { _tag: "DismissMenu", menu: menu.id }),
  closesOnEscape: false,
  initial: MENU_START,
  // Starts from the top with nothing highlighted, so a cursor from the menu before cannot point
  // into other rows.
  opened: () => [MENU_START, [focus]],
  update,
  subscriptions: () => [
    // Before the focused control of whatever lies below, which must not act on the same key.
    onDocument("keydown", ({ key }) => (MENU_KEYS.has(key) ? { _tag: "PressedKey", key } : undefined), {
      capture: true,
      preventDefault: true,
    }),
    LostKeyboard({}, () => ({ _tag: "BlurredWindow" })),
  ],
  view,
})
