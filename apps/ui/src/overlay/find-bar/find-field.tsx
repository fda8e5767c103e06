/*
 * Draws the search field and turns what is done in it into commands for the page. The query lives
 * in the caller's model: the field only sends messages, and `updateQuery` answers each with the
 * next model and the commands to run. The page's answer takes another way back, as the `finding`
 * prop, from which the count is drawn. `beginFinding` belongs to the moment the field is asked
 * for, so the caller runs it rather than any message handled here.
 */
import { glyphIcon, HoldFocus, IconButton, TextField } from "@ferrune/interface/kit"
import { focusElement, type Send, selectElementText, WithMounts } from "@ferrune/interface/runtime"
import type { Finding } from "@ferrune/protocol"
import { sendCommand } from "../../bridge/index.ts"
import { findCountText } from "./find-count-text.ts"

export type FindMessage =
  | { readonly _tag: "UpdatedQuery"; readonly value: string }
  | { readonly _tag: "PressedEnter"; readonly shift: boolean }
  | { readonly _tag: "ClickedPrevious" }
  | { readonly _tag: "ClickedNext" }

/**
 * The name must match the one given to the text field below, or the focus has nothing to land on.
 */
const focusQuery = focusElement("FindBar.query")

const find = (text: string, forward: boolean) => sendCommand({ _tag: "FindInPage", text, forward })
/**
 * Stepping without a query yields an empty list, so callers can spread the result without checking
 * for it.
 */
const findAgain = (query: string, forward: boolean) => (query === "" ? [] : [find(query, forward)])

/** The user asked for the field, which may be there already. */
export const beginFinding = (query: string, finding: Finding | null) => [
  focusQuery,
  selectElementText("FindBar.query"),
  ...(finding?.searched === true ? [] : findAgain(query, true)),
]

/**
 * Generic over the model, so a caller that keeps more than the query gets its other fields back
 * untouched.
 */
export const updateQuery = <Model extends { readonly query: string }>(model: Model, message: FindMessage) => {
  switch (message._tag) {
    case "UpdatedQuery":
      // Uses `find` and not `findAgain`, so that an emptied field is sent as a search for "" too.
      // Through `findAgain` the page would never be told that the last letter was deleted.
      return [{ ...model, query: message.value }, [find(message.value, true)]] as const
    case "PressedEnter":
      // Shift turns the direction round: Enter searches forward, Shift+Enter backward.
      return [model, findAgain(model.query, !message.shift)] as const
    case "ClickedPrevious":
      // The click may have moved the focus to the button, so it is put back into the field, and
      // typing can go on.
      return [model, [...findAgain(model.query, false), focusQuery]] as const
    case "ClickedNext":
      return [model, [...findAgain(model.query, true), focusQuery]] as const
    default:
      // Fails to type-check once a message is added without a case of its own.
      return message satisfies never
  }
}

type FindFieldProps = {
  readonly query: string
  readonly finding: Finding | null
  /**
   * `ClickedClose` is no part of `FindMessage`, so `updateQuery` doesn't handle it: whoever
   * supplies `send` has to.
   */
  readonly send: Send<FindMessage | { readonly _tag: "ClickedClose" }>
  readonly class: string
  /** Whether it can be used, where it is a bar of its own; the Tab key then stays in it. */
  readonly open?: boolean
}

/**
 * `open` has three meanings: true keeps the focus inside, false makes the field inert, and leaving
 * it out does neither, for a field that is part of something larger.
 */
export const FindField = ({ query, finding, send, class: own, open }: FindFieldProps) => {
  // Without a finding the search counts as unanswered, which leaves the count blank instead of
  // saying "No matches".
  const { searched = false, matches = 0, active = 0 } = finding ?? {}
  return (
    <WithMounts mounts={open === true ? [HoldFocus({})] : []}>
      <search class={`${own} find`} aria-label="Find in Page" inert={open === false}>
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
    </WithMounts>
  )
}
