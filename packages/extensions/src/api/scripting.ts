import { fromRegistered } from "../content/page-script.ts"
import type { RegisteredScript } from "../content/registered-script.ts"
import type { LoadedExtension } from "../loaded-extension.ts"
import type { PartitionContext } from "../partition-context.ts"
import { isPattern } from "../shared/match-pattern.ts"
import type { ApiFunctions } from "./api.ts"
import { makeInjection, type Target } from "./injection.ts"
import { UserStyles } from "./user-styles.ts"

interface Injection {
  readonly target: Target
  /** Its text: nothing else of a function leaves the extension's context. */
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

/** As `getRegisteredContentScripts` gives it. */
const withDefaults = (script: RegisteredScript): RegisteredScript => ({
  allFrames: false,
  matchOriginAsFallback: false,
  runAt: "document_idle",
  world: "ISOLATED",
  persistAcrossSessions: true,
  ...script,
})

const checkOne = ({ id, matches = [], excludeMatches = [], js, css }: RegisteredScript): void => {
  if (!id || id.startsWith("_")) throw new Error("Content script's ID must not be empty or begin with '_'.")
  if (matches.length === 0) throw new Error(`Script with ID '${id}' must specify 'matches'.`)
  if (!js?.length && !css?.length) throw new Error(`Script with ID '${id}' must specify at least one js or css file.`)
  const bad = [...matches, ...excludeMatches].find((pattern) => !isPattern(pattern))
  if (bad !== undefined) throw new Error(`Script with ID '${id}' has invalid value for 'matches': '${bad}'.`)
}

export const scriptingApi = (context: PartitionContext): ApiFunctions => {
  const { worlds } = context
  const { framesOf, run } = makeInjection(context)
  const userStyles = new UserStyles()

  const style = async ({ extension }: { extension: LoadedExtension }, styling: Styling, isShown: boolean) => {
    const { page, frames } = framesOf(extension, styling.target)
    if ((styling.css === undefined) === (styling.files === undefined))
      throw new Error("Exactly one of 'css' and 'files' must be specified.")
    const found = styling.css ?? (await worlds.scriptsOf(extension).read(styling.files))
    const css = worlds.addresses.styleForPage(extension, found)
    await Promise.all(
      frames.map(async (frame) => {
        if (styling.origin?.toUpperCase() === "USER" && frame === page.frame?.tree.main)
          return isShown ? userStyles.add(page.frame, css) : userStyles.remove(page.frame, css)
        const world = await worlds.enter(extension, page, frame)
        return world && worlds.run(world, `ferruneContent.style(${JSON.stringify(css)}, ${isShown})`)
      }),
    )
  }

  /** Fails before anything has changed. */
  const check = async (extension: LoadedExtension, scripts: ReadonlyArray<RegisteredScript>) => {
    scripts.forEach(checkOne)
    const ids = scripts.map(({ id }) => id)
    const twice = ids.find((id, index) => ids.indexOf(id) !== index)
    if (twice !== undefined) throw new Error(`Duplicate script ID '${twice}'`)
    const files = scripts
      .map(fromRegistered)
      .flatMap(({ sources, css }) => [...sources, ...css.map((file) => ({ file }))])
    await worlds.scriptsOf(extension).readAll(files)
  }

  const change = async (extension: LoadedExtension, scripts: ReadonlyArray<RegisteredScript>) => {
    extension.kept.change({ scripts })
    await worlds.refresh(extension)
  }

  return {
    "scripting.executeScript": async ({ extension }, injection: Injection) => {
      const { target, func, args = [], files, world, injectImmediately } = injection
      framesOf(extension, target)
      if ((func === undefined) === (files === undefined))
        throw new Error("Exactly one of 'func' and 'files' must be specified.")
      if (files?.length === 0) throw new Error("At least one file must be specified.")
      const text =
        func === undefined
          ? await worlds.scriptsOf(extension).read(files)
          : `(${func})(...${worlds.addresses.forPage(extension, JSON.stringify(args))})`
      const where = world === "MAIN" ? "Main" : "Extension"
      return run(extension, target, { text, world: where, isImmediate: injectImmediately === true })
    },
    "scripting.insertCSS": (caller, styling: Styling) => style(caller, styling, true),
    "scripting.removeCSS": (caller, styling: Styling) => style(caller, styling, false),
    "scripting.registerContentScripts": async ({ extension }, scripts: ReadonlyArray<RegisteredScript>) => {
      await check(extension, scripts)
      const known = extension.kept.values.scripts
      const twice = scripts.find(({ id }) => known.some((other) => other.id === id))
      if (twice) throw new Error(`Duplicate script ID '${twice.id}'`)
      await change(extension, [...known, ...scripts.map(withDefaults)])
    },
    "scripting.updateContentScripts": async ({ extension }, parts: ReadonlyArray<RegisteredScript>) => {
      const known = extension.kept.values.scripts
      const lost = parts.find(({ id }) => !known.some((other) => other.id === id))
      if (lost) throw new Error(`Script with ID '${lost.id}' does not exist or is not fully registered`)
      const changed = known.map((script) => ({ ...script, ...parts.find(({ id }) => id === script.id) }))
      await check(extension, changed)
      await change(extension, changed)
    },
    "scripting.unregisterContentScripts": async ({ extension }, filter?: Filter | null) => {
      const known = extension.kept.values.scripts
      const ids = filter?.ids
      const lost = ids?.find((id) => !known.some((script) => script.id === id))
      if (lost !== undefined) throw new Error(`Nonexistent script ID '${lost}'`)
      await change(extension, ids ? known.filter(({ id }) => !ids.includes(id)) : [])
    },
    "scripting.getRegisteredContentScripts": ({ extension }, filter?: Filter | null) =>
      extension.kept.values.scripts.filter(({ id }) => filter?.ids?.includes(id) ?? true).map(withDefaults),
  }
}
