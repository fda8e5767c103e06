import {
  type Archive,
  ArchiveAfter,
  ArchivedTab,
  archiveAfterMs,
  DEFAULT_ARCHIVE_AFTER,
  type TabZone,
} from "@ferrune/protocol"
import { Option, Schema } from "effect"
import { decodeJson, type SavedFile } from "./saved-file.ts"

const ARCHIVE_LIMIT = 500
export const ARCHIVE_CHECK_MS = 60_000

export const NO_ARCHIVE: Archive = { after: DEFAULT_ARCHIVE_AFTER, tabs: [] }

/** A tab on its way into the archive. */
export type LeavingTab = Pick<ArchivedTab, "url" | "title" | "favicon">

interface IdleTab {
  readonly zone: TabZone
  /** Shown, by itself or in a split, in any profile. */
  readonly current: boolean
  readonly busy: boolean
  readonly lastShown: number
}

export const archivable = ({ zone, current, busy, lastShown }: IdleTab, after: ArchiveAfter, now: number): boolean =>
  zone === "Today" && !current && !busy && now - lastShown >= archiveAfterMs(after)

export const worthKeeping = ({ url }: LeavingTab): boolean => url !== "" && url !== "about:blank"

export const iconWorthKeeping = (favicon: string | null): string | null => (favicon === "data:," ? null : favicon)

/** Newest first, each address once. */
export const withArchived = (
  tabs: ReadonlyArray<ArchivedTab>,
  added: ReadonlyArray<ArchivedTab>,
): ReadonlyArray<ArchivedTab> => {
  const known = new Set<string>()
  const isFirst = ({ url }: ArchivedTab) => !known.has(url) && known.add(url)
  return [...added, ...tabs].filter(isFirst).slice(0, ARCHIVE_LIMIT)
}

const decodeArchive = decodeJson(
  Schema.Struct({ after: Schema.optionalKey(Schema.Unknown), tabs: Schema.Array(Schema.Unknown) }),
)
const decodeTab = Schema.decodeUnknownOption(ArchivedTab)
const isAfter = Schema.is(ArchiveAfter)

export const savedArchive: SavedFile<Archive> = {
  name: "archive.json",
  read: (text) =>
    Option.match(decodeArchive(text), {
      onNone: () => NO_ARCHIVE,
      onSome: ({ after, tabs }) => ({
        after: isAfter(after) ? after : DEFAULT_ARCHIVE_AFTER,
        tabs: tabs.flatMap((tab) => Option.toArray(decodeTab(tab))).slice(0, ARCHIVE_LIMIT),
      }),
    }),
  readable: (text) =>
    Option.match(decodeArchive(text), {
      onNone: () => "Unreadable",
      onSome: ({ after, tabs }) =>
        (after === undefined || isAfter(after)) && tabs.every((tab) => Option.isSome(decodeTab(tab)))
          ? "Whole"
          : "Partial",
    }),
  write: ({ after, tabs }) => JSON.stringify({ after, tabs }),
}
