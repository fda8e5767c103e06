/*
 * Answers the declarativeNetRequest functions for the extensions of one partition and ties their
 * rules to what enforces them. A change is checked first, then kept, then applied through
 * `ExtensionRules`. What was applied comes back as events from `enforced` and collects in one
 * `MatchedRules` for an extension, which the badge and getMatchedRules read. A test runs the judge
 * on a made-up request and leaves those matches alone. Both listeners run from the call of
 * `makeRules` until `close`.
 */
import {
  changeHeaders,
  judge,
  type NativePage,
  type OwnRequest,
  type RequestRules,
  RuleIndex,
  useExpressions,
} from "@ferrune/platform"
import type { ApiFunctions } from "../api/api.ts"
import type { ActionLook } from "../extension/action-state.ts"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { Tabs } from "../gate/tabs.ts"
import { type AskedRegex, loadExpressions, regexProblems } from "./expressions.ts"
import { DYNAMIC, declaredSets, ExtensionRules, enabledSets, needsSites, rulesIn, SESSION } from "./extension-rules.ts"
import { describeMatch, MatchedRules } from "./matched-rules.ts"
import type { Rule } from "./rule.ts"
import { checkRegexes, LIMITS, type RulesUpdate, updatedRules } from "./rule-check.ts"

interface TestedRequest {
  readonly url: string
  readonly type: string
  readonly method?: string
  readonly initiator?: string
  readonly tabId?: number
  readonly responseHeaders?: Readonly<Record<string, ReadonlyArray<string>>>
}

interface RuleFilter {
  readonly ruleIds?: ReadonlyArray<number>
}

interface RulesOptions {
  readonly partition: string
  readonly enforced: RequestRules
  readonly tabs: Tabs
  readonly all: () => ReadonlyArray<LoadedExtension>
  /** A button has another badge. */
  readonly changed: () => void
}

/**
 * An empty `ruleIds` is still a filter and gives no rules, whereas a filter that is null or lacks
 * `ruleIds` gives them all.
 */
const named = (rules: ReadonlyArray<Rule>, filter: RuleFilter | null | undefined): ReadonlyArray<Rule> =>
  filter?.ruleIds ? rules.filter(({ id }) => filter.ruleIds?.includes(id)) : rules

/** Without any the button has the badge that the extension gave it. */
const badgeOf = (matched: MatchedRules, page: number): ActionLook => {
  const badge = matched.badge(page)
  return badge === "" ? {} : { badge }
}

/** Chromium refuses a whole request of ours that names such a header. */
const isChangeable = ({ header }: { readonly header: string }): boolean =>
  !/^(connection|content-length|cookie2|host|keep-alive|te|trailer|transfer-encoding|upgrade|proxy-.*)$/i.test(header)

/**
 * An absent address gives an empty host, so a test may leave out its initiator. One that can't be
 * parsed throws `problem`, but `about:blank` can be parsed and gives an empty host as well.
 */
const hostIn = (url: string | undefined, problem: string): string => {
  if (url === undefined) return ""
  const host = URL.parse(url)?.hostname
  if (host === undefined) throw new Error(problem)
  return host
}

/** `declarativeNetRequest`. */
export const makeRules = ({ partition, enforced, tabs, all, changed }: RulesOptions) => {
  const rules = new ExtensionRules(partition, enforced)
  // The weak keys let the matches go together with the extension's object. The same extension
  // loaded as a new object starts with none.
  const matches = new WeakMap<LoadedExtension, MatchedRules>()
  const matchedOf = (extension: LoadedExtension): MatchedRules => {
    const matched = matches.get(extension) ?? new MatchedRules()
    matches.set(extension, matched)
    return matched
  }
  const find = (nativeId: string) => all().find((extension) => extension.nativeId === nativeId)

  // Callers needn't ask whether the extension shows a count, as nothing happens while it doesn't.
  const showCount = (extension: LoadedExtension, page: number) => {
    if (!extension.kept.values.countsBlocked) return
    extension.action.rule("Requests", page, badgeOf(matchedOf(extension), page))
    changed()
  }

  // An event from another partition is dropped before the lookup, so an extension with the same
  // native id here doesn't get its matches.
  const stopApplied = enforced.on("applied", (applied) => {
    const extension = applied.page.partition === partition ? find(applied.extension) : undefined
    if (extension === undefined) return
    // This comes before `showCount`, which reads its badge from the same object. It happens even
    // while no count is shown, so the badge has something to show when it is turned on later.
    matchedOf(extension).add(applied)
    if (applied.isAction) showCount(extension, applied.page.id)
    if (extension.has("declarativeNetRequestFeedback"))
      extension.tell("declarativeNetRequest.onRuleMatchedDebug", describeMatch(extension, applied))
  })
  const stopOpened = enforced.on("opened", ({ page, extension: id, url }) => {
    const extension = page.partition === partition ? find(id) : undefined
    if (extension && url.startsWith(`${extension.origin}/`)) tabs.lead(tabs.ofPage(page), url)
  })

  // Judges a request that is never sent, against the enabled static sets, the dynamic rules and
  // the session's rules. Without a `tabId` it belongs to no tab, which is -1.
  const test = async (extension: LoadedExtension, asked: TestedRequest) => {
    const { url, type, method = "get", initiator, tabId = -1, responseHeaders } = asked
    const sets = new Map<string, RuleIndex>()
    for (const set of [...enabledSets(extension), DYNAMIC, SESSION])
      sets.set(set, new RuleIndex(await rules.compiled(extension, set)))
    const asker = hostIn(initiator, "Invalid test request initiator.")
    // A test has no page around it, so the initiator's host also stands in for the top one.
    const request = {
      url,
      host: hostIn(url, "Invalid test request URL."),
      type,
      method: method.toLowerCase(),
      initiator: asker,
      top: asker,
      page: tabId,
    }
    // `judge` gives its result at once and can't wait for anything, so the expressions have to be
    // loaded and handed over before it runs.
    useExpressions(await loadExpressions())
    const own = {
      sets,
      needsSites: needsSites(extension),
      mayChange: () =>
        extension.reaches(url) &&
        (type.endsWith("_frame") || initiator === undefined || extension.reaches(`${initiator}/`)),
    }
    // The map holds this extension alone, so the rules of others have no part in the outcome.
    const judgeIt = (answer?: Headers) =>
      judge({ ...request, ...(answer ? { answer } : {}) }, new Map([["", own]]), new Map())
    // A header with several values becomes several pairs, which `Headers` joins: `{ a: ["1", "2"]
    // }` reads as `1, 2`.
    const answer = new Headers(
      Object.entries(responseHeaders ?? {}).flatMap(([name, values]) =>
        values.map((value): [string, string] => [name, value]),
      ),
    )
    // The first round knows no answer, as before a request is sent. If it brings a verdict, that
    // stands. The second round, with the headers, runs only without a verdict and when the test
    // gave `responseHeaders`.
    const early = judgeIt()
    const { verdict, headers, passed } = early.verdict || !responseHeaders ? early : judgeIt(answer)
    // A verdict comes from one rule, and that one alone is reported. Without a verdict the list
    // has the rules in `passed`, followed by those that change headers.
    const found = verdict ? [verdict.by] : [...passed, ...headers]
    return { matchedRules: found.map(({ rule, set }) => ({ ruleId: rule.id, rulesetId: set })) }
  }

  // Callers run this before they change anything, so one undeclared id refuses the whole call.
  const checkSet = (extension: LoadedExtension, ids: ReadonlyArray<string>) => {
    const unknown = ids.find((id) => !declaredSets(extension).some((set) => set.id === id))
    if (unknown !== undefined) throw new Error(`Invalid ruleset id: ${unknown}.`)
  }

  const checking = new WeakMap<LoadedExtension, Promise<void>>()
  /** What an extension changes later doesn't overtake what takes longer to check. */
  const checkInTurn = (extension: LoadedExtension, { addRules }: RulesUpdate): Promise<void> => {
    const before = checking.get(extension) ?? Promise.resolve()
    // A check starts once the one before has settled. The failure of an earlier one is swallowed
    // here because its own caller gets it, and it must not refuse the updates behind it.
    const checked = before.catch(() => {}).then(() => checkRegexes(addRules ?? []))
    checking.set(extension, checked)
    return checked
  }

  // Promises are stored instead of numbers, so calls that overlap share one reading of a set.
  const counts = new WeakMap<LoadedExtension, Map<string, Promise<number>>>()
  const countIn = async (extension: LoadedExtension, sets: ReadonlyArray<string>): Promise<number> => {
    const known = counts.get(extension) ?? new Map<string, Promise<number>>()
    counts.set(extension, known)
    const read = (set: string) => known.get(set) ?? rulesIn(extension, set).then(({ length }) => length)
    // This stores a promise for each set, which `read` then finds again below, so no set is read
    // twice.
    for (const set of sets) known.set(set, read(set))
    return (await Promise.all(sets.map(read))).reduce((sum, count) => sum + count, 0)
  }

  const api: ApiFunctions = {
    "declarativeNetRequest.getDynamicRules": ({ extension }, filter?: RuleFilter) =>
      named(extension.kept.values.rules, filter),
    "declarativeNetRequest.getSessionRules": ({ extension }, filter?: RuleFilter) =>
      named(rules.sessionOf(extension), filter),
    "declarativeNetRequest.updateDynamicRules": async ({ extension }, change: RulesUpdate) => {
      await checkInTurn(extension, change)
      // The kept rules are read after the wait, so they include what an earlier update stored
      // meanwhile. Nothing waits between here and `kept.change`, so no other update can come
      // between and be lost. If `updatedRules` throws, the kept rules stay as they were.
      const updated = updatedRules(extension.kept.values.rules, change, false)
      extension.kept.change({ rules: updated })
      await rules.apply(extension, DYNAMIC, updated.length > 0)
    },
    "declarativeNetRequest.updateSessionRules": async ({ extension }, change: RulesUpdate) => {
      await checkInTurn(extension, change)
      // As with the dynamic rules, the session's rules are read only after the check, or an update
      // that finished in the meantime would be overwritten.
      await rules.setSession(extension, updatedRules(rules.sessionOf(extension), change, true))
    },
    "declarativeNetRequest.isRegexSupported": async (_, asked: ReadonlyArray<AskedRegex>) =>
      (await regexProblems(asked)).map((reason) => (reason ? { isSupported: false, reason } : { isSupported: true })),
    "declarativeNetRequest.getEnabledRulesets": ({ extension }) => enabledSets(extension),
    "declarativeNetRequest.updateEnabledRulesets": async (
      { extension },
      change: { enableRulesetIds?: ReadonlyArray<string>; disableRulesetIds?: ReadonlyArray<string> },
    ) => {
      const { enableRulesetIds: on = [], disableRulesetIds: off = [] } = change
      checkSet(extension, [...on, ...off])
      const before = enabledSets(extension)
      // Disabling comes first, so an id in both lists ends up enabled. With a and b enabled,
      // disabling a while enabling a and c gives b, a, c. Then only c counts as added, and nothing
      // as removed.
      const after = [...new Set([...before.filter((id) => !off.includes(id)), ...on])]
      const added = after.filter((id) => !before.includes(id))
      if (after.length > LIMITS.sets)
        throw new Error("The number of enabled static rulesets exceeds the enabled ruleset count limit.")
      // Counting may have to read whole sets, so it is left out when none is added: taking sets
      // away can't raise the sum.
      if (added.length > 0 && (await countIn(extension, after)) > LIMITS.static)
        throw new Error("The set of enabled rulesets exceeds the rule count limit.")
      // Both limits hold by now, so a refused change leaves the enabled sets untouched.
      extension.kept.change({ rulesets: after })
      const removed = before.filter((id) => !after.includes(id))
      await Promise.all([
        ...added.map((id) => rules.apply(extension, id, true)),
        ...removed.map((id) => rules.apply(extension, id, false)),
      ])
    },
    "declarativeNetRequest.getAvailableStaticRuleCount": async ({ extension }) =>
      Math.max(0, LIMITS.static - (await countIn(extension, enabledSets(extension)))),
    "declarativeNetRequest.getDisabledRuleIds": ({ extension }, { rulesetId }: { rulesetId: string }) => {
      checkSet(extension, [rulesetId])
      return extension.kept.values.disabledRules[rulesetId] ?? []
    },
    "declarativeNetRequest.updateStaticRules": async (
      { extension },
      change: { rulesetId: string; disableRuleIds?: ReadonlyArray<number>; enableRuleIds?: ReadonlyArray<number> },
    ) => {
      const { rulesetId: set, disableRuleIds: off = [], enableRuleIds: on = [] } = change
      checkSet(extension, [set])
      const { disabledRules } = extension.kept.values
      // Here disabling wins, unlike with whole sets: if 1 and 2 are disabled, enabling 2 and 3
      // while disabling 2 leaves 1 and 2 disabled.
      const ids = [...new Set([...(disabledRules[set] ?? []).filter((id) => !on.includes(id)), ...off])]
      if (ids.length > LIMITS.unsafe)
        throw new Error("The number of disabled static rules exceeds the disabled rule count limit.")
      extension.kept.change({ disabledRules: { ...disabledRules, [set]: ids } })
      // For a set that isn't enabled the ids are only kept. An enabled one is applied again, so
      // that the change takes effect now.
      if (enabledSets(extension).includes(set)) await rules.apply(extension, set, true)
    },
    "declarativeNetRequest.setExtensionActionOptions": (
      { extension },
      options: { displayActionCountAsBadgeText?: boolean; tabUpdate?: { tabId: number; increment: number } },
    ) => {
      const { displayActionCountAsBadgeText: isShown, tabUpdate } = options
      const matched = matchedOf(extension)
      // This goes by the setting from before the call. One call therefore can't both turn the
      // count on and increment it.
      if (tabUpdate) {
        if (!extension.kept.values.countsBlocked)
          throw new Error("Cannot increment action count unless displaying action count as badge text.")
        const { page } = tabs.get(tabUpdate.tabId)
        matched.count(page.id, tabUpdate.increment)
        showCount(extension, page.id)
      }
      // A setting that was never made counts as false, so turning the count off then changes
      // nothing.
      if (isShown === undefined || isShown === (extension.kept.values.countsBlocked ?? false)) return
      extension.kept.change({ countsBlocked: isShown })
      // Pages that already have matches change at once instead of at their next match. Turning the
      // count off gives them an empty look.
      for (const page of matched.pages) extension.action.rule("Requests", page, isShown ? badgeOf(matched, page) : {})
      changed()
    },
    "declarativeNetRequest.getMatchedRules": (
      { extension },
      filter?: { tabId?: number; minTimeStamp?: number } | null,
    ) => {
      const { tabId, minTimeStamp = 0 } = filter ?? {}
      // No tab is looked up for -1, so asking for it takes the feedback permission, just like
      // asking without a tab. The `tabId` itself still goes to `since` as the filter.
      const tab = tabId === undefined || tabId === -1 ? undefined : tabs.get(tabId)
      if (!extension.has("declarativeNetRequestFeedback") && !(tab && extension.isCalledOn(tab.page.id, tab.page.here)))
        throw new Error(
          "The extension must have the declarativeNetRequestFeedback permission or have activeTab granted for the specified tab ID in order to call this function.",
        )
      return { rulesMatchedInfo: matchedOf(extension).since(minTimeStamp, tabId) }
    },
    "declarativeNetRequest.testMatchOutcome": ({ extension }, request: TestedRequest) => test(extension, request),
  }

  return {
    api,
    use: (extension: LoadedExtension) => rules.use(extension),
    drop: (extension: LoadedExtension) => rules.drop(extension),
    reach: (extension: LoadedExtension) => rules.reach(extension),
    /** What the extension's rules make of a request of its own. Nothing when that is nothing. */
    judgeOwn: async ({ nativeId }: LoadedExtension, request: Omit<OwnRequest, "partition" | "extension">) => {
      const found = await enforced.judgeOwn({ partition, extension: nativeId, ...request })
      return (
        found && {
          isBlocked: found.isBlocked,
          changesCookies: found.request.some(({ header }) => header.toLowerCase() === "cookie"),
          // A change to `Host`, for example, is left out while the others still apply. The changes
          // to the answer below aren't filtered.
          changeRequest: (headers: Headers) => changeHeaders(headers, found.request.filter(isChangeable)),
          changeAnswer: (headers: Headers) => changeHeaders(headers, found.answer, true),
        }
      )
    },
    close: () => {
      stopApplied()
      stopOpened()
    },
    /** The page shows something new. */
    forgetPage: (page: NativePage) => {
      for (const extension of all()) {
        const matched = matchedOf(extension)
        // The page has to be left before its badge is asked for, or the old count would be shown
        // again.
        matched.leave(page)
        if (matched.badge(page.id)) showCount(extension, page.id)
      }
    },
  }
}

export type JudgeOwn = ReturnType<typeof makeRules>["judgeOwn"]
