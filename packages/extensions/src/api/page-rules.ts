/*
 * Keeps the `declarativeContent` rules of an extension in its kept values and hands the extension
 * to `apply` after a change. New rules pass the checks of actions and selectors first, so a bad
 * one throws before any of its batch is stored.
 */
import { randomUUID } from "node:crypto"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { UrlFilter } from "../shared/event.ts"
import type { ApiFunctions } from "./api.ts"

export interface PageCondition {
  readonly pageUrl?: UrlFilter
  readonly css?: ReadonlyArray<string>
  readonly isBookmarked?: boolean
}

/** What an extension's toolbar button does on pages that meet one of the conditions. */
export interface PageRule {
  readonly id: string
  readonly conditions: ReadonlyArray<PageCondition>
  readonly actions: ReadonlyArray<{ readonly instanceType: string; readonly picture?: string }>
}

const NAME = "(?:[\\w-]|[^\\0-\\x7f])+"
/**
 * A quoted value may hold no backslash, so escapes don't match.
 */
const VALUE = `(?:"[^"\\\\]*"|'[^'\\\\]*'|${NAME})`
/**
 * One compound: an optional type or star, then ids, classes, attribute tests and pseudo-classes
 * without arguments. `a.b[href]` splits into `a`, `.b` and `[href]`, while the space in `a b` and
 * the parenthesis in `:not(b)` fit nowhere. Every piece is optional, so the empty string matches
 * too and `isPlainSelector` has to rule it out.
 */
const COMPOUND = new RegExp(
  `^(?:\\*|${NAME})?(?:[#.]${NAME}|\\[${NAME}(?:[~|^$*]?=${VALUE})?( [is])?\\]|::?[a-z-]+)*$`,
  "u",
)

/** Any other selector can take long, and how long tells of the page. Chromium takes no other either. */
export const isPlainSelector = (selector: unknown): selector is string =>
  typeof selector === "string" && selector !== "" && COMPOUND.test(selector)

const checkSelectors = ({ conditions }: PageRule): void => {
  const wrong = conditions.flatMap(({ css = [] }) => css).find((selector) => !isPlainSelector(selector))
  if (wrong !== undefined) throw new Error(`Invalid CSS selector: ${wrong}`)
}

const checkActions = ({ actions }: PageRule): void => {
  if (actions.some(({ instanceType }) => instanceType.endsWith("RequestContentScript")))
    throw new Error("Rules can't run content scripts in this browser. Use the scripting API.")
}

/**
 * Null or no ids gives every rule, an empty list gives none.
 */
const named = ({ kept }: LoadedExtension, ids?: ReadonlyArray<string> | null) =>
  kept.values.pageRules.filter(({ id }) => ids?.includes(id) ?? true)

/** `declarativeContent`. Nobody waits until the rules hold: how long that takes would tell of the pages. */
export const pageRulesApi = (apply: (extension: LoadedExtension) => void): ApiFunctions => ({
  "declarativeContent.addRules": ({ extension }, wanted: ReadonlyArray<Partial<PageRule> & Omit<PageRule, "id">>) => {
    const added = wanted.map((rule) => ({ ...rule, id: rule.id ?? randomUUID() }))
    added.forEach(checkActions)
    added.forEach(checkSelectors)
    extension.kept.change({ pageRules: [...extension.kept.values.pageRules, ...added] })
    apply(extension)
    return added
  },
  "declarativeContent.removeRules": ({ extension }, ids?: ReadonlyArray<string> | null) => {
    const gone = named(extension, ids)
    // Rules are compared as objects, not by id, so both reads of `kept.values` must give the same
    // ones.
    extension.kept.change({ pageRules: extension.kept.values.pageRules.filter((rule) => !gone.includes(rule)) })
    apply(extension)
  },
  "declarativeContent.getRules": ({ extension }, ids?: ReadonlyArray<string> | null) => named(extension, ids),
})
