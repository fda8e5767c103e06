/*
 * Joins the extensions of all partitions to the one Chromium that runs them. The constructor sets
 * up a hub, the keys and the loading functions, which the partitions share, and hangs callbacks on
 * windows, pages and schemes. Those callbacks mostly get the id of a loaded copy or an address
 * that holds it, look for the partition with that copy, and leave the work to it. Partitions come
 * in through `open` and go through `close`. What Chromium keeps for all profiles together, such as
 * the cache, is cleared here instead of in a partition.
 */
import { dirname, join } from "node:path"
import {
  type Chromium,
  EXTENSION_FILES,
  helper,
  isOwnCookie,
  type Pages,
  relay,
  type SchemeHandler,
  showExtensionDialog,
  unlessGone,
  type Windows,
} from "@ferrune/platform"
import { answerWith } from "@ferrune/platform/answer"
import { CommandKeys } from "./extension/command-keys.ts"
import { NATIVE_SCRIPT } from "./extension/context-scripts.ts"
import { featuresFor } from "./extension/frame-features.ts"
import { type Answer, Hub, literal } from "./extension/hub.ts"
import type { LoadedExtension } from "./extension/loaded-extension.ts"
import type { NativeLoading } from "./extension/native-loading.ts"
import { fileForPage } from "./files/file-for-page.ts"
import { WebFiles } from "./files/web-files.ts"
import { PartitionExtensions, type PartitionOptions } from "./partition-extensions.ts"
import type { Setup } from "./shared/setup.ts"
import { forgetLeft } from "./store/unfinished-removal.ts"

const DIALOGS = ["alert", "confirm", "prompt"] as const
/**
 * Such an id is 32 letters from a to p. The slash behind it is required, so a bare origin needs
 * one added first, as in `askUser`. Other addresses give undefined.
 */
const extensionIn = (url: string): string | undefined => /^chrome-extension:\/\/([a-p]{32})\//.exec(url)?.[1]

/** Every extension of the application. */
export class Extensions {
  readonly #chromium: Chromium
  readonly #windows: Windows
  readonly #partitions = new Map<string, PartitionExtensions>()
  readonly #loading: NativeLoading
  readonly #keys: CommandKeys
  /** The page that the user had before them at the last look, with its site. */
  #inHand: string | undefined

  /** `passing` holds a folder for each in-memory partition, which goes with it. */
  constructor(windows: Windows, pages: Pages, passing: string) {
    const { chromium } = windows
    this.#chromium = chromium
    this.#windows = windows
    // `#clearStored` sends through an open window, so this has to run while there still is one.
    windows.beforeLast.push(() => this.#clearPassing())
    // What `hear` takes is settled without a partition. For anything else `#find` throws when no
    // partition holds the copy. `#keys` is set further down, so this mustn't be called before
    // then.
    const answer: Answer = async ({ id, ...sender }, name, args) => {
      if (this.#keys.hear(id, name, args)) return undefined
      const [partition, extension] = this.#find(id)
      return partition.answer({ extension, ...sender }, name, args)
    }
    const hub = new Hub(chromium, answer, (worker, causes) => {
      for (const partition of this.#partitions.values()) partition.workerFailed(worker, causes)
    })
    // A window that has a host already counts at once, else each one that opens tries. Resolving a
    // second time changes nothing.
    const shown = Promise.withResolvers<void>()
    const show = () => void windows.whenFirstDrawn().then(shown.resolve)
    if (windows.all.some(({ host }) => host)) show()
    else windows.on("opened", show)
    /** Of what runs of it beside its pages. */
    const typesOf = async (id: string): Promise<ReadonlyArray<string>> => {
      // Both kinds are asked for because the callers differ: with only a `background_page` there,
      // `runs` is true and `isAwake` is false.
      const { targetInfos } = await chromium.devtools.browser.send("Target.getTargets", {
        filter: [{ type: "service_worker" }, { type: "background_page" }],
      })
      return targetInfos.filter(({ url }) => url.startsWith(`chrome-extension://${id}/`)).map(({ type }) => type)
    }
    const chromiums = {
      hub,
      load: async (path: string) => {
        // Both steps come before the load, since the extension's worker may run as soon as
        // Chromium has it.
        pages.tellRoots()
        await hub.open()
        const { id } = await chromium.devtools.browser.send<{ id: string }>(
          "Extensions.loadUnpacked",
          { path },
          { timeout: 60_000 },
        )
        return id
      },
      unload: async (id: string) => {
        const { escapes } = windows.schemes
        escapes.note()
        // Chromium then opens the address that the extension may have left with it, in whatever profile.
        await chromium.devtools.browser.send("Extensions.uninstall", { id })
        escapes.note()
      },
      isAwake: async (id: string) => (await typesOf(id)).includes("service_worker"),
    }
    this.#keys = new CommandKeys({
      ...chromiums,
      folder: join(chromium.profileFolder, "Extension Keys"),
      // This is the id under which a partition keeps the extension, not the `nativeId` of its
      // loaded copy, which `#search` compares.
      isUsed: (id) => this.#partitions.values().some((partition) => partition.get(id)),
      press: (id, command, isLate) => this.press(id, command, isLate),
    })
    this.#loading = {
      whenShown: shown.promise,
      shownBy: chromium.origin,
      // The setup becomes source text inside a function of its own, so the script can read `SETUP`
      // without it turning into a global.
      scriptFor: ({ id, translatedManifest: manifest }, isPrivate) => {
        const setup: Setup = { manifest, storeId: id, helper: relay.id, isPrivate }
        return `(() => { const SETUP = ${literal(setup)}; ${NATIVE_SCRIPT} })()`
      },
      ...chromiums,
      runs: async (id) => (await typesOf(id)).length > 0,
      // Stands after the spread so that it replaces the plain `unload`, which is all that `#keys`
      // gets. This one also clears what the pages stored, and rejects when no window is open for
      // that.
      unload: async (id) => {
        await chromiums.unload(id)
        await this.#clearStored(id)
      },
      clearCookies: () => this.clearCookies(),
      keys: this.#keys,
      look: () => this.#look(),
      rules: pages.rules,
      requests: pages.requests,
      filesOf: ({ alias }) => `https://${alias}.${EXTENSION_FILES}/`,
    }
    // Not awaited, so the constructor goes on meanwhile, and a failure is only logged.
    forgetLeft(passing, this.#loading, () => this.#clearRequests()).catch((cause: unknown) =>
      console.error("Extensions were left behind", cause),
    )
    pages.on("framed", ({ page, frame }) => this.#partitions.get(page.partition)?.watch(page, frame))
    pages.prepareTarget = (session, partition, isTop, isAtSite) =>
      this.#partitions.get(partition)?.worlds.prepare(session, isTop, isAtSite)
    pages.nameOwner = (url) => this.#of(url)?.name
    pages.extensionPages.featuresFor = (page, url) => {
      const [partition, extension] = this.#search(extensionIn(url)) ?? []
      return partition && extension ? featuresFor(extension, partition.options.session, page) : []
    }
    // Looks for the owner again after the wait, because the extension may have been removed or
    // loaded under another id in the meantime.
    pages.extensionPages.whenLoaded = async (url) => {
      await this.#of(url)?.whenLoaded
      return this.#of(url) !== undefined
    }
    pages.extensionPages.pageBelow = ({ url, name }) => {
      const [partition, extension] = this.#search(extensionIn(url)) ?? []
      return partition && extension && partition.popups.pageAround(extension, name)
    }
    windows.schemes.showOutside(async (document, url) => {
      const id = extensionIn(document)
      if (id === undefined) return undefined
      const [{ options }, extension] = this.#find(id)
      return fileForPage(options.session, extension, url)
    })
    // The extension is found by the origin that asks, not by anything in the address. The address
    // names the frame as its host and holds the dialog's texts. An unknown kind becomes an
    // `alert`, and without a page around that frame the answer is null.
    const askUser: SchemeHandler = async ({ url }, origin) => {
      const [{ popups }, extension] = this.#find(extensionIn(`${origin}/`))
      const { host: frame, searchParams } = new URL(url)
      const page = popups.pageAround(extension, frame)
      const dialog = {
        kind: DIALOGS.find((kind) => kind === searchParams.get("kind")) ?? "alert",
        message: searchParams.get("message") ?? "",
        defaultText: searchParams.get("text") ?? "",
        url: `${extension.origin}/`,
      }
      const answer = page && (await showExtensionDialog(page, dialog))
      return answerWith(JSON.stringify(answer ?? null), { headers: { "access-control-allow-origin": "*" } })
    }
    windows.schemes.serve("dialogs", askUser, "Foreign")
    // An alias is looked up only in the partition of the page that asks, so a page can't reach an
    // extension of another profile by it.
    const files = new WebFiles({
      find: (page, alias) => this.#partitions.get(page.partition)?.all.find((one) => one.alias === alias),
      favicon: (extension, address) => this.#find(extension.nativeId)[0].apis.favicon(address),
      styleFor: (extension, css) => this.#find(extension.nativeId)[0].worlds.addresses.styleForPage(extension, css),
      hearLast: (body) => {
        for (const { worlds } of this.#partitions.values()) worlds.hearLast(body)
      },
      embeddedScript: (extension) => this.#find(extension.nativeId)[0].worlds.embeddedScript(extension),
    })
    pages.interception.add(({ url, frameId, isDocument }) => {
      const page = pages.ofFrame(frameId)
      // A service answers with its own page. What it frames may be anybody's.
      if (!isDocument || page?.frame?.targetId !== frameId) return undefined
      const partition = this.#partitions.get(page.partition)
      const isAnswer = partition?.apis.identity.takes(partition.tabs.idOf(page), url)
      return isAnswer ? { _tag: "Deny" } : undefined
    })
    // Only documents wait for `whenRuled`. What they ask for comes after them and goes straight on
    // to `decide`.
    pages.interception.add(async (request) => {
      const page = pages.ofFrame(request.frameId)
      if (page && request.isDocument) await this.#partitions.get(page.partition)?.whenRuled()
      return files.decide(request, (frame) => pages.ofFrame(frame))
    })
    chromium.on("restarted", () => void this.#loadAgain())
  }

  /**
   * A partition that is opened twice would push the earlier one out of the map without closing it,
   * so `close` has to come in between.
   */
  open(options: PartitionOptions): PartitionExtensions {
    const partition = new PartitionExtensions(options, this.#loading)
    this.#partitions.set(options.session.partition, partition)
    partition.on("removed", (files) => this.#removeBorrowed(files))
    return partition
  }

  in(partition: string): PartitionExtensions | undefined {
    return this.#partitions.get(partition)
  }

  async close(partition: PartitionExtensions): Promise<void> {
    // Out of the map first, so that callbacks arriving during the waits below no longer find its
    // extensions.
    this.#partitions.delete(partition.options.session.partition)
    partition.close()
    await Promise.all([partition.whenRemoved(), ...partition.all.map(({ kept }) => kept.flush())])
    // To Chromium this is an end for good, with all that the extension stored.
    if (partition.options.session.isPersistent || this.#chromium.isStopping) return
    // The next start finishes what fails: by then the last window may be gone.
    await Promise.allSettled(partition.all.map(({ id }) => partition.unload(id)))
    // This empties the cache and the extensions' cookies for the other profiles too, so it is left
    // out unless something has run here.
    if (partition.hasRun) await this.#clearRequests()
  }

  /** What an extension's pages stored. Chromium keeps it with our windows, and clears only what its worker stored. */
  async #clearStored(nativeId: string): Promise<void> {
    const host = this.#windows.all.find((window) => window.host && !window.host.isClosed)?.host
    if (host === undefined) throw new Error("No window leads to what the extension's pages stored")
    const origin = `chrome-extension://${nativeId}`
    await host.session.send("Storage.clearDataForOrigin", { origin, storageTypes: "all" }, { timeout: 60_000 })
  }

  async #clearPassing(): Promise<void> {
    const passing = [...this.#partitions.values()].filter(({ options }) => !options.session.isPersistent)
    const ids = passing.flatMap(({ all }) => all.map(({ nativeId }) => nativeId))
    await Promise.all(ids.map((id) => unlessGone(this.#clearStored(id))))
  }

  /** Chromium empties the cache of all profiles at once, with what extensions fetched themselves. */
  async clearCache(): Promise<void> {
    const page = await helper.page(this.#chromium.devtools)
    await page.send("Network.clearBrowserCache")
  }

  /** Those that servers gave to extensions' workers past our script, as with a `WebSocket`. They lie together too. */
  async clearCookies(): Promise<void> {
    const page = await helper.page(this.#chromium.devtools)
    const { cookies } = await page.send("Network.getAllCookies")
    const theirs = cookies.filter((cookie) => !isOwnCookie(cookie))
    // A partitioned cookie is a different one from its namesake with the same domain and path, so
    // its key goes along where it has one.
    await Promise.all(
      theirs.map(({ name, domain, path, partitionKey }) =>
        page.send("Network.deleteCookies", { name, domain, path, ...(partitionKey && { partitionKey }) }),
      ),
    )
  }

  async #clearRequests(): Promise<void> {
    await Promise.all([this.clearCache(), this.clearCookies()])
  }

  /** Private profiles run what lies in another one's folder. */
  #removeBorrowed(files: string): void {
    for (const partition of this.#partitions.values())
      for (const { id, name, folder } of partition.all)
        if (dirname(folder) === files && partition.options.folder !== dirname(files))
          partition.remove(id).catch((cause: unknown) => console.error(`${name} was not removed everywhere`, cause))
  }

  /** Keys are for the profile on screen. They are late when the user may have turned to another page since. */
  press(id: string, command: string, isLate = false): void {
    const shown = this.#shown
    const extension = shown?.get(id)
    if (extension) shown?.press(extension, command, isLate)
  }

  get #shown(): PartitionExtensions | undefined {
    return [...this.#partitions.values()].find(({ options }) => options.handlers.isShown())
  }

  #look(): void {
    // The page's id and origin together make the mark: another path on the same origin keeps it,
    // another origin or page changes it and calls `turn`. While no keys are needed, the old mark
    // stays.
    if (!this.#keys.isNeeded) return
    const page = this.#shown?.tabs.inHand?.page
    const inHand = page && `${page.id} ${URL.parse(page.here)?.origin}`
    if (inHand !== this.#inHand) this.#keys.turn()
    this.#inHand = inHand
  }

  /** Whose page has that address. */
  #of(url: string): LoadedExtension | undefined {
    return this.#search(extensionIn(url))?.[1]
  }

  /** The extension that asks is known by the id of its copy, which Chromium vouches for. */
  #find(nativeId: string | undefined): [PartitionExtensions, LoadedExtension] {
    const found = this.#search(nativeId)
    if (found === undefined) throw new Error("The extension is gone")
    return found
  }

  #search(nativeId: string | undefined): [PartitionExtensions, LoadedExtension] | undefined {
    // Compares the current `nativeId` each time, so a copy that was loaded again under another id
    // is found without any index to update.
    for (const partition of this.#partitions.values()) {
      const extension = partition.all.find((one) => one.nativeId === nativeId)
      if (extension) return [partition, extension]
    }
    return undefined
  }

  /** After Chromium ended, nothing of them is left in the next one. */
  async #loadAgain(): Promise<void> {
    // The extensions start one after another, and one that fails is logged without holding up the
    // rest.
    this.#keys.forget()
    for (const partition of this.#partitions.values())
      for (const { id, name } of partition.all)
        await partition.reload(id).catch((cause: unknown) => console.error(`${name} did not start again`, cause))
  }
}
