/*
 * Draws the card around a peeked page: its heading, or a find field while the page is being
 * searched, and the buttons to open it in a tab or close it. The browser state says whether there
 * is a peek, where it lies and whether finding is on; the layer itself keeps just the query. Each
 * new state passes through `followed`, which starts finding when a new request has come. Other
 * messages than the one for the tab are left to the find bar's updateQuery.
 */
import { Button, glyphIcon, IconButton, SiteName } from "@ferrune/interface/kit"
import { type BrowserState, PEEK_HEADER_HEIGHT, type Peek as PeekRecord } from "@ferrune/protocol"
import { sendCommand } from "../../bridge/index.ts"
import { beginFinding, FindField, type FindMessage, updateQuery } from "../find-bar/index.ts"
import { defineLayer, type LayerProps } from "../layer/index.ts"

type Own = { readonly query: string }

type PeekMessage = FindMessage | { readonly _tag: "ClickedOpenInTab" }

/**
 * Both must hold: the overlay is a peek and its record is there. The rest of the layer reads the
 * peek through this function.
 */
const peekIn = ({ overlay, peek }: BrowserState): PeekRecord | null => (overlay?._tag === "Peek" ? peek : null)

/**
 * Without a title the site's name stands alone and is not softened.
 */
const heading = ({ title, url }: PeekRecord) => (
  <div class="heading">
    {title === "" ? null : <span dir="auto">{title}</span>}
    <SiteName url={url} soft={title !== ""} />
  </div>
)

// The page itself is a view of its own; it lies above this card and has the keyboard.
const card = (peek: PeekRecord, { model: { query }, open, send }: LayerProps<Own, PeekMessage>) => (
  <div
    class={peek.loading ? "float peek loading" : "float peek"}
    role="dialog"
    aria-label={peek.title || "Peek"}
    inert={!open}
  >
    <header>
      {peek.finding ? <FindField class="cut" query={query} finding={peek.finding} send={send} /> : heading(peek)}
      <Button title="Open in a new tab" onClick={() => send({ _tag: "ClickedOpenInTab" })}>
        {glyphIcon("expand")}
        Open in Tab
      </Button>
      {peek.finding ? null : <IconButton icon="close" label="Close" onClick={() => send({ _tag: "ClickedClose" })} />}
    </header>
  </div>
)

export const Peek = defineLayer<Own, PeekMessage>({
  name: "Peek",
  class: "peek-layer",
  // The same key for any peek, so going from one page to another doesn't count as a different
  // thing to show.
  shows: (state) => peekIn(state) && "peek",
  exitMillis: 150,
  initial: { query: "" },
  followed: (model, before) => {
    // No browser state, no peek and no finding all end up as null here.
    const { finding = null } = (model.browser && peekIn(model.browser)) ?? {}
    // Compares the requests, not the findings: going from request 3 to 4 begins anew, while other
    // changes under request 4 don't. If there was no finding before, the old side is undefined and
    // the first request counts as new.
    const asks = finding !== null && finding.request !== peekIn(before)?.finding?.request
    return [model, asks ? beginFinding(model.query, finding) : []]
  },
  update: (model, message) =>
    message._tag === "ClickedOpenInTab"
      ? [model, [sendCommand({ _tag: "OpenPeekInTab" })]]
      : updateQuery(model, message),
  style: (shown) => {
    // Without a frame everything falls back to 0, so the variables are still valid lengths.
    const { x = 0, y = 0, width = 0, height = 0 } = peekIn(shown)?.frame ?? {}
    return {
      "--peek-x": `${x}px`,
      "--peek-y": `${y}px`,
      "--peek-width": `${width}px`,
      "--peek-height": `${height}px`,
      "--peek-header": `${PEEK_HEADER_HEIGHT}px`,
    }
  },
  view: (props) => {
    const peek = peekIn(props.shown)
    return peek && card(peek, props)
  },
})
