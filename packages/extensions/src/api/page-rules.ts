import { randomUUID } from "node:crypto"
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
export const makePageRules = ({ tabs, worlds, all }: PartitionContext, changed: () => void): ApiFunctions => {
  const shown = new WeakMap<LoadedExtension, Set<number>>()

  const hasElements = async (extension: LoadedExtension, { page }: AwakeTab, css: ReadonlyArray<string>) => {
    const world = page.frame && (await worlds.enter(extension, page, page.frame.tree.main))
    const test = `${JSON.stringify(css)}.every((selector) => document.querySelector(selector) !== null)`
    return world !== undefined && (await worlds.run(world, test)) === true
  }

  const holds = async (extension: LoadedExtension, tab: AwakeTab, condition: PageCondition): Promise<boolean> => {
    const { pageUrl, css = [], isBookmarked } = condition
    return (
      URL.canParse(tab.page.url) &&
      (pageUrl === undefined || matchesUrl(pageUrl, tab.page.url)) &&
      (isBookmarked ?? tabs.placeOf(tab).isPinned) === tabs.placeOf(tab).isPinned &&
      (css.length === 0 || (await hasElements(extension, tab, css)))
    )
  }

  const apply = async (extension: LoadedExtension, tab: AwakeTab): Promise<void> => {
    const { id } = tab.page
    const known = shown.get(extension) ?? new Set<number>()
    shown.set(extension, known)
    const met = await Promise.all(
      extension.kept.values.pageRules.map(async ({ conditions, actions }) =>
        (await Promise.all(conditions.map((one) => holds(extension, tab, one)))).includes(true) ? actions : [],
      ),
    )
    const actions = met.flat()
    const isShown = actions.some(({ instanceType }) => /\.Show(Page)?Action$/.test(instanceType))
    const picture = actions.find((action) => action.picture)?.picture
    if (isShown) extension.action.change(id, { isEnabled: true })
    else if (known.has(id)) extension.action.change(id, { isEnabled: extension.action.on().isEnabled ?? true })
    if (picture) extension.action.change(id, { icon: { picture } })
    if (isShown || picture || known.has(id)) changed()
    if (isShown) known.add(id)
    else known.delete(id)
  }

  const applyAll = (extension: LoadedExtension) =>
    Promise.all(tabs.listed.flatMap(({ page }) => (page ? apply(extension, tabs.ofPage(page)) : [])))

  tabs.on("updated", ({ tab, change }) => {
    if (change.status === undefined) return
    for (const extension of all())
      if (extension.kept.values.pageRules.length > 0) void apply(extension, tab).catch(() => {})
  })

  const named = ({ kept }: LoadedExtension, ids?: ReadonlyArray<string> | null) =>
    kept.values.pageRules.filter(({ id }) => ids?.includes(id) ?? true)
  return {
    "declarativeContent.addRules": async ({ extension }, rules: ReadonlyArray<PageRule>) => {
      rules.forEach(checkActions)
      const added = rules.map((rule) => ({ ...rule, id: rule.id ?? randomUUID() }))
      extension.kept.change({ pageRules: [...extension.kept.values.pageRules, ...added] })
      await applyAll(extension)
      return added
    },
    "declarativeContent.removeRules": async ({ extension }, ids?: ReadonlyArray<string> | null) => {
      const gone = named(extension, ids)
      extension.kept.change({ pageRules: extension.kept.values.pageRules.filter((rule) => !gone.includes(rule)) })
      await applyAll(extension)
    },
    "declarativeContent.getRules": ({ extension }, ids?: ReadonlyArray<string> | null) => named(extension, ids),
  }
}
