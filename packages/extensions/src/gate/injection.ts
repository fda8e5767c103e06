import { type NativePage, type PageFrame, runInFrame } from "@ferrune/platform"
import { onlyAt } from "../content/script-text.ts"
import { shownAddress } from "../content/shown-address.ts"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { UserStyles } from "./user-styles.ts"
import type { WholePartition } from "./whole-partition.ts"

export interface Target {
  readonly tabId: number
  readonly frameIds?: ReadonlyArray<number>
  readonly documentIds?: ReadonlyArray<string>
  readonly allFrames?: boolean
}

interface InjectionResult {
  readonly frameId: number
  readonly documentId: string
  readonly result: unknown
}

export interface Code {
  readonly text: string
  /** The page's own world, the extension's, or one for scripts of the user. */
  readonly world: "Main" | "Extension" | { readonly user: string }
  readonly isImmediate: boolean
}

const refusal = (extension: LoadedExtension, url: string): Error =>
  new Error(
    /^https?:/.test(url)
      ? extension.has("tabs")
        ? `Cannot access contents of url "${url}". Extension manifest must request permission to access this host.`
        : "Cannot access contents of the page. Extension manifest must request permission to access the respective host."
      : `Cannot access a ${URL.parse(url)?.protocol ?? ""}// URL`,
  )

const checkTarget = ({ tabId, allFrames, frameIds, documentIds }: Target): void => {
  if (typeof tabId !== "number") throw new Error("A target has to name a tab.")
  if (allFrames && (frameIds || documentIds))
    throw new Error("Cannot specify 'allFrames' if either 'frameIds' or 'documentIds' is specified.")
  if (frameIds && documentIds) throw new Error("Cannot specify both 'frameIds' and 'documentIds'.")
}

const userStyles = new UserStyles()

/** Chosen frames of a page, for code and styles of an extension. Fails when those aren't open to it. */
export const handTarget = (
  { tabs, worlds }: Pick<WholePartition, "tabs" | "worlds">,
  extension: LoadedExtension,
  target: Target,
) => {
  checkTarget(target)
  const isOpen = (page: NativePage, frame: PageFrame): boolean =>
    page.frame !== undefined && extension.reachesPage(page.id, shownAddress(page.frame.tree, frame))

  /** All of them have to be open to the extension if they were named, and the others are left out. */
  const find = (): { readonly page: NativePage; readonly frames: ReadonlyArray<PageFrame> } => {
    const { page } = tabs.get(target.tabId)
    const tree = page.frame?.tree
    if (tree === undefined || !extension.reachesPage(page.id, page.url)) throw refusal(extension, page.url)
    if (target.allFrames) return { page, frames: tree.all.filter((frame) => isOpen(page, frame)) }
    const named = (ids: ReadonlyArray<number | string>, kind: string, idOf: (frame: PageFrame) => number | string) =>
      ids.map((id) => {
        const frame = tree.all.find((one) => idOf(one) === id)
        if (frame === undefined) throw new Error(`No ${kind} with id ${id} in tab with id ${page.id}`)
        if (!isOpen(page, frame)) throw refusal(extension, frame.url)
        return frame
      })
    const frames = target.documentIds
      ? named(target.documentIds, "document", (frame) => frame.document.id)
      : named(target.frameIds ?? [0], "frame", (frame) => worlds.frameIdOf(page, frame))
    return { page, frames }
  }

  const valueIn = async (page: NativePage, frame: PageFrame, { text, world }: Code): Promise<unknown> => {
    if (world === "Main") return runInFrame(frame, onlyAt(frame.url, text))
    const entered = await worlds.enter(extension, page, frame, typeof world === "object" ? world.user : undefined)
    return entered && worlds.runScript(entered, text)
  }

  /** A script that fails has no result, and the others have theirs. */
  const run = async (code: Code): Promise<ReadonlyArray<InjectionResult>> => {
    const { page, frames } = find()
    const results = frames.map(async (frame) => {
      if (!code.isImmediate) await frame.document.parsed
      // It may show another site by now.
      if (frame.isRemoved || !isOpen(page, frame)) return []
      const documentId = frame.document.id
      const result = await valueIn(page, frame, code).catch((cause: unknown) => {
        const text = JSON.stringify(`${extension.name}: ${cause instanceof Error ? cause.message : cause}`)
        void runInFrame(frame, `console.error(${text})`).catch(() => {})
        return null
      })
      return [{ frameId: worlds.frameIdOf(page, frame), documentId, result: result ?? null }]
    })
    const found = (await Promise.all(results)).flat()
    if (found.length === 0) throw new Error("The frame was removed.")
    return found.toSorted((a, b) => Number(b.frameId === 0) - Number(a.frameId === 0))
  }

  /** Styles of the user's kind can't be overruled by the page. */
  const style = async (text: string, isOfUser: boolean, isShown: boolean): Promise<void> => {
    const { page, frames } = find()
    const css = worlds.addresses.styleForPage(extension, text)
    await Promise.all(
      frames.map(async (frame) => {
        if (isOfUser && frame === page.frame?.tree.main)
          return isShown ? userStyles.add(page.frame, css) : userStyles.remove(page.frame, css)
        const world = await worlds.enter(extension, page, frame)
        return world && worlds.style(world, css, isShown)
      }),
    )
  }

  find()
  return { run, style }
}
