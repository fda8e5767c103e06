/*
 * Draws the outcome of a panel's request as one live region: nothing, a line of text, a refusal
 * with a way to the management page, or a list of rows. It holds no state. A click on a row goes
 * out through `send` as `ChoseRow` or `ChoseIsolation`, and the panel's update decides what
 * follows.
 */
import { IconButton } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import { managePage, type WorkspaceRow } from "@ferrune/protocol"
import { switchKey } from "../directory.ts"
import { LinkButton, LinkRow, note } from "../pieces.tsx"
import type { Place } from "../place.ts"
import type { Message } from "./message.ts"
import type { Results } from "./model.ts"

export const directoryPage = managePage("/manage/switch?all=1")

type Props = {
  readonly place: Place
  readonly results: Results
  /** Whether the rows are workspaces. */
  readonly spaces?: boolean
  readonly send: Send<Message>
}

type RowProps = { readonly row: WorkspaceRow; readonly isSpace: boolean; readonly send: Send<Message> }

const Row = ({ row, isSpace, send }: RowProps) => {
  // A group or detail that is empty or repeats the title is left out: title "A", group "A" and
  // detail "B" show just "B".
  const { title, detail, group, url } = row
  // An empty key hides the lock, so a row outside a list of workspaces can only be opened.
  const key = isSpace ? switchKey(url) : ""
  return (
    <li>
      <LinkRow
        title={title}
        detail={[group, detail].filter((part) => part !== "" && part !== title).join(" · ")}
        click={() => send({ _tag: "ChoseRow", row })}
      />
      {key === "" ? null : (
        <IconButton
          small
          icon="lock"
          label={`Nouveau profil isolé pour ${title}`}
          onClick={() => send({ _tag: "ChoseIsolation", key, title })}
        />
      )}
    </li>
  )
}

const content = ({ place, results, spaces = false, send }: Props) => {
  switch (results._tag) {
    case "None":
      return null
    case "Waiting":
      return note("Chargement…")
    case "Text":
      return note(results.text)
    case "Refused":
      return (
        <>
          {note(results.text)}
          <LinkButton place={place} url={directoryPage}>
            Ouvrir Manage
          </LinkButton>
        </>
      )
    case "Rows":
      // The position is part of each key because two rows may share an address.
      return (
        <ul>
          {results.rows.map((row, at) => (
            <Row key={`${at} ${row.url}`} row={row} isSpace={spaces} send={send} />
          ))}
        </ul>
      )
    default:
      // A new kind of result without a case above fails to compile here.
      return results satisfies never
  }
}

export const ResultList = (props: Props) => (
  <div class="found" aria-live="polite">
    {content(props)}
  </div>
)
