/*
 * Draws a list of a thousand rows into the document, changes it step by step and returns what was
 * logged, focused and shown. Row views and the mount write to one shared log, which is emptied
 * between steps. The view hands its send function out through `tell`, so the list has to be
 * rendered before a message is sent.
 */
import { render } from "preact"
import { component, drawInTransition, drawn, focusElement, memo, mount, named, type Send, WithMounts } from "./index.ts"

type Row = { readonly id: number; readonly title: string }
type Message =
  | { readonly _tag: "Renamed"; readonly id: number; readonly title: string }
  | { readonly _tag: "Moved" }
  | { readonly _tag: "Opened"; readonly field: string }
  | { readonly _tag: "Measured"; readonly width: number }
type Model = { readonly rows: ReadonlyArray<Row>; readonly field: string | null; readonly width: number }

const log: Array<string> = []

const FollowWidth = mount(
  "test/FollowWidth",
  (element, { width }: { readonly width: number }, tell: (width: number) => void) => {
    log.push(`start ${element.tagName} ${width}`)
    // With 1000 rows the mount starts at 1000 and tells that; Measured stores it, and the next
    // draw asks for 1000 + 1000, so `follow 2000` is logged. Since `follow` tells nothing, the
    // round ends there.
    tell(width)
    return { follow: (next) => log.push(`follow ${next.width}`), end: () => log.push("end") }
  },
)

const RowView = memo("RowView", ({ row }: { readonly row: Row; readonly send: Send<Message> }) => {
  log.push(`row ${row.id}`)
  if (row.title === "broken") throw new Error("a row that can't be drawn")
  return <li>{row.title}</li>
})

let tell: Send<Message> = () => {}

const List = component<{}, Model, Message>({
  name: "List",
  init: () => [{ rows: Array.from({ length: 1000 }, (_, id) => ({ id, title: `Row ${id}` })), field: null, width: 0 }],
  update: (model, message) => {
    switch (message._tag) {
      case "Renamed":
        // The id serves as the index, which holds only until Moved reverses the rows. Untouched
        // rows stay the same objects, so renaming row 7 needn't draw the others again.
        return [{ ...model, rows: model.rows.with(message.id, { id: message.id, title: message.title }) }]
      case "Moved":
        return [{ ...model, rows: model.rows.toReversed() }, [drawInTransition("rows")]]
      case "Opened":
        return [{ ...model, field: message.field }, [focusElement(message.field)]]
      case "Measured":
        return [{ ...model, width: message.width }]
    }
  },
  view: (model, send) => {
    tell = send
    return (
      <ul>
        {model.field === null ? null : (
          <WithMounts
            mounts={[
              FollowWidth({ width: model.rows.length + model.width }, (width) => send({ _tag: "Measured", width })),
            ]}
          >
            <input {...named(model.field)} />
          </WithMounts>
        )}
        {model.rows.map((row) => (
          <RowView key={row.id} row={row} send={send} />
        ))}
      </ul>
    )
  },
})

const after = async (message: Message): Promise<ReadonlyArray<string>> => {
  log.length = 0
  tell(message)
  await drawn()
  await new Promise((resolve) => setTimeout(resolve, 50))
  // A copy, since the next call empties the shared array.
  return [...log]
}

const firstRow = () => document.querySelector("li")?.textContent ?? ""

export const run = async () => {
  const root = document.body.appendChild(document.createElement("main"))
  render(<List />, root)
  const renamed = await after({ _tag: "Renamed", id: 7, title: "New name" })
  const opened = await after({ _tag: "Opened", field: "List.field" })
  const focused = document.activeElement?.getAttribute("data-name")
  const broken = await after({ _tag: "Renamed", id: 3, title: "broken" })
  // The failed draw keeps the row's former output, so this is still `Row 3`.
  const brokenRow = document.querySelectorAll("li")[3]?.textContent
  tell({ _tag: "Moved" })
  // Lets the flush that the message queued run first. If a transition holds drawing back, the
  // first row is still `Row 0`; without a hold it is `Row 999` already.
  await Promise.resolve()
  const whileHeld = firstRow()
  await drawn()
  const afterTransition = firstRow()
  log.length = 0
  render(null, root)
  return { renamed, opened, focused, broken, brokenRow, whileHeld, afterTransition, atEnd: [...log] }
}
