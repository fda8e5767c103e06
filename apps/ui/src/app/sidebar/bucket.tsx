import { IconButton } from "@ferrune/interface/kit"
import { mount, named, WithMounts } from "@ferrune/interface/runtime"
import { type Download, downloadProgress, hasOverlay, isDownloadActive } from "@ferrune/protocol"
import { classList } from "../class-list.ts"
import type { RegionProps } from "../rules.ts"

const BUCKET_IDLE_SHARE = 0.25

const sum = (numbers: ReadonlyArray<number>): number => numbers.reduce((total, number) => total + number, 0)

/** The received share of all that is on its way, or nothing when a download doesn't know its size. */
export const bucketProgress = (active: ReadonlyArray<Download>): number | null => {
  const total = sum(active.map(({ totalBytes }) => totalBytes))
  const known = total > 0 && active.every((download) => downloadProgress(download) !== null)
  return known ? Math.min(1, sum(active.map(({ receivedBytes }) => receivedBytes)) / total) : null
}

const ARRIVAL = { color: "var(--ember)", backgroundColor: "var(--pressed)", offset: 0.1 }
const ARRIVAL_MS = 1_600

/** A small file is there before its ring could be seen. */
const ShowArrivals = mount("bucket/ShowArrivals", (element, first: { readonly count: number }) => {
  let before = first.count
  return {
    follow: ({ count }) => {
      if (count > before) element.animate([ARRIVAL, { ...ARRIVAL, offset: 0.7 }], ARRIVAL_MS)
      before = count
    },
    end: () => {},
  }
})

const hasArrived = ({ state, startedAt }: Download): boolean =>
  state === "Completed" && startedAt > performance.timeOrigin

/** The button of the downloads: pointing at it shows the latest, a click all of them. */
export const Bucket = ({ model: { browser }, send }: RegionProps) => {
  const active = browser?.downloads.filter(isDownloadActive) ?? []
  const progress = bucketProgress(active)
  const open = hasOverlay(browser ?? undefined, "Downloads")
  return (
    <WithMounts mounts={[ShowArrivals({ count: browser?.downloads.filter(hasArrived).length ?? 0 })]}>
      <IconButton
        icon="downloads"
        label={active.length === 0 ? "Downloads" : `Downloads, ${active.length} in progress`}
        title="Downloads"
        class={classList({ busy: active.length > 0, indeterminate: progress === null, open }, "bucket")}
        style={{ "--progress": `${(progress ?? BUCKET_IDLE_SHARE) * 360}deg` }}
        aria-haspopup="dialog"
        aria-expanded={open}
        {...named("App.bucket")}
        // From nowhere it comes when a card that lay over the button has just closed under it.
        onPointerEnter={({ relatedTarget }) => relatedTarget === null || send({ _tag: "EnteredBucket" })}
        onPointerLeave={() => send({ _tag: "LeftBucket" })}
        onClick={() => send({ _tag: "ClickedBucket" })}
      />
    </WithMounts>
  )
}
