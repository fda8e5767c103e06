/*
 * Asks the assistant for the client's overview once, when the component starts, and lists the rows
 * of the reply as links. The note tells the state: loading, then either a fixed caption or the
 * reply's own message.
 */
import { component } from "@ferrune/interface/runtime"
import type { AgencyReply } from "@ferrune/protocol"
import { assistantLine } from "../assistant-client.ts"
import { openLink } from "../open-link.ts"
import { Block, note } from "../pieces.tsx"
import type { Place } from "../place.ts"
import { type OverviewRow, overviewOf } from "./overview.ts"

type Model = { readonly note: string; readonly rows: ReadonlyArray<OverviewRow> }

const ask = assistantLine("workspace/FollowUp")
const ABOUT = "Lignes visibles sur la première page · demandes de l’organisation"

/** Invoices, projects and requests that wait. */
export const FollowUp = component<{ readonly place: Place }, Model, AgencyReply>({
  name: "FollowUp",
  // The reply itself serves as the message, hence the identity function.
  init: ({ place }) => [{ note: "Chargement…", rows: [] }, [ask(place, { op: "Overview" }, (reply) => reply)]],
  // overviewOf gives undefined for a missing value, broken JSON or a single malformed row; then no
  // rows are shown. An empty list is a success and gets the caption.
  update: (_, { value, message }) => {
    const rows = overviewOf(value)
    return [rows === undefined ? { note: message, rows: [] } : { note: ABOUT, rows }]
  },
  // A count of 0 is shown as 0, since ?? replaces only the unknown null.
  view: ({ note: text, rows }, _, { place }) => (
    <Block title="Suivi du client" open>
      <div role="status">{note(text)}</div>
      {rows.map(({ title, url, count }) => (
        <button key={url} type="button" class="entry ink" onClick={() => openLink(place, url)}>
          <span class="label">{title}</span>
          <span class="count">{count ?? "Voir ↗"}</span>
        </button>
      ))}
    </Block>
  ),
})
