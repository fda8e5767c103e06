import { type NativePage, type PageFrame, runInFrame } from "@ferrune/platform"
import type { RegisteredScript } from "../content/registered-script.ts"
import type { World } from "../content/world.ts"
import type { LoadedExtension } from "../loaded-extension.ts"
import type { PartitionContext } from "../partition-context.ts"
import type { ApiFunctions } from "./api.ts"

interface Target {
  readonly tabId: number
  readonly frameIds?: ReadonlyArray<number>
  readonly documentIds?: ReadonlyArray<string>
  readonly allFrames?: boolean
}

interface Injection {
  readonly target: Target
  readonly func?: string
  readonly args?: ReadonlyArray<unknown>
  readonly files?: ReadonlyArray<string>
  readonly world?: string
  readonly injectImmediately?: boolean
}

interface Styling {
  readonly target: Target
  readonly css?: string
  readonly files?: ReadonlyArray<string>
  readonly origin?: string
}

interface Filter {
  readonly ids?: ReadonlyArray<string>
}

const refusal = (extension: LoadedExtension, url: string): Error =>
  new Error(
    /^https?:/.test(url)
      ? extension.has("tabs")
        ? `Cannot access contents of url "${url}". Extension manifest must request permission to access this host.`
        : "Cannot access contents of the page. Extension manifest must request permission to access the respective host."
      : `Cannot access a ${URL.parse(url)?.protocol ?? ""}// URL`,
  )

export const scriptingApi = ({ tabs, worlds }: PartitionContext): ApiFunctions => {
  /** All of them have to be open to the extension if they were named, and the others are left out. */
  const framesOf = (
    extension: LoadedExtension,
    target: Target,
  ): { page: NativePage; frames: ReadonlyArray<PageFrame> } => {
    const { page } = tabs.get(target?.tabId)
    const tree = page.frame?.tree
    const main = tree?.main
    if (tree === undefined || main === undefined || !extension.reachesPage(page.id, page.url))
      throw refusal(extension, page.url)
    const isOpen = (frame: PageFrame) =>
      frame === main || /^about:/.test(frame.url) || extension.reachesPage(page.id, frame.url)
    if (target.allFrames) return { page, frames: tree.all.filter(isOpen) }
    const frames = (target.frameIds ?? [0]).map((id) => {
      const frame = tree.all.find((one) => worlds.frameIdOf(page, one) === id)
      if (frame === undefined) throw new Error(`No frame with id ${id} in tab with id ${page.id}`)
      if (!isOpen(frame)) throw refusal(extension, frame.url)
      return frame
    })
    return { page, frames }
  }

  const inject = async (
    extension: LoadedExtension,
    page: NativePage,
    frame: PageFrame,
    { world: where }: Injection,
    code: string,
  ): Promise<{ frameId: number; documentId: string; result: unknown }> => {
    const result = await (async () => {
      if (where === "MAIN") return runInFrame(frame, code)
      const world = await worlds.enter(extension, page, frame)
      return world && worlds.run(world, code)
    })()
    return { frameId: worlds.frameIdOf(page, frame), documentId: frame.id, result: result ?? null }
  }

  const style = async ({ extension }: { extension: LoadedExtension }, styling: Styling, isShown: boolean) => {
    const { page, frames } = framesOf(extension, styling.target)
    const css = styling.css ?? (await worlds.scriptsOf(extension).read(styling.files))
    await Promise.all(
      frames.map(async (frame) => {
        // Only what the page itself can't overrule; there is no way back from it.
        if (isShown && styling.origin?.toUpperCase() === "USER" && frame === page.frame?.tree.main)
          return page.frame.call("insertUserStyle", { code: css })
        const world: World | undefined = await worlds.enter(extension, page, frame)
        return world && worlds.run(world, `ferruneContent.style(${JSON.stringify(css)}, ${isShown})`)
      }),
    )
  }

  const check = (extension: LoadedExtension, scripts: ReadonlyArray<RegisteredScript>) => {
    for (const { id, matches, js, css } of scripts) {
      if (!id || id.startsWith("_")) throw new Error("Content script's ID must not be empty or begin with '_'.")
      if (!matches?.length) throw new Error(`Script with ID '${id}' must specify 'matches'.`)
      if (!js?.length && !css?.length)
        throw new Error(`Script with ID '${id}' must specify at least one js or css file.`)
    }
    const ids = scripts.map(({ id }) => id)
    const twice = ids.find((id, index) => ids.indexOf(id) !== index)
    if (twice !== undefined) throw new Error(`Duplicate script ID '${twice}'`)
    return extension.kept.values.scripts
  }

  const change = async (extension: LoadedExtension, scripts: ReadonlyArray<RegisteredScript>) => {
    extension.kept.change({ scripts })
    await worlds.refresh(extension)
  }

  return {
    "scripting.executeScript": async ({ extension }, injection: Injection) => {
      const { page, frames } = framesOf(extension, injection.target)
      const { func, args = [], files } = injection
      if ((func === undefined) === (files === undefined))
        throw new Error("Exactly one of 'func' and 'files' must be specified.")
      const code =
        func === undefined ? await worlds.scriptsOf(extension).read(files) : `(${func})(...${JSON.stringify(args)})`
      if (!injection.injectImmediately) await Promise.race(frames.map(({ ready }) => ready.promise))
      return Promise.all(frames.map((frame) => inject(extension, page, frame, injection, code)))
    },
    "scripting.insertCSS": (caller, styling: Styling) => style(caller, styling, true),
    "scripting.removeCSS": (caller, styling: Styling) => style(caller, styling, false),
    "scripting.registerContentScripts": async ({ extension }, scripts: ReadonlyArray<RegisteredScript>) => {
      const known = check(extension, scripts)
      const twice = scripts.find(({ id }) => known.some((other) => other.id === id))
      if (twice) throw new Error(`Duplicate script ID '${twice.id}'`)
      await change(extension, [...known, ...scripts])
    },
    "scripting.updateContentScripts": async ({ extension }, parts: ReadonlyArray<RegisteredScript>) => {
      const known = extension.kept.values.scripts
      const lost = parts.find(({ id }) => !known.some((other) => other.id === id))
      if (lost) throw new Error(`Script with ID '${lost.id}' does not exist or is not fully registered`)
      await change(
        extension,
        known.map((script) => ({ ...script, ...parts.find(({ id }) => id === script.id) })),
      )
    },
    "scripting.unregisterContentScripts": async ({ extension }, { ids }: Filter = {}) => {
      const known = extension.kept.values.scripts
      const lost = ids?.find((id) => !known.some((script) => script.id === id))
      if (lost !== undefined) throw new Error(`Nonexistent script ID '${lost}'`)
      await change(extension, ids ? known.filter(({ id }) => !ids.includes(id)) : [])
    },
    "scripting.getRegisteredContentScripts": ({ extension }, { ids }: Filter = {}) =>
      extension.kept.values.scripts.filter(({ id }) => ids === undefined || ids.includes(id)),
  }
}
