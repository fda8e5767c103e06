/*
 * Answers the `userScripts.*` calls from two lists that the extension keeps: its scripts and the
 * configurations of its worlds. Registering, updating and unregistering each work out the whole
 * next list and hand it to `change`, which checks it, reads its sources, keeps it and then tells
 * `scripts`. World settings go a shorter way through `changeWorlds`. `execute` keeps nothing: it
 * checks one injection with the same helpers and runs it in its target.
 */
import type { ScriptSource } from "../content/page-script.ts"
import type { UserScript, UserWorld } from "../content/user-script.ts"
import type { Target } from "../gate/injection.ts"
import { isPattern } from "../shared/match-pattern.ts"
import type { ApiFunctions, Caller } from "./api.ts"

interface UserInjection {
  readonly target: Target
  readonly js: ReadonlyArray<ScriptSource>
  readonly world?: string
  readonly worldId?: string
  readonly injectImmediately?: boolean
}

/**
 * A missing `ids` stands for all scripts, an empty list for none of them: unregistering with `[]`
 * removes nothing, and without a filter it removes everything.
 */
interface Filter {
  readonly ids?: ReadonlyArray<string>
}

const withDefaults = (script: UserScript): UserScript => ({
  allFrames: false,
  runAt: "document_idle",
  world: "USER_SCRIPT",
  ...script,
})

const checkSources = (sources: ReadonlyArray<ScriptSource> | undefined, problem: string): void => {
  // Exactly one of the two keys has to be there. `{ code }` gives true and false, which differ;
  // `{}` and an object with both give equal values and fail.
  const isSource = (one: object) => "code" in one !== "file" in one
  if (!sources?.length || !sources.every(isSource)) throw new Error(problem)
}

/**
 * Without an ID there is nothing to check, whatever the world. An ID of 256 characters still
 * passes, one of 257 throws.
 */
const checkWorld = (world: string | undefined, id: string | undefined): void => {
  if (id === undefined) return
  if (world === "MAIN") throw new Error("World ID can only be specified for USER_SCRIPT worlds.")
  if (id.startsWith("_") || id.length > 256) throw new Error("World IDs beginning with '_' are reserved.")
}

const checkOne = ({ id, matches = [], includeGlobs = [], excludeMatches = [], js, world, worldId }: UserScript) => {
  if (!id || id.startsWith("_")) throw new Error("User script's ID must not be empty or begin with '_'.")
  if (matches.length + includeGlobs.length === 0) throw new Error(`User script with ID '${id}' must specify 'matches'.`)
  checkSources(js, `User script with ID '${id}' must specify at least one js source.`)
  checkWorld(world, worldId)
  const bad = [...matches, ...excludeMatches].find((pattern) => !isPattern(pattern))
  if (bad !== undefined) throw new Error(`Script with ID '${id}' has invalid value for 'matches': '${bad}'.`)
}

/**
 * Takes the whole next list, not just what is new. Keeping comes after the checks and the reading,
 * so a failed check or a rejected read leaves the old list in place.
 */
const change = async ({ extension, scripts }: Caller, userScripts: ReadonlyArray<UserScript>) => {
  userScripts.forEach(checkOne)
  await scripts.readEach(userScripts.flatMap(({ js = [] }) => js))
  extension.kept.change({ userScripts })
  await scripts.changed()
}

const checkKnown = ({ extension }: Caller, ids: ReadonlyArray<string> = []) => {
  const lost = ids.find((id) => !extension.kept.values.userScripts.some((script) => script.id === id))
  if (lost !== undefined) throw new Error(`Nonexistent script ID '${lost}'`)
}

/**
 * Takes out the entry with this ID and appends `added` if there is one, so configuring a world
 * again replaces its entry and resetting drops it.
 */
const changeWorlds = async ({ extension, scripts }: Caller, { worldId = "" }: UserWorld, added?: UserWorld) => {
  const others = extension.kept.values.userWorlds.filter((other) => (other.worldId ?? "") !== worldId)
  extension.kept.change({ userWorlds: added ? [...others, added] : others })
  await scripts.changed()
}

/** `userScripts`. */
export const USER_SCRIPTS_API: ApiFunctions = {
  "userScripts.register": async (caller, scripts: ReadonlyArray<UserScript>) => {
    const known = caller.extension.kept.values.userScripts
    const ids = [...known, ...scripts].map(({ id }) => id)
    // Catches repeats within the call as well as against known scripts: known `a` with new `b` and
    // `a` finds the last one at index 2, while `indexOf` says 0.
    const twice = ids.find((id, index) => ids.indexOf(id) !== index)
    if (twice !== undefined) throw new Error(`Duplicate script ID '${twice}'`)
    await change(caller, [...known, ...scripts.map(withDefaults)])
  },
  "userScripts.update": async (caller, parts: ReadonlyArray<UserScript>) => {
    const ids = parts.map(({ id }) => id)
    // The mapping below walks only the known scripts, so without this check an unknown ID would be
    // passed over in silence.
    checkKnown(caller, ids)
    const known = caller.extension.kept.values.userScripts
    await change(
      caller,
      known.map((script) => ({ ...script, ...parts.find(({ id }) => id === script.id) })),
    )
  },
  "userScripts.unregister": async (caller, filter?: Filter | null) => {
    checkKnown(caller, filter?.ids)
    const known = caller.extension.kept.values.userScripts
    await change(caller, filter?.ids ? known.filter(({ id }) => !filter.ids?.includes(id)) : [])
  },
  "userScripts.getScripts": ({ extension }, filter?: Filter | null) =>
    extension.kept.values.userScripts.filter(({ id }) => filter?.ids?.includes(id) ?? true),
  "userScripts.configureWorld": (caller, world: UserWorld) => {
    checkWorld(undefined, world.worldId)
    return changeWorlds(caller, world, world)
  },
  "userScripts.resetWorldConfiguration": (caller, worldId?: string) =>
    changeWorlds(caller, worldId === undefined ? {} : { worldId }),
  "userScripts.getWorldConfigurations": ({ extension }) => extension.kept.values.userWorlds,
  "userScripts.execute": async ({ tabs, scripts }, injection: UserInjection) => {
    const { target, js, world, worldId, injectImmediately } = injection
    const place = tabs.target(target)
    checkSources(js, "User script injection must specify at least one js source.")
    checkWorld(world, worldId)
    const texts = await scripts.readEach(js)
    const where = world === "MAIN" ? "Main" : { user: worldId ?? "" }
    return place.run({ texts, isExpression: false, world: where, isImmediate: injectImmediately === true })
  },
}
