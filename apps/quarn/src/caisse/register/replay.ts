import type { Till } from "../till.ts"
import { refreshPill } from "./connection-pill.ts"
import type { makeInOrder } from "./in-order.ts"
import { type OfflineQueue, type OfflineQueueEntry, subjectOf } from "./offline-queue.ts"
import { type RegisterAnswer, type RegisterClient, RegisterFailure } from "./register-client.ts"

const QUEUE_BACKOFF_START_MS = 1500
const QUEUE_BACKOFF_MAX_MS = 30_000

type Options = Pick<RegisterClient, "call" | "absorb" | "poll" | "setOnline"> & {
  readonly till: () => Till
  readonly queue: OfflineQueue
  readonly inOrder: ReturnType<typeof makeInOrder>
  readonly changed: (ticketId: string | undefined) => void
}

type Outcome = "taken" | "refused" | "failed"

const outcomeOf = ({ status, j }: RegisterAnswer): Outcome => {
  if (status < 400 && j.ok === true) return "taken"
  return status === 403 || status === 409 ? "refused" : "failed"
}

/** Sends the queue in order, one operation after the other. */
export const makeReplay = ({ till, queue, call, inOrder, changed, absorb, poll, setOnline }: Options) => {
  let running = false
  let backoff = QUEUE_BACKOFF_START_MS
  let planned = false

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
    queue.remove(entry.id)
    changed(ticketId)
    if (ticketId === undefined || queue.entries.some(({ payload }) => subjectOf(payload) === ticketId)) return
    const { ownTickets, saves } = till().state
    if (!saves.has(ticketId)) ownTickets.delete(ticketId)
  }

  const replayEntry = async (entry: OfflineQueueEntry): Promise<Outcome> => {
    try {
      const answer = await inOrder(subjectOf(entry.payload), async () =>
        queue.entries.includes(entry) ? call(entry.op, entry.payload) : null,
      )
      // Something newer of the same ticket went first.
      if (answer === null) return "taken"
      const outcome = outcomeOf(answer)
      if (outcome !== "taken") return outcome
      taken(entry)
      absorb(answer.j)
      refreshPill(till())
      return outcome
    } catch (error) {
      return error instanceof RegisterFailure && error.reason === "auth" ? "refused" : "failed"
    }
  }

  const ending: Readonly<Record<Outcome, () => void>> = {
    taken: () => {
      backoff = QUEUE_BACKOFF_START_MS
      setOnline(true)
      void poll().then(() => till().render())
    },
    refused: () => {
      till().toast(
        "Les opérations en attente sont conservées. Vérifiez le contexte et les droits de cette caisse.",
        "error",
      )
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
    if (running || queue.entries.length === 0) return
    running = true
    refreshPill(till())
    let outcome: Outcome = "taken"
    // Entries may be added or superseded while one is on its way.
    for (let [entry] = queue.entries; entry !== undefined && outcome === "taken"; [entry] = queue.entries) {
      outcome = await replayEntry(entry)
    }
    running = false
    ending[outcome]()
  }

  return { run, schedule, running: () => running }
}
