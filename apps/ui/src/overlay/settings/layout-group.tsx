/*
 * Builds the layout group: where the address bar sits, the sidebar and the window buttons. Whether
 * the system draws the window buttons decides which rows and choices are offered. Texts that
 * depend on the address bar are looked up in records keyed by its place, and the controls show the
 * browser state and send messages without keeping a value.
 */
import { type Choice, SegmentedChoice, Switch, shortcutKeyCaps, systemWindowButtons } from "@ferrune/interface/kit"
import type { AddressBarPlace, BrowserState } from "@ferrune/protocol"
import { ActionButton, type SectionProps, SettingsGroup, SettingsRow } from "./rows.tsx"

/**
 * Holds the full set; LayoutGroup leaves out "Unified" when the system draws the window buttons.
 */
const ADDRESS_BAR_CHOICES: ReadonlyArray<Choice<AddressBarPlace>> = [
  { value: "Unified", label: "Unified" },
  { value: "TopBar", label: "Top" },
  { value: "Sidebar", label: "Sidebar" },
]

/**
 * The record type requires a text for each place, so a new place does not compile until it is
 * described here.
 */
const ADDRESS_BAR_DETAILS: Readonly<Record<AddressBarPlace, string>> = {
  Unified: "Centred across the whole window.",
  TopBar: "Above the page, in the page’s colour.",
  Sidebar: "Above your tabs in the sidebar.",
}

/** The window in small: page, tabs and address bar where the choice puts them. */
const layoutPreview = (place: AddressBarPlace) => (
  <span class={`layout-preview ${place.toLowerCase()}`} aria-hidden="true">
    <span class="small-tabs" />
    <span class="small-page" />
    <span class="small-bar" />
  </span>
)

/**
 * These are openings of a sentence that windowButtonsDetail completes after a colon, so they carry
 * no full stop.
 */
const HIDDEN_BUTTONS: Readonly<Record<AddressBarPlace, string>> = {
  Unified: "Hidden from the top bar",
  TopBar: "Hidden, with the sidebar's top row",
  Sidebar: "Hidden",
}

/**
 * Needs just two fields of the state, so it can be called without a whole BrowserState.
 */
export const windowButtonsDetail = ({
  windowButtons,
  addressBar,
}: Pick<BrowserState, "windowButtons" | "addressBar">): string => {
  if (windowButtons === "Hidden")
    return `${HIDDEN_BUTTONS[addressBar]}: your window manager's keys move, resize and close the window.`
  // Only the unified bar has the buttons on the right of the top bar; "TopBar" and "Sidebar" both
  // put them at the top of the sidebar.
  const place = addressBar === "Unified" ? "at the right of the top bar" : "at the top of the sidebar"
  return `Minimize, maximize and close, ${place}. Turn off for a tiling window manager.`
}

const windowButtonsRow = ({ shown, send }: SectionProps) => {
  // Compared with "Windows" alone, so another value would read as off. The switch then sends the
  // opposite: on gives shown: false.
  const on = shown.windowButtons === "Windows"
  return (
    <SettingsRow label="Show window buttons" detail={windowButtonsDetail(shown)}>
      <Switch
        label="Show window buttons"
        on={on}
        change={() => send({ _tag: "ClickedWindowButtonsShown", shown: !on })}
      />
    </SettingsRow>
  )
}

export const LayoutGroup = (props: SectionProps) => {
  const { shown, send } = props
  // One flag governs three things: it removes the "Unified" choice, drops the window buttons row
  // and picks how the shortcut keys are written.
  const system = systemWindowButtons(shown)
  return (
    <SettingsGroup title="Layout">
      <SettingsRow label="Address bar" detail={ADDRESS_BAR_DETAILS[shown.addressBar]}>
        <SegmentedChoice
          label="Address bar"
          options={ADDRESS_BAR_CHOICES.filter(({ value }) => !system || value !== "Unified")}
          current={shown.addressBar}
          message={(place) => ({ _tag: "ClickedAddressBar", place }) as const}
          send={send}
          preview={layoutPreview}
        />
      </SettingsRow>
      <SettingsRow label="Show sidebar">
        {shortcutKeyCaps("⌘S", system)}
        <Switch
          label="Show sidebar"
          on={shown.sidebarVisible}
          change={() => send({ _tag: "ClickedAction", id: "ToggleSidebar" })}
        />
      </SettingsRow>
      <SettingsRow label="Sidebar width" detail="Drag the edge of the sidebar to resize it.">
        <span class="count">{shown.sidebarWidth} px</span>
        <ActionButton id="ResetSidebarWidth" label="Reset" shown={shown} send={send} />
      </SettingsRow>
      {system ? null : windowButtonsRow(props)}
    </SettingsGroup>
  )
}
