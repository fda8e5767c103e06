import { DEFAULT_PROFILE_ID, Download, ProfileId } from "@ferrune/protocol"
import { Effect, Schema } from "effect"
import { Disk } from "../../core/storage/disk.ts"
import { listFile, loadSaved } from "../../core/storage/saved-file.ts"
import { Storage } from "../../core/storage/storage.ts"
import { removeUnusedArrival } from "./download-files.ts"

export const MAX_DOWNLOADS = 100

const Saved = Schema.Struct({
  ...Download.fields,
  path: Schema.String,
  profile: Schema.optionalKey(ProfileId),
  /** What earlier versions wrote in place of the profile. */
  partition: Schema.optionalKey(Schema.String),
})

export type SavedDownload = Omit<typeof Saved.Type, "partition">

export const savedDownloads = listFile("downloads.json", Saved)

const profileOf = (partition: string) =>
  partition === "persist:vesk" ? DEFAULT_PROFILE_ID : ProfileId.make(partition.replace(/^persist:vesk-/, ""))

const isUnderWay = ({ state }: SavedDownload) => state === "Progressing" || state === "Paused"

const restored = ({ partition, ...download }: typeof Saved.Type): SavedDownload => ({
  ...download,
  ...(partition && download.profile === undefined && { profile: profileOf(partition) }),
  state: isUnderWay(download) ? "Interrupted" : download.state,
})

/** The downloads of earlier runs, the newest first, without those whose file is gone. */
export const restoreDownloads = Effect.fn("restoreDownloads")(function* (folder: string) {
  const disk = yield* Disk
  const saved = yield* loadSaved(yield* Storage, folder, savedDownloads)
  yield* Effect.forEach(saved.filter(isUnderWay), ({ path, id }) =>
    Effect.tryPromise(() => removeUnusedArrival(disk, path, id)).pipe(Effect.ignore({ log: true })),
  )
  return saved
    .map(restored)
    .filter(({ state, path }) => state !== "Completed" || disk.existsSync(path))
    .sort((one, other) => other.startedAt - one.startedAt)
    .slice(0, MAX_DOWNLOADS)
})
