/*
 * Holds the decisions of updating as functions without I/O: how the state moves, which version is
 * newer, how a copy updates itself and which feed it follows. The updater sends its events through
 * `stepUpdate` and keeps the state that comes back. The feed address starts at `feedUrlOf`, may be
 * swapped for a beta's by `betaFeedOf`, and gives the download folder through `feedFolderOf`.
 */
import type { UpdateState } from "@ferrune/protocol"
import type { Environment } from "../../process/environment.ts"

export type UpdateEvent =
  | { readonly _tag: "CheckStarted"; readonly manual: boolean }
  | { readonly _tag: "Available" }
  | { readonly _tag: "NotAvailable" }
  | { readonly _tag: "Downloaded"; readonly version: string }
  | { readonly _tag: "Failed"; readonly message: string }
  | { readonly _tag: "Dismissed" }

/** How this copy updates itself. */
export type UpdateRoute =
  { readonly _tag: "Squirrel" | "Nsis" | "AppImage" | "Deb" } | { readonly _tag: "Cannot"; readonly message: string }

/** Owner and name of the repository that holds the releases. A build of its own names its own. */
export const RELEASES_REPO = "ferrune.invalid/browser"
const DOWNLOAD_SITE = "ferrune.invalid"
const DOWNLOAD_INSTEAD = `Download the new version from ${DOWNLOAD_SITE}.`
/**
 * GitHub leads this address to the newest release that is neither draft nor prerelease.
 * `betaFeedOf` replaces its "/latest/download/" part, so the two must change together.
 */
const STABLE_FOLDER = `https://github.com/${RELEASES_REPO}/releases/latest/download`

const isBusy = ({ status }: UpdateState) => status._tag === "Checking" || status._tag === "Downloading"

/** An automatic check shows neither its failure nor that there is nothing new. */
export const stepUpdate = (state: UpdateState, event: UpdateEvent): UpdateState => {
  const { manual } = state
  // `Ready` is final: no event leaves it. The same object comes back, which the updater takes as
  // no change.
  if (state.status._tag === "Ready") return state
  switch (event._tag) {
    case "CheckStarted":
      // A check during a running one starts nothing anew and can only raise `manual`. When the
      // user asks during an automatic check, its outcome is therefore shown to them.
      return isBusy(state)
        ? { ...state, manual: manual || event.manual }
        : { ...state, status: { _tag: "Checking" }, manual: event.manual }
    case "Available":
      return { ...state, status: { _tag: "Downloading" } }
    case "NotAvailable":
      return { ...state, status: { _tag: manual ? "UpToDate" : "Idle" } }
    case "Downloaded":
      return { ...state, status: { _tag: "Ready", version: event.version } }
    case "Failed":
      return { ...state, status: manual ? { _tag: "Failed", message: event.message } : { _tag: "Idle" } }
    case "Dismissed":
      // A dismissal that comes while a check runs must not wipe its progress.
      return isBusy(state) ? state : { ...state, status: { _tag: "Idle" }, manual: false }
  }
}

/**
 * Takes exactly three numbers with an optional "v". "1.2" and "2.0.0-beta" give undefined.
 */
const numbersOf = (version: string): ReadonlyArray<number> | undefined => {
  const [, ...numbers] = /^v?(\d+)\.(\d+)\.(\d+)$/.exec(version.trim()) ?? []
  return numbers.length === 3 ? numbers.map(Number) : undefined
}

/** Positive when the first is the newer one. One that can be read ranks above one that can't. */
export const compareVersions = (a: string, b: string): number => {
  const [first, second] = [numbersOf(a), numbersOf(b)]
  if (first === undefined || second === undefined) return Number(first !== undefined) - Number(second !== undefined)
  // The first part that differs decides: 1.2.10 against 1.2.9 gives the differences 0, 0, 1, so
  // the result is 1. Compared as text, 1.2.9 would win.
  return first.map((number, at) => number - (second[at] ?? 0)).find((difference) => difference !== 0) ?? 0
}

export const versionLabel = (version: string, beta: boolean): string => (beta ? `${version} Beta` : version)

/**
 * Stricter than `compareVersions`: a tag without the "v" or with a suffix is left out. Gives
 * undefined when no tag remains.
 */
export const newestReleaseTag = (tags: ReadonlyArray<string>): string | undefined =>
  tags
    .filter((tag) => /^v\d+\.\d+\.\d+$/.test(tag))
    .reduce<string | undefined>(
      (newest, tag) => (newest === undefined || compareVersions(tag, newest) > 0 ? tag : newest),
      undefined,
    )

export interface Installation {
  readonly platform: NodeJS.Platform
  readonly appImage: string | undefined
  readonly packageType: string | undefined
  /** An uninstaller lies beside the program. */
  readonly installed: boolean
}

/**
 * On Linux `appImage` is looked at before `packageType`, so a copy with both takes the AppImage
 * route.
 */
export const routeOf = ({ platform, appImage, packageType, installed }: Installation): UpdateRoute => {
  const cannot = (why: string): UpdateRoute => ({ _tag: "Cannot", message: `${why} ${DOWNLOAD_INSTEAD}` })
  switch (platform) {
    case "darwin":
      return { _tag: "Squirrel" }
    case "win32":
      return installed ? { _tag: "Nsis" } : cannot("The portable Vesk does not update itself.")
    case "linux":
      if (appImage) return { _tag: "AppImage" }
      if (packageType === "deb") return { _tag: "Deb" }
      return cannot("Vesk updates itself as an AppImage or from the .deb, not from the tarball.")
    default:
      return cannot("Vesk does not update itself here.")
  }
}

/** An address on this very machine, as tests and developers use. */
const isLoopback = (address: string): boolean => {
  // `URL.parse` gives null for a text that is no address, where `new URL` would throw. An IPv6
  // `hostname` keeps its brackets, hence "[::1]".
  const url = URL.parse(address)
  return url !== null && /^https?:$/.test(url.protocol) && ["localhost", "127.0.0.1", "[::1]"].includes(url.hostname)
}

/**
 * Undefined means no updates at all. An address from the environment counts only when it is on
 * this machine; any other is passed over in favour of the stable feed.
 */
export const feedUrlOf = (environment: Environment, arch: string): string | undefined => {
  if (environment.VESK_UPDATES === "0") return undefined
  const own = environment.VESK_UPDATE_URL?.trim() ?? ""
  return isLoopback(own) ? own : `${STABLE_FOLDER}/${arch === "x64" ? "RELEASES-x64.json" : "RELEASES.json"}`
}

/**
 * Drops the last part of the path: ".../download/RELEASES.json" becomes ".../download/".
 */
export const feedFolderOf = (feed: string): string => new URL(".", feed).href

/** Why a copy on macOS can't be replaced where it lies. */
export const installProblem = (appPath: string): string | undefined =>
  appPath.startsWith("/Volumes/") || appPath.includes("/AppTranslocation/")
    ? "Updates need Vesk in Applications. Drag it there from the disk image and open it again."
    : undefined

/**
 * `beta` only marks the version's label; what is fetched depends on `url`.
 */
export interface UpdateFeed {
  readonly url: string
  readonly beta: boolean
}

interface Release {
  readonly tag_name: string
  readonly draft: boolean
  readonly prerelease: boolean
}

/** The newest release's own feed when that is a beta. */
export const betaFeedOf = (feed: string, releases: ReadonlyArray<Release>): UpdateFeed => {
  // Drafts go first, or an unpublished v0.3.0 would hide a published v0.2.0. If that v0.2.0 is a
  // prerelease, the feed moves to "/download/v0.2.0/". Without a usable tag the feed stays as it
  // is.
  const published = releases.filter(({ draft }) => !draft)
  const newest = newestReleaseTag(published.map(({ tag_name }) => tag_name))
  const isBeta = published.find(({ tag_name }) => tag_name === newest)?.prerelease === true
  return isBeta
    ? { url: feed.replace("/latest/download/", `/download/${newest}/`), beta: true }
    : { url: feed, beta: false }
}

/** A feed on this machine is used as it is. */
export const asksForBeta = (feed: string, beta: boolean): boolean => beta && !isLoopback(feed)
