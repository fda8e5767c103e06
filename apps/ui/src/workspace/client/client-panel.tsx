/*
 * Draws the panel of one client from three values it is handed: memory, place and the known
 * workspace row. It keeps no state of its own, so the open and remembered pages are worked out
 * again on each render through clientPages. The open pages give the count in the title and are
 * also used to leave out remembered pages that are still open. Choices made in the domain editor
 * go up to the parent through chosePanel.
 */
import { Button } from "@ferrune/interface/kit"
import type { WorkspaceRow } from "@ferrune/protocol"
import { DomainsEditor } from "../domains/domains-editor.tsx"
import { withoutScheme } from "../domains/site-domains.ts"
import type { Memory } from "../memory.ts"
import { openLink } from "../open-link.ts"
import { Block, LinkRow } from "../pieces.tsx"
import type { Place } from "../place.ts"
import { ClientBackup } from "./client-backup.tsx"
import { type ClientPages, clientPages } from "./client-pages.ts"
import { ClientTabs } from "./client-tabs.tsx"
import { FollowUp } from "./follow-up.tsx"

/**
 * chosePanel accepts just the "Sites" report, since that is the one panel change the domain editor
 * may ask for here.
 */
type Props = {
  readonly place: Place
  readonly memory: Memory
  readonly known: WorkspaceRow | undefined
  readonly chosePanel: (report: { readonly _tag: "ChosePanel"; readonly name: "Sites" }) => void
}

/**
 * Limits what one click opens, not what is listed: with 10 closed pages the title and the rows
 * show 10, and the button opens 8.
 */
const MOST_REOPENED = 8

/**
 * reopen receives the number of pages the button will open, which can be smaller than
 * paths.length.
 */
type SessionProps = {
  readonly title: string
  readonly reopen: (count: number) => string
  readonly paths: ReadonlyArray<string>
  readonly place: Place
}

/** Pages that aren't open any more, and a way to open the latest of them together. */
const Session = ({ title, reopen, paths, place }: SessionProps) => {
  // The front of paths counts as the latest. The button walks this slice backwards, so the first
  // path is opened last.
  const latest = paths.slice(0, MOST_REOPENED)
  return paths.length === 0 ? null : (
    <Block title={`${title} · ${paths.length}`}>
      {paths.map((path) => (
        <LinkRow key={path} title={withoutScheme(path)} click={() => openLink(place, path)} />
      ))}
      <Button onClick={() => latest.toReversed().forEach((path) => openLink(place, path))}>
        {reopen(latest.length)}
      </Button>
    </Block>
  )
}

/**
 * Paths are compared as whole strings, so the same page with another query still counts as closed.
 * With no open tab, every() is true and the whole remembered list stays.
 */
const closedOf = ({ open, remembered }: ClientPages, suffix: string) =>
  remembered(suffix).filter((path) => open.every((tab) => tab.path !== path))

/** What belongs to one client: the sites, the pages that were open, and what is under way. */
export const ClientPanel = ({ place, memory, known, chosePanel }: Props) => {
  const pages = clientPages(memory, place, known)
  return (
    <>
      <DomainsEditor place={place} memory={memory} known={known} onReport={chosePanel} />
      <Block title={`Onglets du client · ${pages.open.length}`} open>
        <ClientTabs place={place} memory={memory} known={known} />
        <Session
          title="Session précédente"
          reopen={(count) => `Rouvrir ${count} onglets`}
          paths={closedOf(pages, "previous")}
          place={place}
        />
        <Session
          title="Pages récentes"
          reopen={(count) => `Rouvrir les dernières (${count})`}
          paths={closedOf(pages, "session")}
          place={place}
        />
        <ClientBackup place={place} memory={memory} known={known} />
      </Block>
      {place.scope === "" ? null : <FollowUp place={place} />}
    </>
  )
}
