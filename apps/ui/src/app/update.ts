/*
 * Merges the rule tables of the app's areas into one, and passes each message with the current
 * model to the rule filed under its tag.
 */
import type { Next } from "@ferrune/interface/runtime"
import { addressBarRules } from "./address-bar/update.ts"
import { changedBrowserState } from "./changed-state.ts"
import { dragRules } from "./drag/update.ts"
import type { Message } from "./message.ts"
import type { Model } from "./model.ts"
import { pagesRules } from "./pages/update.ts"
import type { Rules } from "./rules.ts"
import { sidebarRules } from "./sidebar/update.ts"
import { tabsRules } from "./tabs/update.ts"

/**
 * Later spreads win, so a tag that appears in two tables would silently lose its earlier rule.
 */
const rules: Rules<Message> = {
  ChangedBrowserState: changedBrowserState,
  ...addressBarRules,
  ...dragRules,
  ...pagesRules,
  ...sidebarRules,
  ...tabsRules,
}

type Rule = (model: Model, message: Message) => Next<Model, Message>

// The table holds for each tag the rule of that very message.
export const update: Rule = (model, message) => (rules[message._tag] as Rule)(model, message)
