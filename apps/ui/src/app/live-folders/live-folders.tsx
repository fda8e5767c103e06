/*
 * Draws the folders of pull requests in the sidebar, each with a header, a sign of its status and
 * its items. Clicks go straight to the shell as orders, and nothing is kept here: folding, items
 * and status all come from the given folders. While it builds the list, `liveFolders` also counts
 * every row on the shared row context, so the count must agree with what is drawn.
 */
import { glyphIcon, IconButton } from "@ferrune/interface/kit"
import { isItemTab, type LiveFolder, type LiveFolderItem } from "@ferrune/protocol"
import { order } from "../../bridge/index.ts"
import { classList } from "../class-list.ts"
import { pointOf } from "../point.ts"
import { takeRow } from "../tabs/near-rows.tsx"
import type { RowContext } from "../tabs/row-context.ts"

const UNREACHABLE = "Could not reach GitHub"

/**
 * Fills the end of the header by status: a key to sign in, a spinner, an exclamation mark, or the
 * number of items.
 */
const statusOf = ({ id, status, error, items }: LiveFolder) => {
  switch (status) {
    case "SignedOut":
      return (
        <IconButton
          small
          icon="key"
          label="Sign in to GitHub"
          onClick={() => order({ _tag: "ConnectLiveFolder", id })}
        />
      )
    case "Loading":
      return <span class="spinner" role="status" aria-label="Loading" />
    case "Failed":
      // The tooltip gives the precise error when there is one, while the spoken label stays
      // general.
      return (
        <span class="failed" role="img" title={error ?? UNREACHABLE} aria-label={UNREACHABLE}>
          !
        </span>
      )
    case "Ready":
      return <span class="count">{items.length}</span>
    default:
      // Fails to compile when a status is added without a case of its own.
      return status satisfies never
  }
}

/**
 * A draft numbered 7 in a/b that awaits the user's review reads "a/b #7 (draft) · review
 * requested".
 */
const titleOf = ({ repository, number, draft, role }: LiveFolderItem): string =>
  `${repository} #${number}${draft ? " (draft)" : ""}${role === "Reviewer" ? " · review requested" : ""}`

type ItemProps = {
  readonly folder: LiveFolder
  readonly item: LiveFolderItem
  readonly active: boolean
}

const ItemRow = ({ folder: { id }, item, active }: ItemProps) => (
  <li class={classList({ active, review: item.role === "Reviewer", draft: item.draft }, "row ink")}>
    <button
      type="button"
      class="select"
      title={titleOf(item)}
      aria-current={active ? "page" : undefined}
      onClick={() => order({ _tag: "OpenLiveFolderItem", id, url: item.url })}
    >
      {glyphIcon("pull-request")}
      <span class="label" dir="auto">
        {item.title}
      </span>
    </button>
  </li>
)

/**
 * The hint to sign in shows even below items that are still there; the one for an empty list waits
 * for "Ready", so that it doesn't show while loading or after a failure.
 */
const lastLine = ({ status, items }: LiveFolder): string | null => {
  if (status === "SignedOut") return "Click the key to sign in to GitHub"
  return status === "Ready" && items.length === 0 ? "No open pull requests" : null
}

const note = (text: string) => (
  <li class="row empty">
    <span class="label">{text}</span>
  </li>
)

/** Folders that fill themselves. `shownUrl` is what the pane's active tab shows. */
export const liveFolders = (folders: ReadonlyArray<LiveFolder>, shownUrl: string | null, context: RowContext) =>
  folders.map((folder) => {
    const { id, name, collapsed, items } = folder
    const last = lastLine(folder)
    // The header takes a row even when folded. This runs here, not in a component, so that rows
    // are taken in the order of the list, before anything drawn later takes its own.
    takeRow(context)
    // Takes one row for each item and one for the closing line. An open, ready folder with three
    // items takes 1 + 3 rows, and one without items 1 + 1. A line added to the list below must be
    // counted here too.
    if (!collapsed) for (let rows = items.length + (last === null ? 0 : 1); rows > 0; rows--) takeRow(context)
    return (
      <section
        key={id}
        class={classList({ collapsed }, "folder live-folder")}
        aria-label={name}
        onContextMenu={(event) => {
          // Keeps the browser's own menu from opening beside the one that the shell shows.
          event.preventDefault()
          order({ _tag: "ShowLiveFolderMenu", id, ...pointOf(event) })
        }}
      >
        <div class="row ink">
          <button
            type="button"
            class="select"
            title={name}
            aria-expanded={!collapsed}
            onClick={() => order({ _tag: "ToggleLiveFolderCollapsed", id })}
          >
            {glyphIcon("folder")}
            <span class="label">{name}</span>
          </button>
          {statusOf(folder)}
        </div>
        {collapsed ? null : (
          <ul>
            {items.map((item) => {
              // With no shown address, no item counts as active.
              const active = shownUrl !== null && isItemTab(item.url, shownUrl)
              return <ItemRow key={item.url} folder={folder} item={item} active={active} />
            })}
            {last === null ? null : note(last)}
          </ul>
        )}
      </section>
    )
  })
