/*
 * Works out which background tabs should sleep, freeze or resume, from the machine's memory and
 * the user's saver setting. `planTabLifecycle` takes its limits from `lifecyclePolicy`, drops the
 * pages that must be left alone and walks the rest in `sleepOrder`. Nothing here touches a tab:
 * the plan holds only ids, and the caller has to carry it out.
 */
import type { SystemMemory } from "@ferrune/engine"
import { DEFAULT_MEMORY_SAVER, type MemorySaver, type TabId } from "@ferrune/protocol"

const MINUTE_MS = 60_000
const MIB = 1024 ** 2
const GIB = 1024 ** 3
const UNMEASURED = 80 * MIB
const ASSUMED_TOTAL = 8 * GIB

export interface LifecycleCandidate {
  readonly id: TabId
  readonly state: "Active" | "Frozen" | "Background" | "Sleeping"
  readonly lastShown: number
  readonly busy: boolean
  readonly canFreeze: boolean
  /** Bytes; absent for a page that was not measured. */
  readonly memory?: number | undefined
}

interface LifecyclePolicy {
  /** The most live pages wanted. */
  readonly budget: number
  /** A page is left alone until it has been out of view for so long. */
  readonly grace: number
  /** Out of view for so long, a page sleeps whatever the budget. */
  readonly idle: number
  /** The most pages slept or frozen at once. */
  readonly limit: number
}

interface LifecyclePlan {
  readonly sleep: ReadonlyArray<TabId>
  readonly freeze: ReadonlyArray<TabId>
  readonly resume: ReadonlyArray<TabId>
}

/**
 * An unknown total counts as 8 GiB and unknown available memory as endless headroom, so a missing
 * reading never looks like a shortage. The -1 marks "unknown", because 0 is a real reading.
 */
const readingOf = (memory: SystemMemory | undefined) => {
  const usable = memory !== undefined && Number.isFinite(memory.total) && memory.total > 0
  const available = usable ? (memory.available ?? -1) : -1
  return {
    total: usable ? memory.total : ASSUMED_TOTAL,
    headroom: available >= 0 ? available : Number.POSITIVE_INFINITY,
  }
}

/**
 * In minutes, which `policy` turns into milliseconds.
 */
const balancedIdle = (total: number) => {
  if (total <= 4 * GIB) return 30
  return total >= 16 * GIB ? 120 : 60
}

const policy = (budget: number, grace: number, idle: number, limit: number): LifecyclePolicy => ({
  budget,
  grace: grace * MINUTE_MS,
  idle: idle * MINUTE_MS,
  limit,
})

/** Then even a saver that is off helps the machine. */
export const isShortOfMemory = (memory: SystemMemory | undefined): boolean => {
  const { total, headroom } = readingOf(memory)
  // With 8 GiB in total the line is 0.96 GiB; the cap of 2 GiB takes over from about 16.7 GiB.
  return headroom <= Math.min(2 * GIB, 0.12 * total)
}

export const lifecyclePolicy = (
  memory: SystemMemory | undefined,
  saver: MemorySaver = DEFAULT_MEMORY_SAVER,
): LifecyclePolicy => {
  const { total, headroom } = readingOf(memory)
  // One and a half pages per GiB, held between 6 and 48: 8 GiB gives 12, 4 GiB gives 6, 32 GiB
  // gives 48.
  const budget = Math.min(48, Math.max(6, Math.round((1.5 * total) / GIB)))
  // Must be asked before the milder shortage, which is true here as well. With 8 GiB and 0.3 GiB
  // left, the budget falls from 12 to 3.
  if (headroom <= Math.min(GIB, 0.05 * total)) return policy(Math.max(2, Math.floor(budget / 4)), 1, 5, 6)
  if (isShortOfMemory(memory)) return policy(Math.floor(budget / 2), 2, 20, 4)
  switch (saver) {
    case "Off":
      return policy(Number.POSITIVE_INFINITY, 5, Number.POSITIVE_INFINITY, 2)
    case "Balanced":
      return policy(budget, 5, balancedIdle(total), 2)
    case "Maximum":
      return policy(Math.max(4, Math.floor(budget / 2)), 2, 30, 4)
  }
}

/** Out of view the longest and holding the most memory comes first. */
export const sleepOrder = (candidates: ReadonlyArray<LifecycleCandidate>): ReadonlyArray<LifecycleCandidate> => {
  const memoryOf = ({ memory = UNMEASURED }: LifecycleCandidate) => memory
  // The sum of two ranks, where the lowest goes first. If A was shown before B but holds less
  // memory, both score 1, and the older `lastShown` puts A first.
  const score = (one: LifecycleCandidate) =>
    candidates.filter((other) => other.lastShown < one.lastShown).length +
    candidates.filter((other) => memoryOf(other) > memoryOf(one)).length
  const scores = new Map(candidates.map((one) => [one, score(one)]))
  const scoreOf = (one: LifecycleCandidate) => scores.get(one) ?? 0
  return candidates.toSorted((a, b) => scoreOf(a) - scoreOf(b) || a.lastShown - b.lastShown)
}

export const planTabLifecycle = (
  candidates: ReadonlyArray<LifecycleCandidate>,
  now: number,
  memory?: SystemMemory,
  saver?: MemorySaver,
): LifecyclePlan => {
  const { budget, grace, idle, limit } = lifecyclePolicy(memory, saver)
  const alive = candidates.filter(({ state }) => state !== "Sleeping")
  const unseen = alive.filter(({ state }) => state !== "Active")
  const eligible = unseen.filter(({ busy, lastShown }) => !busy && now - lastShown >= grace)

  const sleep: Array<TabId> = []
  const freeze: Array<TabId> = []
  for (const { id, state, lastShown, canFreeze } of sleepOrder(eligible)) {
    if (sleep.length + freeze.length >= limit) break
    // The count falls with each page put to sleep, and active or busy pages weigh on the budget
    // too. With 13 alive and a budget of 12, the first one sleeps; the next is only frozen, unless
    // it has passed `idle`.
    if (alive.length - sleep.length > budget || now - lastShown >= idle) sleep.push(id)
    else if (state === "Background" && canFreeze) freeze.push(id)
  }
  // Busy pages are never eligible above, so no id is both resumed and slept. Resuming doesn't
  // count towards `limit`.
  const resume = unseen.filter(({ state, busy }) => state === "Frozen" && busy).map(({ id }) => id)
  return { sleep, freeze, resume }
}
