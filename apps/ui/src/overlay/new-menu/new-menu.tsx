/*
 * Shows the menu of things to create or import, in fixed groups, and sends the chosen action to
 * the browser. The highlight is an action id, not an index, so it stays with its row when the
 * availability of others changes. Keys step through the available rows, the pointer sets or clears
 * the highlight, and after each such change the focus is moved to the element that now bears the
 * name. The menu opens and is placed by the anchor in the browser's overlay state.
 */
import { type Glyph, glyphIcon, shortcutKeyCaps, systemWindowButtons } from "@ferrune/interface/kit"
import { focusElement, named, onDocument, type Send } from "@ferrune/interface/runtime"
import { type ActionId, actionAvailable, actionOf, actionTitle, type BrowserState, type Rect } from "@ferrune/protocol"
import { sendAction } from "../../bridge/index.ts"
import { actionIcon } from "../action-icon.tsx"
import { defineLayer, type LayerModel, type LayerNext, type LayerProps } from "../layer/index.ts"
import { onPointing } from "../search/index.ts"

type NewMenuModel = { readonly highlighted: ActionId | null }
type NewMenuMessage =
  | { readonly _tag: "PressedKey"; readonly key: string }
  | { readonly _tag: "HoveredRow"; readonly id: ActionId }
  | { readonly _tag: "LeftRow" }
  | { readonly _tag: "ClickedRow"; readonly id: ActionId }

/**
 * The order here is both the order on screen and the order of the arrow keys; a line is drawn
 * between groups.
 */
const GROUPS: ReadonlyArray<ReadonlyArray<ActionId>> = [
  ["NewProfile", "NewPrivateProfile", "NewFolder", "NewPullRequestsFolder"],
  ["EditTheme", "ImportFromArc", "ImportBookmarks"],
  ["NewTab"],
]

/** Here a row shows what it makes, not that something is added. */
const OWN_GLYPHS: Readonly<Partial<Record<ActionId, Glyph>>> = { NewProfile: "space", NewTab: "new-tab" }

/** Bears the focus: the highlighted row, or the menu while none is. */
const FOCUSED = "NewMenu.focused"
/**
 * Addresses an element by name, so the highlighted row and the menu must never bear it together.
 */
const focus = focusElement(FOCUSED)

/** The next row that can be used in a direction, round the ends. */
export const stepRow = (state: BrowserState, current: ActionId | null, direction: 1 | -1): ActionId | null => {
  // Unavailable rows are still drawn, but disabled, and are left out only here. Flattening lets a
  // step cross from one group into the next.
  const rows = GROUPS.flat().filter((id) => actionAvailable(id, state))
  const at = current === null ? -1 : rows.indexOf(current)
  // With nothing highlighted, or a row that has become unavailable, a step back starts from 0 and
  // lands on the last row; from -1 it would land on the last but one.
  const from = at === -1 && direction === -1 ? 0 : at
  // An empty list makes the remainder NaN, which finds no row and gives null.
  return rows[(from + direction + rows.length) % rows.length] ?? null
}

/** Tab stays in the menu. */
const KEYS: ReadonlySet<string> = new Set(["ArrowUp", "ArrowDown", "Enter", "Tab"])

const pressed = (
  model: LayerModel<NewMenuModel>,
  browser: BrowserState,
  key: string,
): LayerNext<NewMenuModel, NewMenuMessage> => {
  const { highlighted } = model
  // Availability is asked again here, since the state may have changed after the row was
  // highlighted. Enter without a usable row does nothing.
  if (key === "Enter")
    return [model, highlighted !== null && actionAvailable(highlighted, browser) ? [sendAction(highlighted)] : []]
  if (key === "Tab") return [model]
  // Only the two arrows are left at this point, so whatever is not down counts as up. A key added
  // to the set needs its own branch above.
  return [{ ...model, highlighted: stepRow(browser, highlighted, key === "ArrowDown" ? 1 : -1) }, [focus]]
}

const update = (model: LayerModel<NewMenuModel>, message: NewMenuMessage): LayerNext<NewMenuModel, NewMenuMessage> => {
  const { browser } = model
  // Without a browser state nothing can be judged available, so the message is dropped.
  if (browser === null) return [model]
  switch (message._tag) {
    case "PressedKey":
      return pressed(model, browser, message.key)
    case "HoveredRow":
      return [{ ...model, highlighted: message.id }, [focus]]
    case "LeftRow":
      // The focus goes to the menu itself, which bears the name once no row does.
      return [{ ...model, highlighted: null }, [focus]]
    case "ClickedRow":
      // Needs no check of its own, as an unavailable row is a disabled button and gets no click.
      return [model, [sendAction(message.id)]]
    default:
      return message satisfies never
  }
}

/**
 * Takes the shown state, so titles and availability stay those of the menu on screen while it
 * leaves.
 */
const rowView = (id: ActionId, highlighted: boolean, shown: BrowserState, send: Send<NewMenuMessage>) => {
  const action = actionOf(id)
  const own = OWN_GLYPHS[id]
  return (
    <button
      key={id}
      {...(highlighted ? named(FOCUSED) : {})}
      type="button"
      role="menuitem"
      class={highlighted ? "highlighted" : undefined}
      tabIndex={-1}
      disabled={!actionAvailable(id, shown)}
      onClick={() => send({ _tag: "ClickedRow", id })}
      {...onPointing(() => highlighted || send({ _tag: "HoveredRow", id }))}
      onPointerLeave={() => send({ _tag: "LeftRow" })}
    >
      {own === undefined ? actionIcon(id) : glyphIcon(own)}
      <span class="label">{actionTitle(action, shown)}</span>
      {action.shortcut === null ? null : shortcutKeyCaps(action.shortcut, systemWindowButtons(shown))}
    </button>
  )
}

/**
 * Once the menu is leaving, neither it nor a row bears the focus name or a highlight.
 */
const view = ({ model: { highlighted }, shown, open, send }: LayerProps<NewMenuModel, NewMenuMessage>) => (
  <div
    {...(open && highlighted === null ? named(FOCUSED) : {})}
    class="float menu new-menu"
    role="menu"
    aria-label="New"
    tabIndex={-1}
  >
    {GROUPS.flatMap((ids, at) => [
      at === 0 ? null : <hr key={at} />,
      ...ids.map((id) => rowView(id, open && id === highlighted, shown, send)),
    ])}
  </div>
)

/**
 * Gives null for any other overlay as well as for none; whether the menu shows depends on this
 * alone.
 */
const anchorOf = ({ overlay }: BrowserState): Rect | null => (overlay?._tag === "NewMenu" ? overlay.anchor : null)

/** What the sidebar's New button offers. */
export const NewMenu = defineLayer<NewMenuModel, NewMenuMessage>({
  name: "NewMenu",
  class: "new-menu-layer",
  style: (shown) => {
    // The horizontal value is the middle of the anchor: x 10 and width 40 give 30px. The zeros
    // only stand in where the state holds no anchor.
    const { x, y, width } = anchorOf(shown) ?? { x: 0, y: 0, width: 0 }
    return { "--anchor-x": `${x + width / 2}px`, "--anchor-top": `${y}px` }
  },
  shows: (state) => (anchorOf(state) === null ? null : "new menu"),
  exitMillis: 150,
  initial: { highlighted: null },
  // Drops the highlight of the last time, so that Enter right after opening runs nothing.
  opened: () => [{ highlighted: null }, [focus]],
  update,
  subscriptions: () => [
    onDocument("keydown", ({ key }) => (KEYS.has(key) ? { _tag: "PressedKey", key } : undefined), {
      preventDefault: true,
    }),
  ],
  view,
})
