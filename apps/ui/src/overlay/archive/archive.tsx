/*
 * Draws the Archive as a palette with a search field, a choice of when tabs are archived, and the
 * list of matching tabs. The focus stays in the field, which takes the keys for the whole list, so
 * rows are marked by an index in the model instead of by focus. Keys, pointing and clicks become
 * messages for update, and the view draws the model that comes back.
 */
import {
  Dialog,
  faviconIcon,
  glyphIcon,
  hostLabel,
  IconButton,
  SegmentedChoice,
  sheetCloseButton,
  tabLabel,
} from "@ferrune/interface/kit"
import { focusElement, named, type Send } from "@ferrune/interface/runtime"
import { ARCHIVE_AFTER, type ArchiveAfter, type ArchivedTab, archiveAfterLabel, hasOverlay } from "@ferrune/protocol"
import { defineLayer, type LayerProps } from "../layer/index.ts"
import { relativeTime } from "../relative-time.ts"
import { keepFocus, onPointing, SearchField } from "../search/index.ts"
import { type ArchiveMessage, type ArchiveModel, FIELD, followed, HIGHLIGHTED, matchesOf, update } from "./update.ts"

type Props = LayerProps<ArchiveModel, ArchiveMessage>

const LIST = "archive-rows"
/**
 * The field points to the highlighted row by this id, so rowView has to build its ids with the
 * same function.
 */
const idOf = (index: number) => `archive-row-${index}`

/**
 * Only the arrows up and down and Enter belong to the list. For other keys it gives undefined, and
 * they stay with the field for typing.
 */
const messageOf = (key: string): ArchiveMessage | undefined => {
  if (key === "ArrowDown" || key === "ArrowUp") return { _tag: "PressedArrow", key }
  return key === "Enter" ? { _tag: "PressedEnter" } : undefined
}

const fieldRow = ({ model: { query, highlighted }, shown, send }: Props) => {
  // Counts the whole archive, not the matches, so the number stays put while a query narrows the
  // list.
  const count = shown.archive.tabs.length
  return (
    <div class="palette-field">
      {glyphIcon("archive")}
      <SearchField
        name={FIELD}
        label="Search the Archive"
        placeholder="Search the Archive…"
        value={query}
        list={LIST}
        highlighted={idOf(highlighted)}
        typed={(value) => send({ _tag: "UpdatedQuery", value })}
        pressed={(key) => {
          // The result tells the field whether the key was used here; it is true exactly when a
          // message was sent.
          const message = messageOf(key)
          if (message !== undefined) send(message)
          return message !== undefined
        }}
      />
      <span class="count">{count === 1 ? "1 tab" : `${count} tabs`}</span>
      {sheetCloseButton(() => send({ _tag: "ClickedClose" }))}
    </div>
  )
}

/**
 * One text is both the visible wording and the label of the choice, so the two can't drift apart.
 */
const AFTER = "Archive inactive Today tabs after"

const afterChooser = (current: ArchiveAfter, send: Send<ArchiveMessage>) => (
  // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the caret in the field
  <div class="archive-after" onMouseDown={keepFocus}>
    {AFTER}
    <SegmentedChoice
      label={AFTER}
      options={ARCHIVE_AFTER.map((value) => ({ value, label: archiveAfterLabel(value) }))}
      current={current}
      message={(after): ArchiveMessage => ({ _tag: "ClickedAfter", after })}
      send={send}
    />
  </div>
)

const rowView = (tab: ArchivedTab, index: number, { model, send }: Props) => {
  const { id, url, reason, archivedAt } = tab
  // Just one row carries the HIGHLIGHTED name, and update uses that name to reveal the row after
  // an arrow key.
  const chosen = index === model.highlighted
  // The middle part is empty unless the tab was cleared, and empty parts are filtered out before
  // joining. A cleared tab reads as host · Cleared · time, another one as host · time, without a
  // doubled dot.
  const detail = [hostLabel(url), reason === "Cleared" ? "Cleared" : "", relativeTime(archivedAt, model.at)]
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the field takes the keys for the whole list
    <div
      key={id}
      {...(chosen ? named(HIGHLIGHTED) : {})}
      id={idOf(index)}
      role="option"
      tabIndex={-1}
      class={chosen ? "result highlighted" : "result"}
      aria-selected={chosen}
      {...onPointing(() => !chosen && send({ _tag: "HoveredRow", index }))}
      onClick={() => send({ _tag: "ClickedRow", id })}
    >
      {faviconIcon(tab)}
      <span class="title" dir="auto">
        {tabLabel(tab)}
      </span>
      <span class="soft">{detail.filter(Boolean).join(" · ")}</span>
      <IconButton
        icon="close"
        label="Remove from Archive"
        small
        class="hint"
        tabIndex={-1}
        onClick={(event) => {
          // The button sits inside the row. Without this the click would also reach the row's own
          // handler and restore the tab that is being forgotten.
          event.stopPropagation()
          send({ _tag: "ClickedForget", id })
        }}
      />
    </div>
  )
}

const view = (props: Props) => {
  const { model, shown, open, send } = props
  // The list comes from the same matchesOf that update uses, so the index of a row drawn here is
  // the index that Enter looks up. An empty result has two notes: one for an empty archive, one
  // for a query that matches nothing.
  const matches = matchesOf(shown, model)
  return (
    <Dialog label="Archive" class="palette archive" leaving={!open}>
      {fieldRow(props)}
      {afterChooser(shown.archive.after, send)}
      {matches.length === 0 ? (
        <p class="note">
          {shown.archive.tabs.length === 0
            ? "Inactive tabs and tabs you clear from Today will appear here."
            : "No matching tabs. Try a different title or address."}
        </p>
      ) : (
        <div id={LIST} class="results" role="listbox" aria-label="Archived tabs" tabIndex={-1} onMouseDown={keepFocus}>
          {matches.map((tab, index) => rowView(tab, index, props))}
        </div>
      )}
    </Dialog>
  )
}

/** The tabs that were put away, to search, bring back or forget. */
export const Archive = defineLayer<ArchiveModel, ArchiveMessage>({
  name: "Archive",
  class: "palette-layer",
  shows: (state) => (hasOverlay(state, "Archive") ? "archive" : null),
  exitMillis: 120,
  initial: { query: "", highlighted: 0 },
  // Each opening starts with a blank query and the first row, so an earlier search doesn't linger.
  // The field gets the focus because the keys for the list are handled there.
  opened: () => [{ query: "", highlighted: 0 }, [focusElement(FIELD)]],
  followed,
  update,
  view,
})
