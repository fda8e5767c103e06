/*
 * Takes extensions from the store to the partition's folder and has the partition load them.
 * Installs and updates go the same way: an offer is found, its package is downloaded and unpacked
 * into a temporary folder, approval is asked, and `settle` moves the files to a folder named by
 * their version. An install is then loaded at once, while an update stays in `#waiting` until the
 * running extension rests. Files that are declined or don't load are discarded, and a failed
 * update goes back to the version before it.
 */
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { manifestName } from "../extension/manifest/display-name.ts"
import { readMessagesIn } from "../extension/manifest/messages.ts"
import type { PartitionExtensions } from "../partition-extensions.ts"
import type { Manifest } from "../shared/manifest.ts"
import {
  compareVersions,
  discard,
  type InstalledFiles,
  installedIn,
  removeOthers,
  settle,
  unpackInto,
} from "./installed-files.ts"
import type { StoreClient } from "./store-client.ts"

interface Approval {
  readonly id: string
  readonly name: string
  readonly manifest: Manifest
}

type ApproveUpdate = (extension: LoadedExtension, manifest: Manifest) => Promise<boolean>

export interface UpdateCheck {
  readonly status: "no_update" | "throttled" | "update_available"
  readonly version?: string
}

/**
 * Within these ten minutes `check` answers "throttled" without asking the store, unless an update
 * is already waiting.
 */
const ASKED_AGAIN_AFTER_MS = 10 * 60_000

/** Brings extensions from the store into a partition, keeps them up to date, and takes them out again. */
export class Installer {
  readonly #partition: PartitionExtensions
  readonly #store: StoreClient
  readonly #approveUpdate: ApproveUpdate
  /**
   * Keyed by the loaded object and not by its id, so another object for the same id may ask at
   * once, and an entry doesn't keep its extension in memory.
   */
  readonly #checked = new WeakMap<LoadedExtension, number>()
  /** Updates that wait until their extension rests. */
  readonly #waiting = new Map<string, InstalledFiles>()

  constructor(partition: PartitionExtensions, store: StoreClient, approveUpdate: ApproveUpdate) {
    this.#partition = partition
    this.#store = store
    this.#approveUpdate = approveUpdate
  }

  get #folder(): string {
    return this.#partition.options.folder
  }

  /** Knows what lies in a folder, the partition's own or one that it borrows from, and has it start. */
  async loadAll(folder = this.#folder): Promise<void> {
    const found = await installedIn(folder)
    // A borrowed folder is left as it is. Nothing waits for the tidying, so its failure is logged
    // and holds up no extension.
    if (folder === this.#folder)
      void this.#partition.tidy().catch((cause: unknown) => console.error("Extensions were left behind", cause))
    await Promise.all(found.map((files) => this.#load(files)))
  }

  async #load({ id, folder }: InstalledFiles): Promise<void> {
    try {
      const extension = await this.#partition.announce(id, folder)
      // Only the announcement is awaited: `loadAll` may end while extensions still start. Both
      // failures are caught here, so one bad extension doesn't stop the others.
      void this.#partition
        .start(extension)
        .catch((cause: unknown) => console.error(`${extension.name} did not start`, cause))
    } catch (cause) {
      console.error(`The extension in ${folder} can't be read`, cause)
    }
  }

  /** False when the user declined. */
  async install(id: string, approve: (approval: Approval) => Promise<boolean> = async () => true): Promise<boolean> {
    // This comes before the lookup, so that an extension on its way out isn't taken for an
    // installed one.
    await this.#partition.whenRemoved(id)
    if (this.#partition.get(id)) return true
    const offer = await this.#store.find(id)
    if (offer === undefined) throw new Error("The store doesn't have it")
    const files = await unpackInto(this.#folder, id, await this.#store.download(offer))
    // The name may come from the message files in the package, so it has to be unpacked before the
    // user can be asked.
    return this.#take(files, async ({ folder, manifest }) => {
      const name = manifestName(manifest, this.#partition.options.locale, readMessagesIn(folder)) ?? id
      return approve({ id, name, manifest })
    })
  }

  /** Nothing is left of what the user declines, or what doesn't start. */
  async #take(files: InstalledFiles, approve: (files: InstalledFiles) => Promise<boolean>): Promise<boolean> {
    const { id } = files
    // Follows the files: the temporary folder until `settle` is through, then the version's
    // folder. Either way `discard` gets the place where they lie.
    let place = files.folder
    try {
      if (await approve(files)) {
        place = (await settle(this.#folder, files)).folder
        await this.#partition.load(id, place)
        return true
      }
    } catch (cause) {
      await discard(this.#folder, id, place)
      throw cause
    }
    await discard(this.#folder, id, place)
    return false
  }

  async update(): Promise<void> {
    // A set, so that ten extensions failing with the same message give one warning. Each failure
    // is caught by itself, and the rest are still updated.
    const problems = new Set<string>()
    for (const extension of this.#partition.all)
      await this.#update(extension).catch((cause: Error) => void problems.add(cause.message))
    for (const problem of problems) console.warn(`Extensions could not be updated: ${problem}`)
  }

  /** An extension asks whether there is a newer version of it. */
  async check(extension: LoadedExtension): Promise<UpdateCheck> {
    // Asked before the time is looked at, so an extension hears of its waiting update even within
    // the ten minutes.
    const waiting = this.#waiting.get(extension.id)
    if (waiting) return { status: "update_available", version: waiting.manifest.version }
    if (Date.now() - (this.#checked.get(extension) ?? 0) < ASKED_AGAIN_AFTER_MS) return { status: "throttled" }
    // Noted before the store is asked, so a failed attempt counts too, and a second call made
    // meanwhile is throttled.
    this.#checked.set(extension, Date.now())
    const version = await this.#update(extension)
    return version === undefined ? { status: "no_update" } : { status: "update_available", version }
  }

  /** Gives the version that comes. */
  async #update(extension: LoadedExtension): Promise<string | undefined> {
    const { id, version, kept } = extension
    const offer = await this.#store.find(id, version)
    // A declined version isn't downloaded or asked about again. A different version in the offer
    // is.
    if (offer === undefined || offer.version === kept.values.declinedVersion) return undefined
    if (this.#waiting.has(id) || compareVersions(offer.version, version) <= 0) return undefined
    const half = await unpackInto(this.#folder, id, await this.#store.download(offer))
    // The manifest in the package decides, not the offer: if 2.0 is offered for 1.5 but the
    // package says 1.4, it is discarded without a question and not noted as declined.
    const isWanted = compareVersions(half.manifest.version, version) > 0
    const isAllowed = isWanted && (await this.#approveUpdate(extension, half.manifest))
    if (isWanted && !isAllowed) kept.change({ declinedVersion: offer.version })
    // While the download and the approval went on, the extension may have been removed or loaded
    // anew. Then even an approved update is dropped.
    if (!isAllowed || this.#partition.get(id) !== extension) {
      await discard(this.#folder, id, half.folder)
      return undefined
    }
    const files = await settle(this.#folder, half)
    this.#waiting.set(id, files)
    // Not awaited, since the extension may work for a long time yet. The caller gets the version
    // as soon as its files are settled.
    void this.#replace(extension, files)
      .catch((cause: unknown) => console.error(`${extension.name} was not updated`, cause))
      .finally(() => this.#waiting.delete(id))
    return files.manifest.version
  }

  /**
   * An extension at work is told first, and may end its work. Otherwise the new version comes when it rests, or with
   * the next start.
   */
  async #replace(extension: LoadedExtension, files: InstalledFiles): Promise<void> {
    extension.tell("runtime.onUpdateAvailable", { version: files.manifest.version })
    await this.#partition.whenResting(extension)
    // After the wait another object may stand under this id, and that one isn't replaced.
    if (this.#partition.get(extension.id) === extension) await this.#change(extension, files)
    // Older versions go only when the new one is really loaded. After a fall back to the old
    // version the numbers differ, and its files stay.
    if (this.#partition.get(extension.id)?.version === files.manifest.version) await removeOthers(files, this.#folder)
  }

  /** The user keeps the version that works. */
  async #change(extension: LoadedExtension, { id, folder, manifest }: InstalledFiles): Promise<void> {
    try {
      await this.#partition.load(id, folder)
    } catch (cause) {
      console.error(`${extension.name} ${manifest.version} did not start`, cause)
      // Goes before the old version is loaded, or the next start would find the broken one as the
      // newest.
      await discard(this.#folder, id, folder)
      const { kept } = await this.#partition.load(id, extension.folder)
      kept.change({ declinedVersion: manifest.version })
    }
  }
}
