/*
 * Turns the query of the preview's address into a complete browser state. A named base state is
 * looked up first, then an overlay, a theme and single settings are laid over it, the later ones
 * winning. An unknown state or overlay name throws and lists the valid ones, while an address bar
 * or button value that its schema rejects falls back to the base state.
 */
import { AddressBarPlace, type BrowserState, ThemeId, WindowButtons } from "@ferrune/protocol"
import { Option, Schema } from "effect"
import { overlays } from "./overlays.ts"
import { states } from "./states.ts"

const known = <Value>(table: Readonly<Record<string, Value>>, name: string): Value => {
  const value = table[name]
  if (value === undefined) throw new Error(`There is no "${name}"; there are ${Object.keys(table).join(", ")}`)
  return value
}

/**
 * Rejected text gives undefined and not an error, which is what lets `initialState` fall back with
 * `??`.
 */
const literal = <S extends Schema.ConstraintDecoder<unknown>>(schema: S, text: string | null): S["Type"] | undefined =>
  Option.getOrUndefined(Schema.decodeUnknownOption(schema)(text))

/** The shown profile and the window wear the same theme. */
export const withTheme = (
  { profiles, activeProfileId }: BrowserState,
  themeId: ThemeId,
): Pick<BrowserState, "profiles" | "themeId"> => ({
  themeId,
  profiles: profiles.map((profile) => (profile.id === activeProfileId ? { ...profile, themeId } : profile)),
})

/** The state that the address of the preview asks for. */
export const initialState = (parameters: URLSearchParams): BrowserState => {
  const state = known(states, parameters.get("state") ?? "day")
  const overlay = parameters.get("overlay")
  const theme = parameters.get("theme")
  return {
    ...state,
    ...(overlay === null ? {} : known(overlays, overlay)),
    ...(theme === null ? {} : withTheme(state, ThemeId.make(theme))),
    appearance: parameters.has("dark") ? "Dark" : state.appearance,
    addressBar: literal(AddressBarPlace, parameters.get("address")) ?? state.addressBar,
    windowButtons: literal(WindowButtons, parameters.get("buttons")) ?? state.windowButtons,
    sidebarVisible: !parameters.has("no-sidebar"),
    sidebarWidth: Number(parameters.get("sidebar") ?? state.sidebarWidth),
  }
}
