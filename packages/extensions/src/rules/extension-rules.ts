/*
 * Hands the request rules of extensions to the platform's `RequestRules`, under a name made of
 * partition, extension and set. `use` first tells which sites an extension reaches and then
 * applies its enabled and dynamic sets; `setSession` adds the session's rules, and `drop` takes
 * all of them out. A set is passed as a function that gives its text, which goes through `read`
 * and `compileRules`. Declared sets are kept compiled in a file, while dynamic and session rules
 * are compiled each time they are asked for.
 */
import { readFile } from "node:fs/promises"
import {
  type CompiledRules,
  compileRules,
  type RequestRule,
  type RequestRules,
  type RulesText,
  textOf,
} from "@ferrune/platform"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { innerFile } from "../files/inner-file.ts"
import { compiledIn } from "./compiled-file.ts"
import type { Rule } from "./rule.ts"
import { usableRules } from "./rule-check.ts"

/**
 * These two share the place of a declared set's id, and `read` and `#textOf` look for them before
 * they turn to the manifest.
 */
export const DYNAMIC = "_dynamic"
export const SESSION = "_session"

/** The sets that come with the extension. */
export const declaredSets = ({ manifest }: LoadedExtension) => manifest.declarative_net_request?.rule_resources ?? []

/**
 * A kept choice replaces the manifest's defaults as a whole, so an empty kept list means that no
 * set is enabled.
 */
export const enabledSets = (extension: LoadedExtension): ReadonlyArray<string> =>
  extension.kept.values.rulesets ??
  declaredSets(extension)
    .filter((set) => set.enabled)
    .map(({ id }) => id)

export const hasRules = (extension: LoadedExtension): boolean =>
  extension.has("declarativeNetRequest") || extension.has("declarativeNetRequestWithHostAccess")

/** Its rules count only where it may reach both a request's address and the site that asks. */
export const needsSites = (extension: LoadedExtension): boolean => !extension.has("declarativeNetRequest")

/** Which rules of the extensions count in the pages of a partition. */
export class ExtensionRules {
  readonly #partition: string
  readonly #enforced: RequestRules
  /** Gone with the session. */
  readonly #session = new WeakMap<LoadedExtension, ReadonlyArray<Rule>>()

  constructor(partition: string, enforced: RequestRules) {
    this.#partition = partition
    this.#enforced = enforced
  }

  sessionOf(extension: LoadedExtension): ReadonlyArray<Rule> {
    return this.#session.get(extension) ?? []
  }

  /**
   * The rules must be stored before `apply`, as the text is made from what `sessionOf` gives. An
   * empty list takes the set out.
   */
  async setSession(extension: LoadedExtension, rules: ReadonlyArray<Rule>): Promise<void> {
    this.#session.set(extension, rules)
    await this.apply(extension, SESSION, rules.length > 0)
  }

  async use(extension: LoadedExtension): Promise<void> {
    this.reach(extension)
    if (!hasRules(extension)) return
    // `called` is passed on as it is at the time, so the platform has to be told again after each
    // call.
    extension.onCalled = () => this.reach(extension)
    const sets = [...enabledSets(extension), ...(extension.kept.values.rules.length > 0 ? [DYNAMIC] : [])]
    await Promise.all(sets.map((set) => this.apply(extension, set, true)))
  }

  async drop(extension: LoadedExtension): Promise<void> {
    this.reach(extension)
    // All declared sets are named, enabled or not, since the choice may have changed after they
    // were applied.
    const sets = [...declaredSets(extension).map(({ id }) => id), DYNAMIC, SESSION]
    await Promise.all(sets.map((set) => this.apply(extension, set, false)))
  }

  /** It has other sites than before. */
  reach(extension: LoadedExtension): void {
    const { nativeId, alias, hosts, called, visited } = extension
    this.#enforced.reach({
      partition: this.#partition,
      extension: nativeId,
      alias,
      sites: hosts,
      needsSites: needsSites(extension),
      called,
      visited,
    })
  }

  /**
   * Without a function the set is taken out; with one, its rules are read when the text is asked
   * for, not now.
   */
  apply(extension: LoadedExtension, set: string, isUsed: boolean): Promise<void> {
    const name = { partition: this.#partition, extension: extension.nativeId, set }
    return this.#enforced.set(name, isUsed ? () => this.#textOf(extension, set) : undefined)
  }

  async compiled(extension: LoadedExtension, set: string): Promise<CompiledRules> {
    return compileRules(await this.read(extension, set))
  }

  async #textOf(extension: LoadedExtension, set: string): Promise<RulesText> {
    const compile = async () => textOf(await this.compiled(extension, set))
    if (set === DYNAMIC || set === SESSION) return { text: await compile() }
    // Whatever changes the compiled text of a declared set has to be part of this. Set "ads" of
    // version 1.2 without rule 4 gives `["ads","1.2",[4]]`, and enabling rule 4 again leads to
    // another file.
    const state = JSON.stringify([set, extension.version, extension.kept.values.disabledRules[set] ?? []])
    return compiledIn(extension.copy, state, compile)
  }

  async read(extension: LoadedExtension, set: string): Promise<ReadonlyArray<RequestRule>> {
    const own = (rules: ReadonlyArray<Rule>) => rules.map((rule) => withAddress(extension, rule))
    if (set === DYNAMIC) return own(extension.kept.values.rules)
    if (set === SESSION) return own(this.sessionOf(extension))
    const disabled = new Set(extension.kept.values.disabledRules[set])
    const rules = await rulesIn(extension, set)
    return own(disabled.size === 0 ? rules : rules.filter(({ id }) => !disabled.has(id)))
  }
}

/**
 * An id that isn't declared, or a path for which `innerFile` gives nothing, means no rules. A file
 * that isn't JSON makes this fail.
 */
export const rulesIn = async (extension: LoadedExtension, set: string): Promise<ReadonlyArray<Rule>> => {
  const path = declaredSets(extension).find(({ id }) => id === set)?.path
  const file = path === undefined ? undefined : await innerFile(extension.folder, path)
  return file === undefined ? [] : usableRules(JSON.parse(await readFile(file, "utf8")))
}

/**
 * An extension's own path becomes a full address with exactly one slash after the origin: both
 * `/a.html` and `//a.html` end as `/a.html` there. The given rule is copied, not changed, as it
 * may be the one that is kept.
 */
const withAddress = ({ origin }: LoadedExtension, rule: Rule): RequestRule => {
  const path = rule.action.redirect?.extensionPath
  if (path === undefined) return rule
  return { ...rule, action: { ...rule.action, redirect: { url: `${origin}/${path.replace(/^\/+/, "")}` } } }
}
