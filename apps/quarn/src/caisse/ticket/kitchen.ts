/*
 * Marks lines as sent and saves their ticket, which is how the kitchen gets them. Both exported
 * senders pick lines that wait, from the whole ticket or from one course, and pass them to `send`,
 * which takes the marks back if the register refuses.
 */
import type { Course } from "../records/catalogue.ts"
import type { Line } from "../records/ticket.ts"
import { counted } from "../rules/text.ts"
import type { Till } from "../till.ts"
import { keepTicket, persistTicket } from "./save-ticket.ts"

export const COURSES: ReadonlyArray<readonly [course: Course, heading: string]> = [
  ["starter", "Entrées"],
  ["main", "Plats"],
  ["dessert", "Desserts"],
  ["drink", "Boissons"],
]

/**
 * A line on hold stays out, even when the whole ticket is sent.
 */
export const waitsForKitchen = ({ sent, hold }: Line): boolean => !sent && !hold

const mark = (lines: ReadonlyArray<Line>, sentAt: string | null): void => {
  for (const line of lines) {
    line.sent = sentAt !== null
    line.sentAt = sentAt
  }
}

const send = async (till: Till, lines: ReadonlyArray<Line>, success: string): Promise<void> => {
  if (lines.length === 0) {
    till.toast("Rien à envoyer")
    return
  }
  // Read before the wait: by the time the answer comes, another ticket may be the current one.
  const { ticket } = till.state
  // Marked before saving, so that the save carries the marks.
  mark(lines, new Date().toISOString())
  const saving = persistTicket(till, true)
  till.render()
  const { status, offline } = await saving
  // The kitchen never saw them: the refusal was told already.
  if (status >= 400) {
    // Lines without the mark wait again, so the next attempt picks them up.
    mark(lines, null)
    if (ticket !== null) keepTicket(till, ticket)
    till.render()
  } else if (offline) till.toast("Hors ligne : la cuisine les recevra au retour de la connexion")
  // Otherwise the ticket was sold meanwhile, which was told.
  else if (status > 0) till.toast(success, "success")
}

export const sendToKitchen = (till: Till): Promise<void> => {
  const lines = till.state.ticket?.lines.filter(waitsForKitchen) ?? []
  return send(till, lines, `${counted(lines.length, "article envoyé", "articles envoyés")} en cuisine`)
}

export const sendCourseToKitchen = (till: Till, course: string): Promise<void> => {
  const lines = till.state.ticket?.lines.filter((line) => line.course === course && waitsForKitchen(line)) ?? []
  const heading = COURSES.find(([id]) => id === course)?.[1] ?? ""
  // Three waiting mains are told as "3 · Plats en cuisine".
  return send(till, lines, `${lines.length} · ${heading} en cuisine`)
}
