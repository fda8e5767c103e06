/*
 * Decides for a page whether an extension's toolbar button is enabled and which picture it has,
 * from the page rules kept with the extension. This runs when a tab's update brings a status, for
 * each extension that has such rules, and when the returned function is called, for one extension
 * on the listed pages. The result goes to the extension's action under the page's id, and then
 * `changed` is called. Failures are dropped, so one page can't stop the others.
 */
import { DRIVER_WORLD, runIsolated } from "@ferrune/platform"
import { isPlainSelector, type PageCondition } from "../api/page-rules.ts"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { AwakeTab } from "../gate/tabs.ts"
import type { WholePartition } from "../gate/whole-partition.ts"
import { matchesUrl, type UrlFilter } from "../shared/event.ts"
import { loadExpressions } from "./expressions.ts"

/** In a world of ours: the extension may have no part in the page. */
const hasElements = async ({ page }: AwakeTab, css: ReadonlyArray<string>): Promise<boolean> => {
  const frame = page.frame?.tree.main
  if (frame === undefined) return false
  // JSON makes the list a literal of the script, so quotes in a selector stay inside their string:
  // `a[rel="x"]` is sent as `["a[rel=\"x\"]"]`.
  const test = `${JSON.stringify(css)}.every((selector) => document.querySelector(selector) !== null)`
  return (await runIsolated(frame, DRIVER_WORLD, test)) === true
}

/** Everybody waits while the main process tries an expression. */
const isAt = async (filter: UrlFilter, url: string): Promise<boolean> => {
  // Only keys such as `urlMatches` hold expressions. Other filters are answered without loading
  // what runs them.
  if (!Object.keys(filter).some((name) => name.endsWith("Matches"))) return matchesUrl(filter, url)
  const makeExpression = await loadExpressions()
  return matchesUrl(filter, url, (source, text) => makeExpression(source, true).test(text))
}

/**
 * What the rules of `declarativeContent` make of an extension's toolbar button on each page. Selectors are looked for when a page
 * has loaded. The answer looks at all pages anew.
 */
export const followPageRules = (
  { tabs, all }: Pick<WholePartition, "tabs" | "all">,
  changed: () => void,
): ((extension: LoadedExtension) => void) => {
  // The page itself is asked last, once the cheaper tests have passed. Without `isBookmarked` the
  // pin state is compared with itself, so that part holds.
  const holds = async (tab: AwakeTab, { pageUrl, css = [], isBookmarked }: PageCondition): Promise<boolean> =>
    URL.canParse(tab.page.here) &&
    (pageUrl === undefined || (await isAt(pageUrl, tab.page.here))) &&
    (isBookmarked ?? tabs.placeOf(tab).isPinned) === tabs.placeOf(tab).isPinned &&
    (css.length === 0 || (css.every(isPlainSelector) && (await hasElements(tab, css))))

  const apply = async (extension: LoadedExtension, tab: AwakeTab): Promise<void> => {
    // One condition that holds is enough for a rule, and a rule without conditions gives no
    // actions. The order of the rules is kept, so the first picture among them wins.
    const met = await Promise.all(
      extension.kept.values.pageRules.map(async ({ conditions, actions }) =>
        (await Promise.all(conditions.map((one) => holds(tab, one)))).includes(true) ? actions : [],
      ),
    )
    const actions = met.flat()
    const isShown = actions.some(({ instanceType }) => /\.Show(Page)?Action$/.test(instanceType))
    const picture = actions.find((action) => action.picture)?.picture
    extension.action.rule("Pages", tab.page.id, {
      ...(isShown ? { isEnabled: true } : {}),
      ...(picture ? { icon: { picture } } : {}),
    })
    changed()
  }

  tabs.on("updated", ({ tab, change }) => {
    if (change.status === undefined) return
    for (const extension of all())
      if (extension.kept.values.pageRules.length > 0) void apply(extension, tab).catch(() => {})
  })

  return (extension) => {
    for (const { page } of tabs.listed) if (page) void apply(extension, tabs.ofPage(page)).catch(() => {})
  }
}
