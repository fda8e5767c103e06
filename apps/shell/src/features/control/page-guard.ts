import { type ControlError, hostOf } from "@ferrune/control"
import type { Page } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import { type GuardSite, guardingRequests } from "../driving/guarded-requests.ts"

/** A page that tries again and again would ask without end. */
const REFUSED_FOR_MS = 60_000

interface DrivenPage {
  readonly page: Page
  readonly stop: () => void
}

/** Asks the user where the pages lead that agents drive: in the name of the request under way, else by itself. */
export const makePageGuard = (guardSite: GuardSite) => {
  const driven = new Map<TabId, DrivenPage>()
  /** How many requests ask for themselves. */
  const asking = new WeakMap<Page, number>()
  const count = (page: Page, change: 1 | -1) =>
    Effect.sync(() => void asking.set(page, (asking.get(page) ?? 0) + change))

  const guard = (page: Page): (() => void) => {
    const answers = new Map<string, Promise<boolean>>()
    const ask = (url: string) =>
      Effect.runPromise(Effect.match(guardSite(url), { onSuccess: () => true, onFailure: () => false }))
    const answerFor = (url: string): Promise<boolean> => {
      const host = hostOf(url)
      const answer = answers.get(host) ?? ask(url)
      if (!answers.has(host))
        void answer.then((isAllowed) => {
          if (!isAllowed) setTimeout(() => answers.delete(host), REFUSED_FOR_MS).unref()
        })
      answers.set(host, answer)
      return answer
    }
    const mayRequest = async (url: string, isByPage: boolean) =>
      !isByPage || hostOf(url) === hostOf(page.url()) || (asking.get(page) ?? 0) > 0 || answerFor(url)
    return page.guardRequests?.(mayRequest) ?? (() => {})
  }

  const end = (tab: TabId): void => {
    driven.get(tab)?.stop()
    driven.delete(tab)
  }

  return {
    /** For as long as agents drive the tab, which may get another page meanwhile. */
    begin: (tab: TabId, page: Page): void => {
      if (driven.get(tab)?.page === page) return
      end(tab)
      driven.set(tab, { page, stop: guard(page) })
    },
    end,
    during: <Value>(page: Page, work: Effect.Effect<Value, ControlError>, isAwaited = true) =>
      Effect.acquireUseRelease(
        count(page, 1),
        () => guardingRequests(page, guardSite, work, isAwaited),
        () => count(page, -1),
      ),
  }
}
