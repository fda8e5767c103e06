import type { NativePage, PageFrame } from "@ferrune/platform"
import type { PageWorlds } from "../content/page-worlds.ts"

interface Place {
  readonly page: NativePage
  readonly frameId: number
  readonly parentFrameId: number
  /** What the frame shows, or is about to show. */
  readonly shown: string
}

/** What hears of requests has Chromium's numbers for frames; everything else that extensions use has ours. */
export class FrameNumbers {
  readonly #worlds: PageWorlds
  readonly #known = new WeakMap<NativePage, Map<number, PageFrame>>()

  constructor(worlds: PageWorlds) {
    this.#worlds = worlds
  }

  of({ page, frameId, parentFrameId, shown }: Place): { readonly frameId: number; readonly parentFrameId: number } {
    if (frameId === 0) return { frameId: 0, parentFrameId: -1 }
    const frame = this.#find(page, frameId, shown)
    const parent = parentFrameId === 0 ? page.frame?.tree.main : page.frame?.tree.get(frame?.parentId ?? "")
    const numberOf = (one: PageFrame | undefined) => (one ? this.#worlds.frameIdOf(page, one) : -1)
    return { frameId: numberOf(frame), parentFrameId: numberOf(parent) }
  }

  /** Nothing but their address and their order tells which is which. */
  #find(page: NativePage, number: number, shown: string): PageFrame | undefined {
    const known = this.#known.get(page) ?? new Map<number, PageFrame>()
    this.#known.set(page, known)
    const found = known.get(number)
    if (found && !found.isRemoved) return found
    const taken = new Set(known.values())
    const free = page.frame?.tree.all.filter((frame) => frame !== page.frame?.tree.main && !taken.has(frame)) ?? []
    const frame = free.find(({ url }) => url === shown) ?? free.find(({ url }) => !/^https?:/.test(url)) ?? free[0]
    if (frame) known.set(number, frame)
    return frame
  }
}
