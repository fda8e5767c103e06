/*
 * Holds the invented week that the page starts with, and builds the answer that a refresh reads.
 * Both must satisfy the same checks as any answer: totals not below the lists, and identifiers
 * that differ.
 */
import type { Week, WeekRoom, WeekTask } from "./week.ts"

/**
 * `Date.UTC` counts months from 0, so 11 is December.
 */
const task = (id: string, day: number, when: string, kind: string, subject: string): WeekTask => ({
  id,
  at: Date.UTC(2026, 11, day, 9),
  when,
  kind,
  subject,
  late: when === "Hier",
})

const room = (id: string, title: string, unread: number, when: string): WeekRoom => {
  // `09:45` gives 9 and 45. `Hier` gives a single NaN and no minute, which selects the fixed time
  // on the day before.
  const [hour, minute] = when.split(":").map(Number)
  const at = minute === undefined ? Date.UTC(2026, 11, 14, 17) : Date.UTC(2026, 11, 15, hour, minute)
  return { id, at, when, title, unread }
}

export const DEMO_WEEK: Required<Week> = {
  tasks: {
    count: 4,
    late: 1,
    rows: [
      task("a", 14, "Hier", "Devis", "Valider les maquettes"),
      task("b", 15, "Aujourd’hui", "Projet", "Préparer le lancement"),
      task("c", 16, "Demain", "Suivi", "Relire la proposition"),
      task("d", 17, "Jeudi", "Projet", "Planifier la livraison"),
    ],
  },
  unread: {
    count: 7,
    rooms: [
      room("equipe", "Équipe produit", 3, "09:45"),
      room("studio", "Studio graphique", 2, "09:12"),
      room("ventes", "Suivi des ventes", 1, "08:54"),
      room("projet", "Projet de lancement", 1, "Hier"),
    ],
  },
}

/** What a server would answer to whom asks for the week again: two messages more. */
export const demoAnswer = (): Response => {
  const rooms = DEMO_WEEK.unread.rooms.map((room, at) => (at === 0 ? { ...room, unread: 5 } : room))
  // The total is written by hand and must follow the rooms: 5 + 2 + 1 + 1 = 9.
  return Response.json({ schema: 1, week: { tasks: DEMO_WEEK.tasks, unread: { count: 9, rooms } } })
}
