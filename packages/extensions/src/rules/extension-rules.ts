import { readFile } from "node:fs/promises"
import {
  type CompiledRules,
  compileRules,
  judge,
  type RequestRule,
  type RequestRules,
  RuleIndex,
} from "@ferrune/platform"
import type { ApiFunctions } from "../api/api.ts"
import type { LoadedExtension } from "../loaded-extension.ts"
import { innerFile } from "../manifest/inner-file.ts"
import { compiledIn } from "./compiled-file.ts"
import type { Rule } from "./rule.ts"

const DYNAMIC = "_dynamic"
const SESSION = "_session"
const MOST_RULES = 30_000
const MATCHES_KEPT = 300

interface Update {
  readonly removeRuleIds?: ReadonlyArray<number>
  readonly addRules?: ReadonlyArray<Rule>
}

interface Matched {
  readonly rule: { readonly ruleId: number; readonly rulesetId: string }
  readonly tabId: number
  readonly timeStamp: number
}

interface TestedRequest {
  readonly url: string
  readonly type: string
  readonly method?: string
  readonly initiator?: string
  readonly tabId?: number
}

interface OwnState {
  session: ReadonlyArray<Rule>
  matched: Array<Matched>
  /** Blocked requests of each page since it shows what it shows. */
  readonly blocked: Map<number, number>
}

const update = (rules: ReadonlyArray<Rule>, { removeRuleIds = [], addRules = [] }: Update): ReadonlyArray<Rule> => {
  const kept = rules.filter(({ id }) => !removeRuleIds.includes(id))
  const ids = new Set(kept.map(({ id }) => id))
  for (const { id, condition, action } of addRules) {
    if (!Number.isInteger(id) || id < 1) throw new Error(`Rule with id ${id} must have an id of at least 1.`)
    if (ids.has(id)) throw new Error(`Rule with id ${id} does not have a unique ID.`)
    if (typeof condition !== "object" || typeof action?.type !== "string")
      throw new Error(`Rule with id ${id} is incomplete.`)
    ids.add(id)
  }
  if (ids.size > MOST_RULES) throw new Error("Dynamic rule count exceeded.")
  return [...kept, ...addRules]
}

const hostOf = (url: string | undefined) => URL.parse(url ?? "")?.hostname ?? ""

interface RulesOptions {
  readonly partition: string
  readonly enforced: RequestRules
  readonly all: () => ReadonlyArray<LoadedExtension>
  readonly filesOf: (extension: LoadedExtension) => string
  /** A button has another badge. */
  readonly changed: () => void
}

/** `declarativeNetRequest`: which rules of an extension count in the pages of its partition. */
export const makeRules = ({ partition, enforced, all, filesOf, changed }: RulesOptions) => {
  const states = new WeakMap<LoadedExtension, OwnState>()
  const stateOf = (extension: LoadedExtension): OwnState => {
    const state = states.get(extension) ?? { session: [], matched: [], blocked: new Map() }
    states.set(extension, state)
    return state
  }

  const declared = ({ manifest }: LoadedExtension) => manifest.declarative_net_request?.rule_resources ?? []
  const enabled = (extension: LoadedExtension): ReadonlyArray<string> =>
    extension.kept.values.rulesets ??
    declared(extension)
      .filter((set) => set.enabled)
      .map(({ id }) => id)

  /** What depends on an answer's headers comes too late for us. */
  const prepare = (extension: LoadedExtension, rules: ReadonlyArray<Rule>): ReadonlyArray<RequestRule> =>
    rules
      .filter(({ condition }) => condition.responseHeaders === undefined)
      .map((rule) => {
        const path = rule.action.redirect?.extensionPath
        if (path === undefined) return rule
        const url = filesOf(extension) + path.replace(/^\/+/, "")
        return { ...rule, action: { ...rule.action, redirect: { url } } }
      })

  const read = async (extension: LoadedExtension, set: string): Promise<ReadonlyArray<RequestRule>> => {
    if (set === DYNAMIC) return prepare(extension, extension.kept.values.rules)
    if (set === SESSION) return prepare(extension, stateOf(extension).session)
    const path = declared(extension).find(({ id }) => id === set)?.path
    const file = path === undefined ? undefined : await innerFile(extension.folder, path)
    if (file === undefined) return []
    const disabled = new Set(extension.kept.values.disabledRules[set])
    const rules = JSON.parse(await readFile(file, "utf8")) as ReadonlyArray<Rule>
    return prepare(extension, disabled.size === 0 ? rules : rules.filter(({ id }) => !disabled.has(id)))
  }

  const compiled = async (extension: LoadedExtension, set: string): Promise<CompiledRules> => {
    if (set === DYNAMIC || set === SESSION) return compileRules(await read(extension, set))
    const state = JSON.stringify([set, extension.version, extension.kept.values.disabledRules[set] ?? []])
    return compiledIn(extension.copy, state, () => read(extension, set))
  }

  const apply = (extension: LoadedExtension, set: string, isUsed: boolean): Promise<void> => {
    const name = { partition, extension: extension.nativeId, set }
    return enforced.set(name, isUsed ? () => compiled(extension, set) : undefined)
  }

  const use = async (extension: LoadedExtension): Promise<void> => {
    if (!extension.has("declarativeNetRequest") && !extension.has("declarativeNetRequestWithHostAccess")) return
    const sets = [...enabled(extension), ...(extension.kept.values.rules.length > 0 ? [DYNAMIC] : [])]
    await Promise.all(sets.map((set) => apply(extension, set, true)))
  }

  const drop = async (extension: LoadedExtension): Promise<void> => {
    await Promise.all(
      [...declared(extension).map(({ id }) => id), DYNAMIC, SESSION].map((set) => apply(extension, set, false)),
    )
  }

  const showCount = (extension: LoadedExtension, page: number) => {
    const count = stateOf(extension).blocked.get(page) ?? 0
    extension.action.change(page, { badge: count === 0 ? "" : String(count) })
    changed()
  }

  const stop = enforced.on("applied", ({ page, extension: id, set, rule, isBlocked }) => {
    if (page.partition !== partition) return
    const extension = all().find(({ nativeId }) => nativeId === id)
    if (extension === undefined) return
    const { matched, blocked } = stateOf(extension)
    matched.push({ rule: { ruleId: rule, rulesetId: set }, tabId: page.id, timeStamp: Date.now() })
    if (matched.length > MATCHES_KEPT) matched.splice(0, matched.length - MATCHES_KEPT)
    if (!isBlocked) return
    blocked.set(page.id, (blocked.get(page.id) ?? 0) + 1)
    if (extension.kept.values.countsBlocked) showCount(extension, page.id)
  })

  const test = async (
    extension: LoadedExtension,
    { url, type, method = "get", initiator, tabId = -1 }: TestedRequest,
  ) => {
    const sets = new Map<string, RuleIndex>()
    for (const set of [...enabled(extension), DYNAMIC, SESSION])
      sets.set(set, new RuleIndex(await compiled(extension, set)))
    const request = {
      url,
      host: hostOf(url),
      type,
      method,
      initiator: hostOf(initiator),
      top: hostOf(initiator),
      page: tabId,
    }
    const { verdict } = judge(request, new Map([["", sets]]), new Map())
    return { matchedRules: verdict ? [{ ruleId: verdict.by.rule.id, rulesetId: verdict.by.set }] : [] }
  }

  const api: ApiFunctions = {
    "declarativeNetRequest.getDynamicRules": ({ extension }, filter?: { ruleIds?: ReadonlyArray<number> }) =>
      extension.kept.values.rules.filter(({ id }) => filter?.ruleIds?.includes(id) ?? true),
    "declarativeNetRequest.getSessionRules": ({ extension }, filter?: { ruleIds?: ReadonlyArray<number> }) =>
      stateOf(extension).session.filter(({ id }) => filter?.ruleIds?.includes(id) ?? true),
    "declarativeNetRequest.updateDynamicRules": async ({ extension }, change: Update) => {
      const rules = update(extension.kept.values.rules, change)
      extension.kept.change({ rules })
      await apply(extension, DYNAMIC, rules.length > 0)
    },
    "declarativeNetRequest.updateSessionRules": async ({ extension }, change: Update) => {
      const state = stateOf(extension)
      state.session = update(state.session, change)
      await apply(extension, SESSION, state.session.length > 0)
    },
    "declarativeNetRequest.getEnabledRulesets": ({ extension }) => enabled(extension),
    "declarativeNetRequest.updateEnabledRulesets": async (
      { extension },
      {
        enableRulesetIds: on = [],
        disableRulesetIds: off = [],
      }: { enableRulesetIds?: ReadonlyArray<string>; disableRulesetIds?: ReadonlyArray<string> },
    ) => {
      const unknown = [...on, ...off].find((id) => !declared(extension).some((set) => set.id === id))
      if (unknown !== undefined) throw new Error(`Invalid ruleset id: ${unknown}.`)
      const before = enabled(extension)
      const after = [...new Set([...before.filter((id) => !off.includes(id)), ...on])]
      extension.kept.change({ rulesets: after })
      const added = after.filter((id) => !before.includes(id))
      const removed = before.filter((id) => !after.includes(id))
      await Promise.all([
        ...added.map((id) => apply(extension, id, true)),
        ...removed.map((id) => apply(extension, id, false)),
      ])
    },
    "declarativeNetRequest.getAvailableStaticRuleCount": () => 300_000,
    "declarativeNetRequest.getDisabledRuleIds": ({ extension }, { rulesetId }: { rulesetId: string }) =>
      extension.kept.values.disabledRules[rulesetId] ?? [],
    "declarativeNetRequest.updateStaticRules": async (
      { extension },
      {
        rulesetId: set,
        disableRuleIds: off = [],
        enableRuleIds: on = [],
      }: { rulesetId: string; disableRuleIds?: ReadonlyArray<number>; enableRuleIds?: ReadonlyArray<number> },
    ) => {
      const { disabledRules } = extension.kept.values
      const ids = [...new Set([...(disabledRules[set] ?? []).filter((id) => !on.includes(id)), ...off])]
      extension.kept.change({ disabledRules: { ...disabledRules, [set]: ids } })
      if (enabled(extension).includes(set)) await apply(extension, set, true)
    },
    "declarativeNetRequest.setExtensionActionOptions": (
      { extension },
      options: { displayActionCountAsBadgeText?: boolean },
    ) => {
      const countsBlocked = options.displayActionCountAsBadgeText ?? extension.kept.values.countsBlocked ?? false
      extension.kept.change({ countsBlocked })
    },
    "declarativeNetRequest.getMatchedRules": (
      { extension },
      filter: { tabId?: number; minTimeStamp?: number } = {},
    ) => ({
      rulesMatchedInfo: stateOf(extension).matched.filter(
        ({ tabId, timeStamp }) => (filter.tabId ?? tabId) === tabId && timeStamp >= (filter.minTimeStamp ?? 0),
      ),
    }),
    "declarativeNetRequest.testMatchOutcome": ({ extension }, request: TestedRequest) => test(extension, request),
  }

  return {
    api,
    use,
    drop,
    stop,
    /** The page shows something new. */
    forgetPage: (page: number) => {
      for (const extension of all()) stateOf(extension).blocked.delete(page)
    },
  }
}
