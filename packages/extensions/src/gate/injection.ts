import {
  DRIVER_WORLD,
  mainWorld,
  type NativePage,
  type PageFrame,
  runIsolated,
  runScript,
  unlessGone,
} from "@ferrune/platform"
import { originIn, valueOn } from "../content/page-worlds.ts"
import { addressOfMaker, shownAddress } from "../content/shown-address.ts"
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
  /** One after the other. */
  readonly texts: ReadonlyArray<string>
  /** Expressions, instead of scripts that share their names with the others there. */
  readonly isExpression: boolean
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
  /** As far as an address tells: whose a blank window is, only its origin does. */
  const mayBeOpen = (page: NativePage, address: string): boolean =>
    address.startsWith("about:") || extension.reachesPage(page.id, address.replace(/^blob:/, ""))

  const isOpen = (page: NativePage, frame: PageFrame): boolean =>
    page.frame !== undefined && mayBeOpen(page, shownAddress(page.frame.tree, frame))

  /** All of them have to be open to the extension if they were named, and the others are left out. */
  const find = (): { readonly page: NativePage; readonly frames: ReadonlyArray<PageFrame> } => {
    const { page } = tabs.get(target.tabId)
    const tree = page.frame?.tree
    // A frame that is named can be open in a page that isn't.
    const isNamed = (target.documentIds ?? target.frameIds) !== undefined
    if (tree === undefined || !(isNamed || mayBeOpen(page, page.here))) throw refusal(extension, page.here)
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

  // Whatever takes a document's place while the call is under way gets nothing of it.
  const { page, frames } = find()
  const chosen = frames.map((frame) => {
    const { document } = frame
    const maker = page.frame ? addressOfMaker(page.frame.tree, frame, originIn) : Promise.resolve("")
    /** The extension's rights can change while it waits. */
    const isOpenNow = async () => extension.reachesPage(page.id, await maker) && isOpen(page, frame)
    return { frame, document, maker, isOpenNow, isMeant: isOpenNow() }
  })

  /** What couldn't be told at once, because only an origin says it. */
  const check = async (): Promise<void> => {
    for (const { frame, document, maker, isMeant } of target.allFrames ? [] : chosen)
      if (!(await isMeant) && document.isHere) throw refusal(extension, (await maker) || frame.url)
  }

  /** For those who look at the page with the developer tools: the page itself has a console of its own. */
  const report = (frame: PageFrame, document: PageFrame["document"], cause: unknown): void => {
    const text = JSON.stringify(`${extension.name}: ${cause instanceof Error ? cause.message : cause}`)
    if (document.isHere) void unlessGone(runIsolated(frame, DRIVER_WORLD, `console.error(${text})`))
  }

  /** Gives the last value. What the code needs of the document is at hand before anything waits. */
  const valueIn = async (
    { frame, isOpenNow }: (typeof chosen)[number],
    { texts, world, isExpression, isImmediate }: Code,
  ): Promise<unknown> => {
    const { document } = frame
    const user = typeof world === "object" ? world.user : undefined
    const entering =
      world === "Main" ? mainWorld(frame) : worlds.enter(extension, page, frame, user).then((one) => one?.scripts)
    const [place] = await Promise.all([entering, isImmediate ? undefined : document.parsed])
    if (place === undefined || !(await isOpenNow()) || !document.isHere) return undefined
    // One that fails keeps the next from nothing.
    const values = texts.map((text) =>
      (isExpression ? valueOn(place, text) : runScript(page, place, text)).catch((cause: unknown) =>
        report(frame, document, cause),
      ),
    )
    return values.at(-1)
  }

  /** A script that fails has no result, and the others have theirs. */
  const run = async (code: Code): Promise<ReadonlyArray<InjectionResult>> => {
    await check()
    const results = chosen.map(async (one) => {
      const { frame, document, isMeant } = one
      const value = document.isHere ? valueIn(one, code) : undefined
      const result = await value?.catch((cause: unknown) => report(frame, document, cause))
      return frame.isRemoved || !(await isMeant)
        ? []
        : [{ frameId: worlds.frameIdOf(page, frame), documentId: document.id, result: result ?? null }]
    })
    const found = (await Promise.all(results)).flat()
    if (found.length === 0) throw new Error("The frame was removed.")
    return found.toSorted((a, b) => Number(b.frameId === 0) - Number(a.frameId === 0))
  }

  /** Styles of the user's kind can't be overruled by the page. */
  const style = async (text: string, isOfUser: boolean, isShown: boolean): Promise<void> => {
    await check()
    const css = worlds.addresses.styleForPage(extension, text)
    await Promise.all(
      chosen.map(async ({ frame, document, isOpenNow }) => {
        if (!(await isOpenNow()) || !document.isHere) return
        if (isOfUser && frame === page.frame?.tree.main)
          return isShown ? userStyles.add(page.frame, css) : userStyles.remove(page.frame, css)
        const world = await worlds.enter(extension, page, frame)
        return world && worlds.style(world, css, isShown)
      }),
    )
  }

  return { run, style }
}
