import { rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import type { ProfileForExtensions } from "@ferrune/engine"
import type { ControlledFrame, HostDocument, NativePage, NativeSession, PopupPlace } from "@ferrune/platform"
import { Emitter } from "@ferrune/platform"
import { checkCall } from "./api/allowed-calls.ts"
import { argumentsOf, isFunctionName } from "./api/arguments.ts"
import type { SidePanelOptions, SidePanelRequest } from "./api/side-panel.ts"
import { makeApis } from "./apis.ts"
import { PageWorlds } from "./content/page-worlds.ts"
import type { Asker } from "./content/world.ts"
import { ActionPopups } from "./extension/action-popups.ts"
import { ACTION_COMMAND } from "./extension/command-keys.ts"
import { ExtensionLogs } from "./extension/extension-logs.ts"
import { KeptState } from "./extension/kept-state.ts"
import { LoadedExtension } from "./extension/loaded-extension.ts"
import { nativeIdentity } from "./extension/manifest/identity.ts"
import { manifestIn } from "./extension/manifest/manifest.ts"
import { makeCopy } from "./extension/manifest/prepared-copy.ts"
import type { NativeLoading } from "./extension/native-loading.ts"
import type { WorkerFailure } from "./extension/worker-failures.ts"
import { callerOf } from "./gate/caller.ts"
import type { PartitionHandlers } from "./gate/partition-context.ts"
import { type ExtensionTab, Tabs } from "./gate/tabs.ts"
import { openTab, tellTab } from "./gate/told-tabs.ts"
import type { WholePartition } from "./gate/whole-partition.ts"
import { ONLY_BY_USER } from "./shared/only-by-user.ts"
import { markRemoved, newest, tidy } from "./store/installed-files.ts"
import { finishRemoval } from "./store/unfinished-removal.ts"

export interface PartitionOptions {
  readonly session: NativeSession
  /** Where this partition keeps what belongs to its extensions. */
  readonly folder: string
  /** One partition may run them under the ids that the store gave them. */
  readonly keepsIds: boolean
  readonly locale: string
  readonly handlers: PartitionHandlers
  readonly profile: ProfileForExtensions
  readonly sidePanels: Omit<SidePanelOptions, "request">
}

const RULES_PATIENCE_MS = 10_000
const REST_CHECK_MS = 5_000
const TRIED_AGAIN_AFTER_MS = 15_000
/** The areas that a private profile has in memory alone. */
const IN_MEMORY = ["local", "sync", "session"]

/** What was registered for the pages belongs to the version that did it. */
const dropOutdated = ({ manifest, kept }: LoadedExtension): void => {
  const { version = manifest.version, scripts, alarms } = kept.values
  const lasts = (one: { readonly persistAcrossSessions?: boolean }) => one.persistAcrossSessions !== false
  if (version === manifest.version) kept.change({ scripts: scripts.filter(lasts), alarms: alarms.filter(lasts) })
  else kept.change({ scripts: [], userScripts: [], userWorlds: [], alarms: [] })
}

/** The first thing that it hears. What it misses of its versions, as the browser ends, it is told at the next start. */
const greet = async (extension: LoadedExtension, isPassing: boolean): Promise<void> => {
  const { kept, version } = extension
  const { version: before, heardOf = before ?? "" } = kept.values
  kept.change({ version, heardOf })
  if (heardOf === version) return extension.tell("runtime.onStartup")
  // Each private profile begins anew, and the extension with it: it makes its menus then, but has nobody to welcome.
  const first = { reason: isPassing ? "chrome_update" : "install" }
  const news = heardOf === "" ? first : { reason: "update", previousVersion: heardOf }
  await extension.untilTold("runtime.onInstalled", news)
  kept.change({ heardOf: version })
}

interface PartitionEvents {
  /** An extension came or went. */
  readonly changed: undefined
  /** The user removed one, whose versions lie in this folder. */
  readonly removed: string
  /** A toolbar button looks different, or another page is shown. */
  readonly action: undefined
  readonly sidePanel: SidePanelRequest
}

/** The extensions of one partition, and all that they may reach there. */
export class PartitionExtensions extends Emitter<PartitionEvents> {
  readonly tabs: Tabs
  readonly worlds: PageWorlds
  readonly options: PartitionOptions
  readonly popups: ActionPopups
  readonly logs = new ExtensionLogs()
  readonly apis: ReturnType<typeof makeApis>
  readonly #whole: WholePartition
  readonly #loading: NativeLoading
  /** In the order of their ids: buttons and menus would stand elsewhere after each start, depending on which was read first. */
  #loaded = new Map<string, LoadedExtension>()
  readonly #preparations = new Set<Promise<void>>()
  /** Their rights have changed, and each starts again with the new ones once it rests. */
  readonly #looks = new Set<LoadedExtension>()
  /** The last start of each, which may be under way. */
  readonly #runs = new Map<string, Promise<void>>()
  readonly #removals = new Map<string, Promise<void>>()
  /** Some extension may have left something where Chromium keeps that of all partitions. */
  hasRun = false
  #stop: (() => void) | undefined

  constructor(options: PartitionOptions, loading: NativeLoading) {
    super()
    this.options = options
    this.#loading = loading
    const { session, handlers, profile } = options
    const isPrivate = !session.isPersistent
    this.tabs = new Tabs(isPrivate, profile.tabs)
    this.worlds = new PageWorlds({
      extensions: () => this.all,
      answer: (world, name, args) =>
        this.answer({ extension: world.extension, url: world.frame.url, content: world }, name, args),
      isPrivate,
      filesOf: loading.filesOf,
    })
    this.#whole = {
      session,
      isPrivate,
      profile,
      tabs: this.tabs,
      worlds: this.worlds,
      handlers,
      all: () => this.all,
      reload: (extension) => this.reload(extension.id),
      runInBrowser: (name, args) => loading.hub.run(name, args),
      clearOwnCookies: loading.clearCookies,
      isAwake: ({ nativeId }) => loading.isAwake(nativeId),
      groupIdOf: (group) => this.tabs.groupIdOf(group),
      whenLeft: (listener) => {
        this.worlds.onLeave = listener
        this.tabs.on("gone", listener)
      },
    }
    this.popups = new ActionPopups(this.tabs, session, options.handlers.isShown)
    this.apis = makeApis({
      context: this.#whole,
      loading,
      popups: this.popups,
      logs: this.logs,
      sidePanels: { ...options.sidePanels, request: (request) => this.emit("sidePanel", request) },
      actionChanged: () => this.emit("action", undefined),
    })
    this.tabs.on("gone", (page) => this.all.forEach((extension) => extension.forgetPage(page.id)))
    this.tabs.on("left", (page) => this.#renewActions(page))
    this.tabs.on("pressed", ({ id }) => {
      for (const extension of this.all) if (extension.broughtForward === id) extension.broughtForward = undefined
    })
  }

  close(): void {
    this.#stopFollowing()
    this.apis.close()
    this.tabs.clear()
  }

  get all(): ReadonlyArray<LoadedExtension> {
    return [...this.#loaded.values()]
  }

  get(id: string): LoadedExtension | undefined {
    return this.#loaded.get(id)
  }

  /** Runs the extension whose files lie in this folder, in place of another version of it. */
  async load(id: string, folder: string): Promise<LoadedExtension> {
    const extension = await this.announce(id, folder)
    await this.start(extension)
    return extension
  }

  /** It is known from now on, and runs only once it is started. */
  async announce(id: string, folder: string): Promise<LoadedExtension> {
    const { session, keepsIds, locale } = this.options
    const wasLoaded = this.#loaded.has(id)
    const manifest = await manifestIn(folder)
    const { key, id: nativeId } = nativeIdentity(id, session.partition, keepsIds ? manifest.key : undefined)
    const copy = join(this.options.folder, id, "loaded")
    await this.#loaded.get(id)?.kept.handOver()
    const kept = await KeptState.read(join(this.options.folder, id, "state.json"), !session.isPersistent)
    const extension = new LoadedExtension(
      { id, nativeId, key, copy, folder, manifest, locale },
      kept,
      this.#loading.hub,
    )
    // It may ask for that again and again, to be there after its removal.
    if (this.#removals.has(id) || (wasLoaded && !this.#loaded.has(id)))
      throw new Error(`${extension.name} was removed meanwhile`)
    extension.onTold = (events) => this.worlds.tell(extension, events)
    dropOutdated(extension)
    void greet(extension, !this.options.session.isPersistent).catch((cause: unknown) => console.warn(cause))
    const known = [...this.#loaded.set(id, extension)]
    this.#loaded = new Map(known.toSorted(([one], [other]) => (one < other ? -1 : 1)))
    // A page that is made from now on has its scripts. One that is already loading would take none.
    await this.worlds.refresh(extension)
    this.#follow()
    this.emit("changed", undefined)
    return extension
  }

  /** One that doesn't start is not known any longer. */
  async start(extension: LoadedExtension): Promise<void> {
    try {
      await this.#run(extension)
    } catch (cause) {
      if (this.#loaded.get(extension.id) === extension) {
        await this.#forget(extension)
        await rm(extension.copy, { recursive: true, force: true })
      }
      throw cause
    }
  }

  /** Ends what runs of it already. Two starts at once would write the same copy. */
  #run(extension: LoadedExtension): Promise<void> {
    const { id } = extension
    const run = Promise.allSettled([this.#runs.get(id)]).then(() => this.#runNow(extension))
    this.#runs.set(id, run)
    return run
  }

  async #runNow(extension: LoadedExtension): Promise<void> {
    const checkThere = () => {
      if (extension.isGone) throw new Error(`${extension.name} was removed meanwhile`)
    }
    checkThere()
    this.hasRun = true
    extension.starts()
    const prepared = this.#prepare(extension)
    this.#preparations.add(prepared)
    try {
      await prepared.finally(() => this.#preparations.delete(prepared))
      checkThere()
      this.#loading.keys.take(extension).catch((cause: unknown) => console.error("An extension has no keys", cause))
      await this.#loading.load(extension.copy)
      extension.loaded()
    } catch (cause) {
      extension.refused()
      throw cause
    }
  }

  /** Settles when the rules of every extension hold, or take too long. Documents wait for no more than that. */
  async whenRuled(): Promise<void> {
    if (this.#preparations.size === 0) return
    await Promise.race([Promise.allSettled(this.#preparations), wait(RULES_PATIENCE_MS, undefined, { ref: false })])
  }

  async #prepare(extension: LoadedExtension): Promise<void> {
    const { session, keepsIds } = this.options
    const script = this.#loading.scriptFor(extension, !session.isPersistent)
    const idOf = (id: string) => (keepsIds ? id : nativeIdentity(id, session.partition, undefined).id)
    await this.#loading.whenShown
    await makeCopy({ extension, script, key: extension.key, shownBy: this.#loading.shownBy, idOf })
    await this.apis.rules.use(extension)
  }

  async #forget(extension: LoadedExtension): Promise<void> {
    this.#loaded.delete(extension.id)
    this.#loading.keys.release(extension.id).catch((cause: unknown) => console.error("Keys were not given back", cause))
    extension.end()
    this.worlds.end(extension)
    if (this.#loaded.size === 0) this.#stopFollowing()
    await Promise.all([this.apis.rules.drop(extension), this.worlds.refresh(extension)])
    this.apis.requests.refresh()
    this.emit("changed", undefined)
  }

  workerFailed(worker: string, causes: ReadonlyArray<WorkerFailure>): void {
    const extension = this.all.find(({ origin }) => worker.startsWith(`${origin}/`))
    if (extension === undefined) return
    const own = new URL(extension.manifest.background?.service_worker ?? "", `${extension.origin}/`).href
    for (const { errorMessage, sourceURL, lineNumber } of causes) {
      const place = ["", worker].includes(sourceURL)
        ? { source: own, line: 0 }
        : { source: sourceURL, line: lineNumber }
      const message = `The worker did not start: ${errorMessage}`
      this.logs.add(extension.id, { level: "error", context: "worker", message, ...place })
    }
    // Nothing needs to wait for its listeners.
    extension.listen([])
  }

  async unload(id: string): Promise<void> {
    const extension = this.#loaded.get(id)
    if (extension === undefined) return
    this.popups.closeOf(extension)
    const forgotten = this.#forget(extension)
    await extension.kept.flush()
    // Chromium can't end what it is about to load, and would run it for good.
    await Promise.allSettled([this.#runs.get(id)])
    await Promise.all([this.#loading.unload(extension.nativeId), forgotten])
  }

  /** Whether replacing it would break off what it does. */
  async #isBusy(extension: LoadedExtension): Promise<boolean> {
    if (this.#tabsOf(extension).some(({ page }) => page) || this.popups.isOpenOf(extension)) return true
    return this.#loading.runs(extension.nativeId)
  }

  /** Settles when it can be replaced, or is gone. */
  async whenResting(extension: LoadedExtension): Promise<void> {
    while (this.get(extension.id) === extension && (await this.#isBusy(extension)))
      await wait(REST_CHECK_MS, undefined, { ref: false })
  }

  /** Those that show its own documents, and what it wrote itself. */
  #tabsOf({ origin }: LoadedExtension): ReadonlyArray<ExtensionTab> {
    const isOwn = (url: string) => url.replace(/^blob:/, "").startsWith(`${origin}/`)
    return this.tabs.all.filter((tab) => isOwn(this.tabs.urlOf(tab)))
  }

  /** With everything that it kept, also when the browser ends meanwhile. */
  remove(id: string): Promise<void> {
    const removal = this.#removals.get(id) ?? this.#remove(id).finally(() => this.#removals.delete(id))
    this.#removals.set(id, removal)
    return removal
  }

  async #remove(id: string): Promise<void> {
    const { folder } = this.options
    const extension = this.#loaded.get(id)
    this.emit("removed", join(folder, id))
    await extension?.kept.forget()
    await markRemoved(folder, id)
    if (extension)
      for (const tab of this.#tabsOf(extension))
        if (tab.row) this.options.profile.tabs.close(tab.row.id)
        else tab.page?.close()
    // Chromium ends nothing that it refused to start, but that may have stored something earlier.
    await this.unload(id).catch(() => finishRemoval(this.#loading, join(folder, id)))
    await rm(join(folder, id), { recursive: true, force: true })
  }

  async whenRemoved(id?: string): Promise<void> {
    const removals = [...this.#removals].filter(([removed]) => id === undefined || removed === id)
    await Promise.allSettled(removals.map(([, removal]) => removal))
  }

  /** What an earlier run left half installed or half removed. */
  async tidy(): Promise<void> {
    const { folder } = this.options
    const removed = await tidy(folder)
    if (removed.length === 0) return
    await this.#loading.whenShown
    for (const id of removed) await finishRemoval(this.#loading, join(folder, id))
  }

  /** Starts it anew, in its newest version. */
  async reload(id: string): Promise<void> {
    const extension = this.#loaded.get(id)
    if (extension === undefined) return
    this.popups.closeOf(extension)
    const files = await newest(dirname(dirname(extension.folder)), id)
    await this.load(id, files?.folder ?? extension.folder)
  }

  /** Parts of an extension outlast it in open pages. What they ask is for the one that is there now. */
  async answer(from: Asker, name: string, args: ReadonlyArray<unknown>): Promise<unknown> {
    const extension = this.#loaded.get(from.extension.id)
    if (extension === undefined) throw new Error("Extension context invalidated.")
    const asker = { ...from, extension }
    const { functions } = this.apis
    if (!isFunctionName(name) || functions[name] === undefined) throw new Error(`${name} can't be had in this browser`)
    checkCall(extension, name)
    const refusal = ONLY_BY_USER.get(name)
    if (refusal && !(await this.#isByUser(asker))) throw new Error(refusal)
    const answer = await functions[name](callerOf(this.#whole, asker), ...(argumentsOf(name, args) as Array<never>))
    if (name === "permissions.request" || name === "permissions.remove") {
      this.apis.rules.reach(extension)
      await this.worlds.refresh(extension)
      void this.#tellRights(extension)
    }
    return answer
  }

  /** By what Chromium and the main process know themselves: an extension could say anything. */
  async #isByUser(asker: Asker): Promise<boolean> {
    return asker.isByUser || asker.extension.answersUser || this.worlds.isByUser(asker)
  }

  /**
   * Chromium learns of rights only as it loads an extension, which ends all that runs of it. So it has to rest, and one look for
   * that is enough, however many rights change meanwhile.
   */
  async #tellRights(extension: LoadedExtension): Promise<void> {
    if (this.#looks.has(extension)) return
    this.#looks.add(extension)
    while (this.#loaded.get(extension.id) === extension && !extension.isTold) {
      const pause = await this.#startIfResting(extension).then(
        () => REST_CHECK_MS,
        (cause: unknown) => {
          console.error(`${extension.name} did not start with other rights, and will be tried again`, cause)
          return TRIED_AGAIN_AFTER_MS
        },
      )
      if (!extension.isTold) await wait(pause, undefined, { ref: false })
    }
    this.#looks.delete(extension)
  }

  async #startIfResting(extension: LoadedExtension): Promise<void> {
    const run = async (path: string, ...args: ReadonlyArray<unknown>) =>
      (await extension.send({ _tag: "Run", path, args }))?.value
    if (await this.#isBusy(extension)) return
    // Chromium takes back what it shows the user, as it lets go of the extension.
    const shown = await run("notifications.getAll").catch(() => undefined)
    if (Object.keys(shown ?? {}).length > 0) return
    // Chromium forgets these as it loads an extension, though the user's vault may lie open in there.
    const areas = !extension.has("storage") ? [] : this.options.session.isPersistent ? ["session"] : IN_MEMORY
    const kept = await Promise.all(areas.map(async (area) => [area, await run(`storage.${area}.get`, null)] as const))
    await this.#run(extension)
    await Promise.all(kept.map(([area, items]) => items && run(`storage.${area}.set`, items)))
  }

  /** A click on its toolbar button, which lies at that place of a window. */
  click(extension: LoadedExtension, host?: HostDocument, place?: PopupPlace, isLate = false): void {
    const { active } = this.tabs
    const { isEnabled, popup } = extension.action.shown(active?.page.id)
    if (isEnabled === false) return
    const tab = active && (isLate ? tellTab : openTab)(this.tabs, active, extension)
    if (popup) {
      if (host && place) this.popups.open(extension, host, place, popup)
      else this.popups.openAgain(extension, popup)
    } else if (!this.apis.sidePanels.clicked(extension, extension.listened.has("action.onClicked")))
      extension.tellOfUser("action.onClicked", tab)
  }

  /** The keys of one of its commands. They are late when the user may have turned to another page since. */
  press(extension: LoadedExtension, command: string, isLate: boolean): void {
    if (command === ACTION_COMMAND) this.click(extension, undefined, undefined, isLate)
    else {
      const active = this.tabs.inHand
      // The user calls it on what they see, and not on what it has just put there.
      const isOwnDoing = active !== undefined && active.page.id === extension.broughtForward
      const tab = active && (isLate || isOwnDoing ? tellTab : openTab)(this.tabs, active, extension)
      extension.tellOfUser("commands.onCommand", command, tab)
    }
  }

  watch(page: NativePage, frame: ControlledFrame): void {
    this.tabs.track(page)
    this.worlds.watch(page, frame)
    this.apis.navigation.watch(page, frame)
  }

  /** Each change of the profile may be news for its extensions. Without any it isn't followed. */
  #follow(): void {
    this.apis.refresh()
    this.#stop ??= this.options.profile.onChange(() => {
      this.apis.refresh()
      this.#loading.look()
    })
  }

  #stopFollowing(): void {
    this.#stop?.()
    this.#stop = undefined
  }

  #renewActions(page: NativePage): void {
    for (const extension of this.all) extension.leftPage(page.id, page.here)
    this.apis.rules.forgetPage(page)
    this.#loading.look()
    this.emit("action", undefined)
  }
}
