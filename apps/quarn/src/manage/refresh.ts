/*
 * Asks for the week and turns whatever happens into a week with a status text. Refusals, faults,
 * unreadable answers and delays all give an empty week, so the caller needs no error handling.
 */
import { command } from "@ferrune/interface/runtime"
import { weekOfAnswer } from "./check-week.ts"
import { demoAnswer } from "./demo-week.ts"
import type { Week } from "./week.ts"

const PATIENCE_MILLIS = 6000

export type Refreshed = { readonly week: Week; readonly status: string }

const failed = (status: string): Refreshed => ({ week: {}, status })
const UNAVAILABLE = "Serveur de démo indisponible"

const read = async (answer: Response): Promise<Refreshed> => {
  if (answer.status === 401 || answer.status === 403) return failed("Accès refusé")
  if (!answer.ok) return failed(UNAVAILABLE)
  return { week: weekOfAnswer(await answer.text()), status: "Démo synchronisée" }
}

/** Answers in any case, and in time. */
export const refreshedBy = async (ask: () => Response | Promise<Response>): Promise<Refreshed> => {
  const { promise: late, reject } = Promise.withResolvers<never>()
  const timer = setTimeout(reject, PATIENCE_MILLIS, new Error("The server took too long"))
  try {
    // The limit covers reading the body as well as waiting for the response. What loses the race
    // isn't cancelled; its result is just ignored.
    return await Promise.race([Promise.resolve(ask()).then(read), late])
  } catch (cause) {
    console.warn("The week could not be refreshed", cause)
    return failed(UNAVAILABLE)
  } finally {
    // Otherwise the timer would stay pending after a quick answer.
    clearTimeout(timer)
  }
}

/** The number tells which press of the button asked. */
export const Refresh = command("manage/Refresh", {
  run: (_: { readonly number: number }) => refreshedBy(demoAnswer),
})
