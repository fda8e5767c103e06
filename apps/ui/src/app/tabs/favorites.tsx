/*
 * Draws the favorite tabs as tiles that can be selected, dragged and dropped on. `favoriteTiles`
 * boils the shared row context down to the few values that concern each tile, and `Tile` turns
 * them into classes, attributes and gestures. A click is sent as a message and changes nothing
 * here by itself.
 */
import { faviconIcon, tabLabel } from "@ferrune/interface/kit"
import { memo, type Send } from "@ferrune/interface/runtime"
import { tintScheme, tintVariables } from "@ferrune/interface/theme"
import type { Tab } from "@ferrune/protocol"
import { classList } from "../class-list.ts"
import { dropTarget } from "../drag/drag-and-drop.ts"
import { type DropMark, zoneMark } from "../drag/marks.ts"
import { zoneSlot } from "../drag/slots.ts"
import type { Message } from "../message.ts"
import { namedActive } from "./active-tab.ts"
import type { RowContext } from "./row-context.ts"
import { selectsTab, tabGestures } from "./tab-gestures.ts"
import { transitionName } from "./transition-name.ts"

type TileProps = {
  readonly tab: Tab
  readonly active: boolean
  readonly driven: boolean
  readonly named: boolean
  readonly dragged: boolean
  readonly mark: DropMark
  /**
   * The place among the favorites, counted from 0; a drop on the tile is worked out from it.
   */
  readonly index: number
  readonly send: Send<Message>
}

/**
 * Null when the tint yields no scheme, in which case the tile gets no icon class.
 */
const iconVariant = ({ tint }: Tab): string | null => {
  const scheme = tintScheme(tint)
  return scheme === null ? null : `icon-${scheme.toLowerCase()}`
}

/**
 * Takes plain values and not the whole context, so a change that concerns other tiles leaves these
 * props equal and `memo` has something to save.
 */
const Tile = memo("FavoriteTile", (props: TileProps) => {
  const { tab, active, driven, named, dragged, mark, index, send } = props
  const states = { active, driven, dragged, loading: tab.loading, tinted: tab.tint !== null }
  return (
    <li
      class={classList(states, "favorite ink", iconVariant(tab), mark)}
      style={tab.tint === null ? {} : tintVariables(tab.tint)}
      {...transitionName(`tab-${tab.id}`, named)}
      data-tab={tab.id}
      {...namedActive(active)}
      {...dropTarget("tabs", ({ across }) => zoneSlot("Favorite", { index, size: 1 }, across), send)}
      {...tabGestures(tab.id, send)}
    >
      <button
        type="button"
        class="select"
        title={tabLabel(tab)}
        aria-label={tabLabel(tab)}
        aria-current={active ? "page" : undefined}
        {...selectsTab(tab.id)}
        onClick={() => send({ _tag: "ClickedTab", id: tab.id })}
      >
        {faviconIcon(tab)}
      </button>
    </li>
  )
})

/**
 * The mark and the tile's drop target must describe the same place, so both use this index with a
 * size of 1. In a list of three, the last tile has index 2 and the length given to `zoneMark` is
 * 3.
 */
export const favoriteTiles = (tabs: ReadonlyArray<Tab>, context: RowContext) =>
  tabs.map((tab, index) => (
    <Tile
      key={tab.id}
      tab={tab}
      active={tab.id === context.activeTabId}
      driven={context.driving.includes(tab.id)}
      named={context.named}
      dragged={context.dragging?.id === tab.id}
      mark={zoneMark(context.dropSlot, "Favorite", { index, size: 1 }, tabs.length)}
      index={index}
      send={context.send}
    />
  ))
