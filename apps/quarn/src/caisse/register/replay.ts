import type { Till } from "../till.ts"
import { refreshPill } from "./connection-pill.ts"
import type { makeInOrder } from "./in-order.ts"
import { type OfflineQueue, type OfflineQueueEntry, subjectOf } from "./offline-queue.ts"
import { type RegisterAnswer, type RegisterClient, RegisterFailure } from "./register-client.ts"

const QUEUE_BACKOFF_START_MS = 1500
const QUEUE_BACKOFF_MAX_MS = 30_000

type Options = Pick<RegisterClient, "absorb" | "poll" | "setOnline"> & {
  readonly till: () => Till
  readonly queue: OfflineQueue
  readonly deliver: (entry: OfflineQueueEntry) => Promise<RegisterAnswer | null>
  readonly inOrder: ReturnType<typeof makeInOrder>
  readonly isInHand: (entry: OfflineQueueEntry) => boolean
}

/** `stopped`: somebody has to see to it. */
type Outcome = "taken" | "refused" | "failed" | "stopped"

export const isTaken = ({ status, j }: RegisterAnswer): boolean => status < 400 && j.ok === true

const outcomeOf = (answer: RegisterAnswer): Outcome => {
  if (isTaken(answer)) return "taken"
  const { status, j } = answer
  return status === 403 || status === 409 || (status >= 400 && status < 500 && j.error) ? "refused" : "failed"
}

/** The register is there and takes nothing: somebody has to see to it. */
export const tellKept = ({ toast }: Till): void =>
  toast("Les opérations en attente sont conservées. Vérifiez le contexte et les droits de cette caisse.", "error")

/** What a refusal concerns: a ticket, or a table that is reserved. */
const aboutOf = ({ payload }: OfflineQueueEntry): unknown => subjectOf(payload) ?? payload.tableId

/** What a refusal holds up: itself, since a ticket's next entry may say otherwise, and what else is to be of a reservation. */
const heldBy = ({ id, payload }: OfflineQueueEntry): unknown => payload.tableId ?? id

/** Sends the queue in order, one operation after the other. */
export const makeReplay = ({ till, queue, deliver, inOrder, isInHand, absorb, poll, setOnline }: Options) => {
  let running = false
  let backoff = QUEUE_BACKOFF_START_MS
  let planned = false
  /** Whose refusal the user knows of. */
  const told = new Set<unknown>()

  const schedule = (millis = backoff): void => {
    if (planned) return
    planned = true
    till().environment.setTimeout(() => {
      planned = false
      void run()
    }, millis)
  }

  /** Nothing else is to be heard of a ticket whose last change the register has taken now. */
  const taken = (entry: OfflineQueueEntry): void => {
    const ticketId = subjectOf(entry.payload)
    told.delete(aboutOf(entry))
    if (ticketId === undefined || queue.entries.some(({ payload }) => subjectOf(payload) === ticketId)) return
    const { ownTickets, saves } = till().state
    if (!saves.isUnderWay(ticketId)) ownTickets.delete(ticketId)
  }

  const replayEntry = async (entry: OfflineQueueEntry): Promise<Outcome> => {
    try {
      const answer = await inOrder(subjectOf(entry.payload), async () => (queue.has(entry) ? deliver(entry) : null))
      // Something newer of the same ticket went first.
      if (answer === null) return "taken"
      const outcome = outcomeOf(answer)
      if (outcome !== "taken") return outcome
      taken(entry)
      absorb(answer.j)
      refreshPill(till())
      return outcome
    } catch (error) {
      return error instanceof RegisterFailure && error.reason === "auth" ? "stopped" : "failed"
    }
  }

  const ending: Readonly<Record<Outcome, () => void>> = {
    taken: () => {
      backoff = QUEUE_BACKOFF_START_MS
      setOnline(true)
      void poll().then(() => till().render())
    },
    refused: () => refreshPill(till()),
    stopped: () => {
      tellKept(till())
      refreshPill(till())
    },
    failed: () => {
      setOnline(false)
      till().render()
      backoff = Math.min(backoff * 2, QUEUE_BACKOFF_MAX_MS)
      schedule()
    },
  }

  const run = async (): Promise<void> => {
    const refused = new Map<unknown, unknown>()
    const next = () => queue.entries.find((entry) => !refused.has(heldBy(entry)) && !isInHand(entry))
    if (running || next() === undefined) return
    running = true
    refreshPill(till())
    let ended: Outcome = "taken"
    // Entries may be added or superseded while one is on its way.
    for (let entry = next(); entry !== undefined && ended === "taken"; entry = next()) {
      const outcome = await replayEntry(entry)
      if (outcome === "refused") refused.set(heldBy(entry), aboutOf(entry))
      else ended = outcome
    }
    if (ended === "taken" && refused.size > 0)
      ended = [...refused.values()].every((about) => told.has(about)) ? "refused" : "stopped"
    running = false
    ending[ended]()
  }

  return {
    run,
    schedule,
    running: () => running,
    told: (entry: OfflineQueueEntry) => void told.add(aboutOf(entry)),
  }
}

export type Replay = ReturnType<typeof makeReplay>
