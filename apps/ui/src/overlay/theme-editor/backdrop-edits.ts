/*
 * Holds the edits to a theme's backdrop and sends them. An edit is a function from the present
 * backdrop to just the fields it changes; sendBackdropEdit lays these over the current theme's
 * backdrop and sends the whole.
 */
import {
  addedThemeColor,
  currentTheme,
  type PadPoint,
  placeThemeColor,
  type Roll,
  rolledColors,
} from "@ferrune/interface/theme"
import { type Backdrop, type BrowserState, MAX_THEME_COLORS } from "@ferrune/protocol"
import { sendCommand } from "../../bridge/index.ts"

type Edit = (backdrop: Backdrop) => Partial<Backdrop>

export const addColor: Edit = ({ colors }) => {
  const last = colors.at(-1)
  // At the limit the edit is empty, which leaves the colours as they are.
  return last === undefined || colors.length >= MAX_THEME_COLORS ? {} : { colors: [...colors, addedThemeColor(last)] }
}

export const removeColor: Edit = ({ colors }) => (colors.length > 1 ? { colors: colors.slice(0, -1) } : {})

export const placeColor =
  (index: number, point: PadPoint): Edit =>
  ({ colors, scheme }) => ({ colors: placeThemeColor(colors, index, point, scheme) })

export const rollColors =
  (roll: Roll): Edit =>
  ({ colors, scheme }) => ({ colors: rolledColors(Math.max(2, colors.length), scheme, roll) })

const within = (value: number): number => Math.min(1, Math.max(0, value))

export const sendBackdropEdit = (browser: BrowserState, edit: Edit) => {
  const { backdrop } = currentTheme(browser)
  const edited = { ...backdrop, ...edit(backdrop) }
  const { intensity, grain } = edited
  // Keeps both within 0 to 1, so 1.04 is sent as 1.
  return sendCommand({ _tag: "EditTheme", backdrop: { ...edited, intensity: within(intensity), grain: within(grain) } })
}
