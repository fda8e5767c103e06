import { type LiveFolder, LiveFolderId, LiveFolderSource, type ProfileId, SitePermission } from "@ferrune/protocol"
import { Option, Schema } from "effect"
import { listOf, wholly } from "./readability.ts"
import { decodeJson, listFile, type SavedFile } from "./saved-file.ts"

const SavedLiveFolder = Schema.Struct({
  id: LiveFolderId,
  source: LiveFolderSource,
  name: Schema.String,
  collapsed: Schema.Boolean,
})
type SavedLiveFolder = typeof SavedLiveFolder.Type

export const savedLiveFolders: SavedFile<ReadonlyArray<SavedLiveFolder>> = {
  name: "live-folders.json",
  ...listOf(Schema.decodeUnknownOption(SavedLiveFolder)),
  write: (folders) =>
    JSON.stringify(folders.map(({ id, source, name, collapsed }) => ({ id, source, name, collapsed }))),
}

/** A live folder as it is until its items are known. */
export const restoredLiveFolder = (profile: ProfileId, saved: SavedLiveFolder): LiveFolder => ({
  ...saved,
  profile,
  status: "Loading",
  error: null,
  items: [],
})

const decodePinned = decodeJson(Schema.Struct({ pinned: Schema.Array(Schema.String) }))

/** The extensions beside the address bar; nothing when none were ever chosen. */
export const savedPinnedExtensions: SavedFile<ReadonlySet<string> | undefined, ReadonlySet<string>> = {
  name: "extensions.json",
  read: (text) => Option.getOrUndefined(Option.map(decodePinned(text), ({ pinned }) => new Set(pinned))),
  readable: wholly(decodePinned),
  write: (pinned) => JSON.stringify({ pinned: [...pinned] }),
}

export const savedDecisions = listFile(
  "site-permissions.json",
  Schema.Struct({
    origin: Schema.String,
    permission: SitePermission,
    setting: Schema.Literals(["Allow", "Block"]),
  }),
)
