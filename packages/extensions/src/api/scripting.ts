/*
 * Injects scripts and styles into a target on request, and keeps the list of content scripts that
 * an extension registers while it runs. Injections get a place from `tabs.target` and their text
 * from `scripts`. Registering, updating and unregistering each work out a whole new list and store
 * it through `change`. The first two go through `check` before that, so a rejected call leaves the
 * stored list as it was.
 */
import type { RegisteredScript } from "../content/registered-script.ts"
import type { Target } from "../gate/injection.ts"
import { isPattern } from "../shared/match-pattern.ts"
import type { ApiFunctions, Caller } from "./api.ts"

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
  // A missing list and an empty one count alike; either js or css is enough.
  if (!js?.length && !css?.length) throw new Error(`Script with ID '${id}' must specify at least one js or css file.`)
  const bad = [...matches, ...excludeMatches].find((pattern) => !isPattern(pattern))
  if (bad !== undefined) throw new Error(`Script with ID '${id}' has invalid value for 'matches': '${bad}'.`)
}

const style = async ({ tabs, scripts }: Caller, styling: Styling, isShown: boolean) => {
  const { target, css, files, origin } = styling
  const place = tabs.target(target)
  // The two tests are equal when both are given or neither is, so this lets through exactly one.
  if ((css === undefined) === (files === undefined))
    throw new Error("Exactly one of 'css' and 'files' must be specified.")
  // Empty `css` still counts as given, so no files are read for it. `origin` is compared without
  // regard to case, and whatever isn't `USER` is treated like a missing one.
  await place.style(css ?? (await scripts.read(files)), origin?.toUpperCase() === "USER", isShown)
}

/** Fails before anything has changed. */
const check = async ({ scripts: { readEach } }: Caller, scripts: ReadonlyArray<RegisteredScript>) => {
  scripts.forEach(checkOne)
  const ids = scripts.map(({ id }) => id)
  // `indexOf` finds the first place of an id. In `a, b, a` the last has index 2 but is found at 0,
  // so `a` is reported.
  const twice = ids.find((id, index) => ids.indexOf(id) !== index)
  if (twice !== undefined) throw new Error(`Duplicate script ID '${twice}'`)
  // The texts are dropped: the files are read here so that a failed read rejects the call in time.
  await readEach(scripts.flatMap(({ js = [], css = [] }) => [...js, ...css].map((file) => ({ file }))))
}

const change = async ({ extension, scripts: { changed } }: Caller, scripts: ReadonlyArray<RegisteredScript>) => {
  // Stored first, so that the new list is in place when `changed` runs.
  extension.kept.change({ scripts })
  await changed()
}

export const SCRIPTING_API: ApiFunctions = {
  "scripting.executeScript": async ({ tabs, scripts }, injection: Injection) => {
    const { target, func, args = [], files, world, injectImmediately } = injection
    const place = tabs.target(target)
    if ((func === undefined) === (files === undefined))
      throw new Error("Exactly one of 'func' and 'files' must be specified.")
    // An empty list is defined and so passes the test above.
    if (files?.length === 0) throw new Error("At least one file must be specified.")
    // A function and its arguments become one text that is run as an expression, while files are
    // run as they are read.
    const isExpression = func !== undefined
    return place.run({
      texts: isExpression
        ? [scripts.callOf(func, args)]
        : await scripts.readEach((files ?? []).map((file) => ({ file }))),
      isExpression,
      world: world === "MAIN" ? "Main" : "Extension",
      isImmediate: injectImmediately === true,
    })
  },
  "scripting.insertCSS": (caller, styling: Styling) => style(caller, styling, true),
  "scripting.removeCSS": (caller, styling: Styling) => style(caller, styling, false),
  "scripting.registerContentScripts": async (caller, scripts: ReadonlyArray<RegisteredScript>) => {
    await check(caller, scripts)
    // Read after the wait for the files, so a script that was registered meanwhile is seen as a
    // duplicate or kept in the list. Nothing waits between here and the store.
    const known = caller.extension.kept.values.scripts
    const twice = scripts.find(({ id }) => known.some((other) => other.id === id))
    if (twice) throw new Error(`Duplicate script ID '${twice.id}'`)
    await change(caller, [...known, ...scripts.map(withDefaults)])
  },
  "scripting.updateContentScripts": async (caller, parts: ReadonlyArray<RegisteredScript>) => {
    const known = caller.extension.kept.values.scripts
    const lost = parts.find(({ id }) => !known.some((other) => other.id === id))
    if (lost) throw new Error(`Script with ID '${lost.id}' does not exist or is not fully registered`)
    // Fields of the update win over stored ones, and a script that no update names stays as it is.
    // The check comes after the merge, so an update with just `id` and `js` passes on its stored
    // `matches`.
    const changed = known.map((script) => ({ ...script, ...parts.find(({ id }) => id === script.id) }))
    await check(caller, changed)
    await change(caller, changed)
  },
  "scripting.unregisterContentScripts": async (caller, filter?: Filter | null) => {
    const known = caller.extension.kept.values.scripts
    const ids = filter?.ids
    // One unknown id rejects the whole call, before any script is removed.
    const lost = ids?.find((id) => !known.some((script) => script.id === id))
    if (lost !== undefined) throw new Error(`Nonexistent script ID '${lost}'`)
    // Without ids every script goes, while an empty list of ids removes none.
    await change(caller, ids ? known.filter(({ id }) => !ids.includes(id)) : [])
  },
  "scripting.getRegisteredContentScripts": ({ extension }, filter?: Filter | null) =>
    extension.kept.values.scripts.filter(({ id }) => filter?.ids?.includes(id) ?? true).map(withDefaults),
}
