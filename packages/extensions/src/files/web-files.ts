import { readFile } from "node:fs/promises"
import { extname, posix } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import {
  type FrameTree,
  type NativePage,
  type PageFrame,
  type PausedRequest,
  type RequestAnswer,
  unlessGone,
} from "@ferrune/platform"
import { withoutFragment } from "@ferrune/platform/shared/without-fragment.ts"
import { FILE_ADDRESS } from "../extension/file-address.ts"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { matchesPath, policyOf } from "../extension/manifest/page-policy.ts"
import { API_SCRIPT, API_TAG } from "../shared/api-script.ts"
import { LAST_WORDS } from "../shared/content-setup.ts"
import { matchesPattern } from "../shared/match-pattern.ts"
import { innerFile } from "./inner-file.ts"

const TYPES: Readonly<Record<string, string>> = {
  ".html": "text/html",
  ".htm": "text/html",
  ".js": "text/javascript",
  ".mjs": "text/javascript",
  ".css": "text/css",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".gif": "image/gif",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
  ".wasm": "application/wasm",
  ".txt": "text/plain",
  ".xml": "text/xml",
  ".mp3": "audio/mpeg",
  ".mp4": "video/mp4",
}

/** A frame's first requests may overtake the news that there is a frame, and what it shows. */
const TRIES = 50
const PAUSE_MS = 20

const whenKnown = async <Value>(find: () => Value | undefined): Promise<Value | undefined> => {
  for (let tries = 0; tries < TRIES && find() === undefined; tries++) await wait(PAUSE_MS)
  return find()
}

/** Such a page frames only documents that do likewise. All others may frame what they like. */
const isolatesItself = async ({ id: frameId, session }: PageFrame): Promise<boolean> => {
  const found = await unlessGone(session.send("Network.getSecurityIsolationStatus", { frameId }))
  return (found?.status.coep?.value ?? "None") !== "None"
}

/** A service worker can send a frame on, and the request says nothing of that. */
const wantsTo = (frame: PageFrame | undefined, url: string): boolean =>
  frame?.setOutFor === undefined || withoutFragment(frame.setOutFor) === withoutFragment(url)

const DENY: RequestAnswer = { _tag: "Deny" }

/** Stand for a page that doesn't say where it is. */
const ANYBODY = ["http://anybody.invalid/", "https://anybody.invalid/"]

/** Read once, so that what is compared is what is read. Nothing for an address that means no file. */
const pathIn = (address: string): string | undefined => {
  try {
    const path = posix.normalize(decodeURIComponent(address))
    return /[\\?#\0]/.test(path) ? undefined : path
  } catch {
    return undefined
  }
}

const belongsTo = ({ alias }: LoadedExtension, url: string): boolean => FILE_ADDRESS.exec(url)?.[1] === alias

/** What the manifest says of those to whom it opens that file. */
const openingsOf = ({ manifest }: LoadedExtension, path: string) =>
  (manifest.web_accessible_resources ?? []).filter(({ resources = [] }) =>
    resources.some((pattern) => matchesPath(pattern, path)),
  )

const isOpenTo = (extension: LoadedExtension, path: string, from: string): boolean =>
  openingsOf(extension, path).some(({ matches = [] }) => matches.some((pattern) => matchesPattern(pattern, from)))

/** Whether another extension may lead a tab to that page of its own. */
export const isOpenToExtension = (owner: LoadedExtension, url: string, { id }: LoadedExtension): boolean => {
  const path = pathIn(new URL(url).pathname)
  const openings = path === undefined ? [] : openingsOf(owner, path)
  return openings.some(
    ({ matches = [], extension_ids: ids = [] }) =>
      matches.includes("<all_urls>") || ids.includes("*") || ids.includes(id),
  )
}

/** Under which a tab shows the page. Made of the path that was judged, however the web page wrote it. */
const ownAddress = ({ origin }: LoadedExtension, path: string, asked: string): string => {
  const { search, hash } = new URL(asked)
  return origin + path.split("/").map(encodeURIComponent).join("/") + search + hash
}

/**
 * The page that frames all this. Any page around a frame can lead it, and fill one without an address: an extension's page
 * between them vouches for nothing.
 */
const pageAround = (tree: FrameTree, { url, parentId }: PageFrame, extension: LoadedExtension): string => {
  const parent = tree.get(parentId ?? "")
  const isUnsure = /^(about:|data:|$)/.test(url) || belongsTo(extension, url)
  return parent && isUnsure ? pageAround(tree, parent, extension) : url.replace(/^blob:/, "")
}

interface WebFilesOptions {
  readonly find: (page: NativePage, alias: string) => LoadedExtension | undefined
  readonly favicon: (extension: LoadedExtension, address: string) => Promise<Uint8Array>
  readonly styleFor: (extension: LoadedExtension, css: string) => string
  /** What stands in for the API in a page of the extension that a web page holds in a frame. */
  readonly embeddedScript: (extension: LoadedExtension) => string
  /** An extension's part in a page that goes has something to say. */
  readonly hearLast: (body: string) => void
}

/** Gives web pages those files of an extension that it opened to them. */
export class WebFiles {
  readonly #options: WebFilesOptions

  constructor(options: WebFilesOptions) {
    this.#options = options
  }

  async decide(
    { url, frameId, isDocument, isRedirect, headers, body }: PausedRequest,
    pageOf: (frame: string) => NativePage | undefined,
  ): Promise<RequestAnswer | undefined> {
    const [, alias, address = "/"] = FILE_ADDRESS.exec(url) ?? []
    if (alias === undefined) return undefined
    if (address === `/${LAST_WORDS}`) {
      if (body !== undefined) this.#options.hearLast(body)
      return DENY
    }
    const page = await whenKnown(() => pageOf(frameId))
    // A window that a page opened asks for its first document before it is shown.
    const tree = page && (await whenKnown(() => page.frame?.tree))
    const extension = page && this.#options.find(page, alias)
    const frame = tree?.get(frameId)
    const path = pathIn(address)
    if (!page || !tree || extension === undefined || path === undefined) return DENY
    // Whose frame it is doesn't tell who leads it, and whoever sends it on may have been anybody's choice.
    const isSentOn = isRedirect || (isDocument && !(await whenKnown(() => wantsTo(frame, url) || undefined)))
    const leader = isSentOn ? "" : (headers.Referer ?? "")
    if (isDocument && frame === tree.main) {
      const leaders = leader === "" ? ANYBODY : [leader]
      // Its frame can't show such a page, which lies above it as any that the extension opens itself.
      if (leaders.every((from) => isOpenTo(extension, path, from)))
        void page.navigation.load(ownAddress(extension, path, url), false)
      return DENY
    }
    const asker = isDocument ? tree.get(frame?.parentId ?? "") : frame
    if (asker === undefined) return DENY
    const isOwn = () => belongsTo(extension, isDocument ? leader : asker.url.replace(/^blob:/, ""))
    const isOpen = () => isOwn() || isOpenTo(extension, path, pageAround(tree, asker, extension)) || undefined
    if (!(await whenKnown(isOpen))) return DENY
    if (path === "/_favicon/" && extension.has("favicon")) {
      const headers = { "content-type": "image/png", "cross-origin-resource-policy": "cross-origin" }
      return { _tag: "Fulfill", status: 200, headers, body: await this.#options.favicon(extension, url) }
    }
    const answer = await this.#read(extension, path, isDocument)
    if (isDocument && answer._tag === "Fulfill" && (await isolatesItself(asker)))
      return { ...answer, headers: { ...answer.headers, "cross-origin-embedder-policy": "credentialless" } }
    return answer
  }

  async #read(extension: LoadedExtension, path: string, isDocument: boolean): Promise<RequestAnswer> {
    const headers = {
      "content-type": TYPES[extname(path).toLowerCase()] ?? "application/octet-stream",
      "access-control-allow-origin": "*",
      "cross-origin-resource-policy": "cross-origin",
      "cache-control": "no-store",
      "content-security-policy": policyOf(extension.manifest, path),
    }
    if (path === `/${API_SCRIPT}`)
      return { _tag: "Fulfill", status: 200, headers, body: this.#options.embeddedScript(extension) }
    const file = await innerFile(extension.copy, path)
    if (file === undefined) return { _tag: "Fulfill", status: 404, headers, body: "" }
    const body = await readFile(file)
    const answer = { _tag: "Fulfill", status: 200, headers } as const
    if (headers["content-type"] === "text/css")
      return { ...answer, body: this.#options.styleFor(extension, body.toString("utf8")) }
    const isTemplate = headers["content-type"] === "text/html" && !isDocument
    return { ...answer, body: isTemplate ? body.toString("utf8").replace(API_TAG, "") : body }
  }
}
