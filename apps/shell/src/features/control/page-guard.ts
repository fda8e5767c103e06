import { hostOf } from "@ferrune/control"
import type { RequestGuard } from "@ferrune/engine"
import { Effect } from "effect"
import type { GuardSite } from "../driving/guarded-requests.ts"

/** A page that tries again and again would ask without end, and one that is sent on more than once. */
const ANSWER_HOLDS_MS = 60_000

export type PageGuard = ReturnType<typeof makePageGuard>

/** Asks the user where pages lead that agents have left to themselves. */
export const makePageGuard = (guardSite: GuardSite) => {
  let answers = new WeakMap<object, Map<string, Promise<boolean>>>()

  const ask = async (known: Map<string, unknown>, url: string): Promise<boolean> => {
    const isAllowed = await Effect.runPromise(
      Effect.match(guardSite(url), { onSuccess: () => true, onFailure: () => false }),
    )
    setTimeout(() => known.delete(hostOf(url)), ANSWER_HOLDS_MS).unref()
    return isAllowed
  }

  const mayRequest: RequestGuard = async (url, from, doing) => {
    const host = hostOf(url)
    if (host === hostOf(from)) return true
    const known = answers.get(doing) ?? new Map<string, Promise<boolean>>()
    answers.set(doing, known)
    const answer = known.get(host) ?? ask(known, url)
    known.set(host, answer)
    return answer
  }

  const forget = () => {
    answers = new WeakMap()
  }

  return { mayRequest, forget }
}
