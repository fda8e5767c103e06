import { randomUUID } from "node:crypto"
import { AS_VALUE, driverWorld, resultOf, runOn } from "@ferrune/platform"
import type { LoadedExtension } from "../loaded-extension.ts"
import type { PartitionContext } from "../partition-context.ts"
import { matchesUrl, type UrlFilter } from "../shared/event.ts"
import type { AwakeTab } from "../tabs.ts"
import type { ApiFunctions } from "./api.ts"

interface PageCondition {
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

const checkActions = ({ actions }: PageRule): void => {
  if (actions.some(({ instanceType }) => instanceType.endsWith("RequestContentScript")))
    throw new Error("Rules can't run content scripts in this browser. Use the scripting API.")
}

/** `declarativeContent`. Selectors are looked for when a page has loaded. */
export const makePageRules = ({ tabs, all }: PartitionContext, changed: () => void): ApiFunctions => {
  /** In a world of ours: the extension may have no part in the page. */
  const hasElements = async ({ page }: AwakeTab, css: ReadonlyArray<string>): Promise<boolean> => {
    const frame = page.frame?.tree.main
    if (frame === undefined) return false
    const test = `return ${JSON.stringify(css)}.every((selector) => document.querySelector(selector) !== null)`
    return resultOf(await runOn(await driverWorld(frame), test, AS_VALUE)).value === true
  }

  const holds = async (tab: AwakeTab, condition: PageCondition): Promise<boolean> => {
    const { pageUrl, css = [], isBookmarked } = condition
    return (
      URL.canParse(tab.page.url) &&
      (pageUrl === undefined || matchesUrl(pageUrl, tab.page.url)) &&
      (isBookmarked ?? tabs.placeOf(tab).isPinned) === tabs.placeOf(tab).isPinned &&
      (css.length === 0 || (await hasElements(tab, css)))
    )
  }

  const apply = async (extension: LoadedExtension, tab: AwakeTab): Promise<void> => {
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

  /** The extension isn't told when: how long it takes tells of the pages too. */
  const applyAll = (extension: LoadedExtension): void => {
    for (const { page } of tabs.listed) if (page) void apply(extension, tabs.ofPage(page)).catch(() => {})
  }

  tabs.on("updated", ({ tab, change }) => {
    if (change.status === undefined) return
    for (const extension of all())
      if (extension.kept.values.pageRules.length > 0) void apply(extension, tab).catch(() => {})
  })

  const named = ({ kept }: LoadedExtension, ids?: ReadonlyArray<string> | null) =>
    kept.values.pageRules.filter(({ id }) => ids?.includes(id) ?? true)
  return {
    "declarativeContent.addRules": ({ extension }, rules: ReadonlyArray<PageRule>) => {
      rules.forEach(checkActions)
      const added = rules.map((rule) => ({ ...rule, id: rule.id ?? randomUUID() }))
      extension.kept.change({ pageRules: [...extension.kept.values.pageRules, ...added] })
      applyAll(extension)
      return added
    },
    "declarativeContent.removeRules": ({ extension }, ids?: ReadonlyArray<string> | null) => {
      const gone = named(extension, ids)
      extension.kept.change({ pageRules: extension.kept.values.pageRules.filter((rule) => !gone.includes(rule)) })
      applyAll(extension)
    },
    "declarativeContent.getRules": ({ extension }, ids?: ReadonlyArray<string> | null) => named(extension, ids),
  }
}
