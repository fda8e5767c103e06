/*
 * Answers the `downloads` calls of extensions from the profile's list of downloads, and tells them
 * what changed in it. `itemOf` turns each entry into what extensions see, under a number made from
 * its id; calls that come with a number go back through `find` to the entry. Searching and erasing
 * share one path of conditions, expressions, order and limit. `refresh` has to be called when the
 * list may have changed: it compares the items with those of the last time and sends the
 * differences as events. Who asked for a download and what was last told are held in memory by
 * each `makeDownloads`.
 */
import { createHash } from "node:crypto"
import { statSync } from "node:fs"
import type { ProfileDownload } from "@ferrune/engine"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { PartitionContext } from "../gate/partition-context.ts"
import { loadExpressions } from "../rules/expressions.ts"
import type { ApiFunctions, Caller } from "./api.ts"

interface Wanted {
  readonly url: string
  readonly filename?: string
  readonly method?: string
  readonly headers?: ReadonlyArray<unknown>
  readonly body?: string
}

type Item = ReturnType<typeof itemOf>

interface Query {
  readonly limit?: number
  readonly orderBy?: ReadonlyArray<string>
  readonly [condition: string]: unknown
}

/**
 * Two pairs fall together here. `paused` tells a paused download from a running one, and `error` a
 * cancelled one from one that broke off.
 */
const STATES: Readonly<Record<ProfileDownload["state"], string>> = {
  Progressing: "in_progress",
  Paused: "in_progress",
  Completed: "complete",
  Cancelled: "interrupted",
  Interrupted: "interrupted",
}

/** The same after each start: extensions remember it, and would delete another file by one that was counted anew. */
const numberOf = (id: string): number => createHash("sha256").update(id).digest().readUInt32BE() >>> 1

const itemOf = (id: number, download: ProfileDownload, isPrivate: boolean) => {
  const { url, path, state, receivedBytes, totalBytes, startedAt } = download
  // A total of 0 counts as unknown: the size is -1 until the download completes, then what was
  // received. With 500 bytes received and no total, it goes from -1 to 500.
  const size = totalBytes || (state === "Completed" ? receivedBytes : -1)
  // Only completed downloads cost a look at the disk, which blocks. A file that was moved or
  // deleted gives undefined here instead of an error.
  const file = state === "Completed" ? statSync(path, { throwIfNoEntry: false }) : undefined
  return {
    id,
    url,
    finalUrl: url,
    referrer: "",
    filename: path,
    incognito: isPrivate,
    danger: "safe",
    mime: "",
    startTime: new Date(startedAt).toISOString(),
    state: STATES[state],
    paused: state === "Paused",
    canResume: state === "Paused",
    bytesReceived: receivedBytes,
    totalBytes: size,
    fileSize: size,
    // Also of one that has no file yet: only what was there can be gone.
    exists: state !== "Completed" || file !== undefined,
    // Nothing else tells when it was written to its end.
    ...(file ? { endTime: file.mtime.toISOString() } : {}),
    ...(state === "Cancelled" ? { error: "USER_CANCELED" } : {}),
    ...(state === "Interrupted" ? { error: "NETWORK_FAILED" } : {}),
  }
}

/** A small download may have ended before the list is read, and extensions wait to be told of the end. */
const asBegun = ({ error: _, endTime: __, ...item }: Item): Item => ({
  ...item,
  state: STATES.Progressing,
  exists: true,
})

/** What `onChanged` tells of. */
const WATCHED = [
  "url",
  "finalUrl",
  "filename",
  "danger",
  "mime",
  "state",
  "paused",
  "canResume",
  "fileSize",
  "error",
  "endTime",
  "exists",
] as const

/**
 * The keys are also entered in `CONDITIONS` as always met, as these expressions are tested apart
 * from the other conditions. A new one added here is covered in both places.
 */
const EXPRESSIONS = { filenameRegex: "filename", urlRegex: "url", finalUrlRegex: "finalUrl" } as const

/** What the query's expressions ask of a download. */
const expressionsOf = async (query: Query): Promise<(item: Item) => boolean> => {
  const asked = Object.entries(EXPRESSIONS).filter(([name]) => typeof query[name] === "string")
  // The expressions are loaded only for a query that has one.
  if (asked.length === 0) return () => true
  const makeExpression = await loadExpressions()
  const tests = asked.map(([name, field]) => [field, makeExpression(String(query[name]), true)] as const)
  return (item) => tests.every(([field, { test }]) => test(item[field]))
}

/**
 * Each word has to occur in the address or the path, in any case of letters, and one with a minus
 * must not: `["report", "-draft"]` finds `report.pdf` but not `report-draft.pdf`. The line break
 * keeps a word from matching across the two. A lone `-` finds nothing, since every text contains
 * the empty rest.
 */
const hasWords = ({ url, filename }: Item, words: ReadonlyArray<string>): boolean => {
  const text = `${url}\n${filename}`.toLowerCase()
  return words
    .map((word) => word.toLowerCase())
    .every((word) => (word.startsWith("-") ? !text.includes(word.slice(1)) : text.includes(word)))
}

/** As a date or in milliseconds. A download without an end is neither before nor after any time. */
const timeOf = (time: unknown): number => (/^\d{5,}$/.test(`${time}`) ? Number(time) : Date.parse(`${time}`))

/** Whatever isn't named here is a field of the download, which has to have that value. */
const CONDITIONS: Readonly<Record<string, (item: Item, wanted: never) => boolean>> = {
  query: hasWords,
  // Four digits such as `2024` are parsed as a year, five or more as milliseconds. A time that
  // can't be read becomes NaN, with which each of these four comparisons is false.
  startedAfter: ({ startTime }, time) => timeOf(startTime) > timeOf(time),
  startedBefore: ({ startTime }, time) => timeOf(startTime) < timeOf(time),
  endedAfter: ({ endTime }, time) => timeOf(endTime) > timeOf(time),
  endedBefore: ({ endTime }, time) => timeOf(endTime) < timeOf(time),
  totalBytesGreater: ({ totalBytes }, size) => totalBytes > size,
  totalBytesLess: ({ totalBytes }, size) => totalBytes < size,
  ...Object.fromEntries(Object.keys(EXPRESSIONS).map((name) => [name, () => true])),
}

/**
 * A condition's false is kept by `??`; only a name without a condition falls through to the plain
 * comparison. So `{ state: "complete" }` is compared with the item's `state`, and an unknown name
 * with a value finds nothing.
 */
const isWanted = (item: Item, query: Query): boolean =>
  Object.entries(query).every(
    ([name, wanted]) => CONDITIONS[name]?.(item, wanted as never) ?? item[name as keyof Item] === wanted,
  )

const inOrder = (items: ReadonlyArray<Item>, orderBy: ReadonlyArray<string>): ReadonlyArray<Item> =>
  items.toSorted((a, b) => {
    // The first field that differs decides, and later ones only break ties. `["-startTime",
    // "filename"]` gives the newest first, and those of the same time by path.
    for (const order of orderBy) {
      const name = order.replace(/^-/, "") as keyof Item
      // A missing `error` or `endTime` counts as empty text, which comes before any other in
      // rising order.
      const [first, second] = [a[name] ?? "", b[name] ?? ""]
      if (first !== second) return (first < second ? -1 : 1) * (order.startsWith("-") ? -1 : 1)
    }
    return 0
  })

const DATA = /^data:([^,]*?)(;base64)?,(.*)$/is

/**
 * Gives the content of a `data:` address, and undefined for other schemes:
 * `data:text/plain;base64,aGk=` becomes the two bytes of `hi`. Percent signs are decoded first in
 * both forms, and a malformed one throws. Without a comma the content is empty.
 */
const bytesOf = (url: string): Uint8Array | undefined => {
  const [, , base64, text = ""] = DATA.exec(url) ?? []
  if (!url.toLowerCase().startsWith("data:")) return undefined
  return base64 ? Buffer.from(decodeURIComponent(text), "base64") : Buffer.from(decodeURIComponent(text))
}

/** The browser's own downloads, as far as this profile has them. */
export const makeDownloads = ({ profile, isPrivate, all }: PartitionContext) => {
  const { downloads } = profile
  // Filled by `start` and kept only in memory, so downloads from before this was made carry no
  // `byExtensionId`.
  const askers = new Map<number, LoadedExtension>()
  const read = () =>
    downloads.list().map((download) => {
      const item = itemOf(numberOf(download.id), download, isPrivate)
      const asker = askers.get(item.id)
      return asker ? { ...item, byExtensionId: asker.nativeId, byExtensionName: asker.name } : item
    })

  // A hash can't be turned back into the id, so the number of each download in the list is made
  // again until one fits.
  const find = (id: number): ProfileDownload => {
    const found = downloads.list().find((download) => numberOf(download.id) === id)
    if (found === undefined) throw new Error("Invalid downloadId")
    return found
  }
  const running = (id: number): string => {
    const { id: own, state } = find(id)
    if (state !== "Progressing" && state !== "Paused") throw new Error("Download must be in progress")
    return own
  }
  // Opening and deleting need a complete file that is still there. The state is checked first, so
  // an unfinished download gets its own message and not that of a deleted file.
  const whole = (id: number): string => {
    const { id: own, state } = find(id)
    if (state !== "Completed") throw new Error("Download must be complete")
    if (!downloads.isThere(own)) throw new Error("Download file already deleted")
    return own
  }

  // The limit and the order are taken out first, as `isWanted` would treat them as fields that
  // must have that value. A limit of 0 means no limit, while leaving it out means 1000.
  const search = async ({ limit = 1000, orderBy = [], ...query }: Query) => {
    // Awaited before the list is read, so the search sees the downloads as they are after any
    // loading.
    const fits = await expressionsOf(query)
    return inOrder(
      read().filter((item) => isWanted(item, query) && fits(item)),
      orderBy,
    ).slice(0, limit || undefined)
  }

  const start = async (
    { extension }: Caller,
    { url, filename, method = "GET", headers = [], body }: Wanted,
  ): Promise<number> => {
    if (!URL.canParse(url)) throw new Error("Invalid URL")
    if (method !== "GET" || headers.length > 0 || body !== undefined)
      throw new Error("Downloads can only be asked for by their address in this browser.")
    // Hidden files are those that programs look for.
    if (filename !== undefined && /^([/\\]|[a-z]:)|(^|[/\\])\s*\./i.test(filename)) throw new Error("Invalid filename")
    // The content of a `data:` address is decoded here and handed over with the request; any other
    // address has to be http or https.
    const bytes = bytesOf(url)
    if (bytes === undefined && !/^https?:/i.test(url)) throw new Error("Invalid URL")
    const id = numberOf(await downloads.start({ url, path: filename, ...(bytes ? { bytes } : {}) }))
    // The number is known only once the download has started. From here on `read` names the
    // extension with it.
    askers.set(id, extension)
    return id
  }

  const api: ApiFunctions = {
    "downloads.download": start,
    "downloads.search": (_, query: Query = {}) => search(query),
    "downloads.pause": (_, id: number) => downloads.pause(running(id)),
    "downloads.resume": (_, id: number) => downloads.resume(running(id)),
    "downloads.cancel": (_, id: number) => downloads.cancel(find(id).id),
    "downloads.open": ({ extension }, id: number) => {
      if (!extension.has("downloads.open")) throw new Error('The "downloads.open" permission is required')
      downloads.open(whole(id))
    },
    "downloads.show": (_, id: number) => downloads.reveal(find(id).id),
    "downloads.showDefaultFolder": () => downloads.openFolder(),
    "downloads.erase": async (_, query: Query) => {
      // The query is cut like any search, so without a limit at most 1000 are erased by one call.
      const gone = await search(query)
      for (const { id } of gone) downloads.forget(find(id).id)
      return gone.map(({ id }) => id)
    },
    "downloads.setUiOptions": ({ extension }) => {
      if (!extension.has("downloads.ui"))
        throw new Error('downloads.setUiOptions requires the "downloads.ui" permission')
      // Nothing of ours comes up by itself when something is downloaded.
    },
    "downloads.removeFile": (_, id: number) => downloads.deleteFile(whole(id)),
  }

  // What was last told, by number. It stays undefined until the first refresh with a listener,
  // which marks that there is nothing yet to compare with.
  let told: ReadonlyMap<number, Item> | undefined
  let list: ReadonlyArray<ProfileDownload> = []

  const refresh = () => {
    const listeners = all().filter((extension) => extension.has("downloads"))
    const downloadsNow = downloads.list()
    // Entries are compared by identity, so a changed download is noticed only as a new object in
    // the list. Without listeners nothing is recorded either, and the next refresh that has one
    // compares with the older record.
    if (
      listeners.length === 0 ||
      (told && downloadsNow.length === list.length && downloadsNow.every((one, at) => one === list[at]))
    )
      return
    list = downloadsNow
    const now = new Map(read().map((item) => [item.id, item]))
    // The first time, the list is compared with itself, so downloads that were already there are
    // not told as new.
    const before = told ?? now
    told = now
    const tell = (event: string, value: unknown) => {
      for (const extension of listeners) extension.tell(`downloads.${event}`, value)
    }
    for (const [id, item] of now) {
      // A download not seen before is first told as running and then compared with what it is. One
      // that has already completed thus gives `onCreated` with `in_progress`, followed by
      // `onChanged` from `in_progress` to `complete`.
      const known = before.get(id) ?? asBegun(item)
      if (!before.has(id)) tell("onCreated", known)
      const changes = WATCHED.filter((name) => known[name] !== item[name])
      // Progress in `bytesReceived` is not among the watched fields, so it alone sends nothing.
      if (changes.length > 0)
        tell("onChanged", {
          id,
          ...Object.fromEntries(changes.map((name) => [name, { previous: known[name], current: item[name] }])),
        })
    }
    for (const id of before.keys()) if (!now.has(id)) tell("onErased", id)
  }

  return { api, refresh }
}
