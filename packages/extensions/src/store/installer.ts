import type { LoadedExtension } from "../loaded-extension.ts"
import { manifestName } from "../manifest/display-name.ts"
import type { Manifest } from "../manifest/manifest.ts"
import { readMessagesIn } from "../manifest/messages.ts"
import type { PartitionExtensions } from "../partition-extensions.ts"
import { discard, type InstalledFiles, installedIn, removeOthers, unpackInto } from "./installed-files.ts"
import type { StoreClient } from "./store-client.ts"

export interface Approval {
  readonly id: string
  readonly name: string
  readonly manifest: Manifest
}

/** Brings extensions from the store into a partition, keeps them up to date, and takes them out again. */
export class Installer {
  readonly #partition: PartitionExtensions
  readonly #store: StoreClient

  constructor(partition: PartitionExtensions, store: StoreClient) {
    this.#partition = partition
    this.#store = store
  }

  get #folder(): string {
    return this.#partition.options.folder
  }

  /** Knows what lies in a folder, the partition's own or one that it borrows from, and has it start. */
  async loadAll(folder = this.#folder): Promise<void> {
    const found = await installedIn(folder)
    await Promise.all(
      found.map(async ({ id, folder: place }) => {
        const extension = await this.#partition.announce(id, place)
        void this.#partition
          .start(extension)
          .catch((cause: unknown) => console.error(`${extension.name} did not start`, cause))
      }),
    )
  }

  /** False when the user declined. */
  async install(id: string, approve: (approval: Approval) => Promise<boolean> = async () => true): Promise<boolean> {
    if (this.#partition.get(id)) return true
    const files = await this.#fetch(id)
    if (files === undefined) throw new Error("The store doesn't have it")
    try {
      const { manifest, folder } = files
      const name = manifestName(manifest, this.#partition.options.locale, readMessagesIn(folder)) ?? id
      if (await approve({ id, name, manifest })) {
        await this.#partition.load(id, folder)
        return true
      }
    } catch (cause) {
      await discard(this.#folder, id, files.folder)
      throw cause
    }
    await discard(this.#folder, id, files.folder)
    return false
  }

  async update(): Promise<void> {
    const problems = new Set<string>()
    for (const extension of this.#partition.all)
      await this.#update(extension).catch((cause: Error) => void problems.add(cause.message))
    for (const problem of problems) console.warn(`Extensions could not be updated: ${problem}`)
  }

  async #update({ id, version }: LoadedExtension): Promise<void> {
    const files = await this.#fetch(id, version)
    if (files === undefined || this.#partition.get(id) === undefined) return
    await this.#partition.load(id, files.folder)
    await removeOthers(files, this.#folder)
  }

  async #fetch(id: string, installed?: string): Promise<InstalledFiles | undefined> {
    const offer = await this.#store.find(id, installed)
    if (offer === undefined || offer.version === installed) return undefined
    return unpackInto(this.#folder, id, await this.#store.download(offer))
  }
}
