/*
 * Provides the buttons and the name field that the rows of single tabs and of splits are put
 * together from. Closing, muting and starting a rename go out as orders, while clicks on the
 * select button and all that happens in the name field go to the model as messages. None of the
 * parts keeps state of its own: what they show comes from the tab and the values passed in.
 */
import { faviconIcon, glyphIcon, TextField, tabLabel } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import { TAB_NAME_MAX, type Tab } from "@ferrune/protocol"
import { order } from "../../bridge/index.ts"
import type { Message } from "../message.ts"
import { AgentOrb } from "../orb/agent-orb.tsx"
import { selectsTab } from "./tab-gestures.ts"

const DRIVEN = "An agent is acting on this tab"

type TabPartProps = { readonly tab: Tab; readonly send: Send<Message> }

type SelectButtonProps = TabPartProps & { readonly active: boolean; readonly driven: boolean }

/**
 * The click handler only tells the model. The order that selects the tab comes from SelectAtOnce,
 * which finds the button by the attribute that selectsTab puts on it; without that attribute the
 * click would send no SelectTab. A double click starts a rename for pinned tabs only.
 */
export const SelectButton = ({ tab, active, driven, send }: SelectButtonProps) => (
  <button
    type="button"
    class="select"
    title={tab.url}
    aria-current={active ? "page" : undefined}
    {...selectsTab(tab.id)}
    onClick={() => send({ _tag: "ClickedTab", id: tab.id })}
    onDblClick={tab.zone === "Pinned" ? () => order({ _tag: "EditTabName", id: tab.id }) : undefined}
  >
    {faviconIcon(tab)}
    <span class="label" dir="auto">
      {tabLabel(tab)}
    </span>
    {driven ? (
      <span class="agent-mark" role="img" title={DRIVEN} aria-label={DRIVEN}>
        <AgentOrb />
      </span>
    ) : null}
  </button>
)

/**
 * The words name what a press will do and the icon shows how things are: a muted tab has the muted
 * icon and reads "Unmute".
 */
export const SoundButton = ({ tab }: Pick<TabPartProps, "tab">) => {
  const verb = tab.muted ? "Unmute" : "Mute"
  return (
    <button
      type="button"
      class="sound ink"
      title={`${verb} Tab`}
      aria-label={`${verb} ${tabLabel(tab)}`}
      onClick={() => order({ _tag: "ToggleTabMuted", id: tab.id })}
    >
      {glyphIcon(tab.muted ? "muted" : "sound")}
    </button>
  )
}

/** Closes the tab, or takes a pinned one out of the list. */
export const CloseButton = ({ tab, unpins }: Pick<TabPartProps, "tab"> & { readonly unpins: boolean }) => (
  <button
    type="button"
    class={unpins ? "close ink unpins" : "close ink"}
    title={unpins ? "Unpin Tab" : "Close Tab"}
    aria-label={`${unpins ? "Unpin" : "Close"} ${tabLabel(tab)}`}
    onClick={() => order({ _tag: unpins ? "RemoveTab" : "CloseTab", id: tab.id })}
  />
)

type TabNameFieldProps = TabPartProps & { readonly value: string }

/**
 * Typed text travels through the model and comes back as `value`. Leaving the field sends the
 * tab's id along, so that the rule can tell whether this tab is still the one being renamed.
 */
export const TabNameField = ({ tab, value, send }: TabNameFieldProps) => (
  <>
    {faviconIcon(tab)}
    <TextField
      name="App.tabName"
      class="name-field"
      label="Tab Name"
      placeholder={tab.title || "Tab Name"}
      maxLength={TAB_NAME_MAX}
      value={value}
      typed={(typed) => send({ _tag: "TypedTabName", value: typed })}
      left={() => send({ _tag: "BlurredTabName", id: tab.id })}
      pressed={(key) => {
        // Other keys send nothing and get false; Enter takes the typed name, Escape keeps the old
        // one.
        if (key !== "Enter" && key !== "Escape") return false
        send({ _tag: key === "Enter" ? "PressedEnterInTabName" : "PressedEscapeInTabName" })
        return true
      }}
    />
  </>
)
