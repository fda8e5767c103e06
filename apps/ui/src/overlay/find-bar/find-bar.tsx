import { glyphIcon, IconButton, TextField } from "@ferrune/interface/kit"
import { focusElement, selectElementText } from "@ferrune/interface/runtime"
import { type BrowserState, type Overlay, privateOnScreen } from "@ferrune/protocol"
import { sendCommand } from "../../bridge/index.ts"
import { defineLayer, type LayerModel, type LayerProps } from "../layer/index.ts"
import { findCountText } from "./find-count-text.ts"

type Own = { readonly query: string }

export type FindBarMessage =
  | { readonly _tag: "UpdatedQuery"; readonly value: string }
  | { readonly _tag: "PressedEnter"; readonly shift: boolean }
  | { readonly _tag: "ClickedPrevious" }
  | { readonly _tag: "ClickedNext" }

const findIn = ({ overlay }: BrowserState): Extract<Overlay, { readonly _tag: "Find" }> | null =>
  overlay?._tag === "Find" ? overlay : null

const focusQuery = focusElement("FindBar.query")

const find = (text: string, forward: boolean) => sendCommand({ _tag: "FindInPage", text, forward })
const findAgain = (query: string, forward: boolean) => (query === "" ? [] : [find(query, forward)])

/** The last query comes back with the bar, but nothing of a private profile is seen in another one. */
const keptQuery = ({ browser, query }: LayerModel<Own>, state: BrowserState): string => {
  const leftPrivate = browser !== null && privateOnScreen(browser) && browser.activeProfileId !== state.activeProfileId
  return leftPrivate ? "" : query
}

const bar = ({ model: { query }, shown, open, send }: LayerProps<Own, FindBarMessage>) => {
  const { searched = false, matches = 0, active = 0 } = findIn(shown) ?? {}
  return (
    <search class="float find" aria-label="Find in Page" inert={!open}>
      {glyphIcon("search")}
      <TextField
        name="FindBar.query"
        class="query"
        label="Find in page"
        placeholder="Find in Page"
        value={query}
        typed={(value) => send({ _tag: "UpdatedQuery", value })}
        pressed={(key, shift) => {
          if (key !== "Enter") return false
          send({ _tag: "PressedEnter", shift })
          return true
        }}
      />
      <output class="count">{findCountText(query, searched, matches, active)}</output>
      <IconButton
        icon="chevron-up"
        label="Previous Match"
        disabled={query === ""}
        onClick={() => send({ _tag: "ClickedPrevious" })}
      />
      <IconButton
        icon="chevron-down"
        label="Next Match"
        disabled={query === ""}
        onClick={() => send({ _tag: "ClickedNext" })}
      />
      <IconButton icon="close" label="Done" onClick={() => send({ _tag: "ClickedClose" })} />
    </search>
  )
}

export const FindBar = defineLayer<Own, FindBarMessage>({
  name: "FindBar",
  class: "find-layer",
  // Asking for the bar again raises the request, and starts over in a bar that is open already.
  shows: (state) => findIn(state)?.request ?? null,
  exitMillis: 130,
  givesWayTo: ({ overlay }) => overlay !== null,
  backdrop: false,
  initial: { query: "" },
  remembers: (before, state) => ({ query: keptQuery(before, state) }),
  opened: (state, before) => {
    const query = keptQuery(before, state)
    const search = findIn(state)?.searched === true ? [] : findAgain(query, true)
    return [{ query }, [focusQuery, selectElementText("FindBar.query"), ...search]]
  },
  update: (model, message) => {
    switch (message._tag) {
      case "UpdatedQuery":
        return [{ ...model, query: message.value }, [find(message.value, true)]]
      case "PressedEnter":
        return [model, findAgain(model.query, !message.shift)]
      case "ClickedPrevious":
        return [model, [...findAgain(model.query, false), focusQuery]]
      case "ClickedNext":
        return [model, [...findAgain(model.query, true), focusQuery]]
      default:
        return message satisfies never
    }
  },
  view: bar,
})
