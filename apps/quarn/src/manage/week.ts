/**
 * Defines what a week holds and puts it into French words. Tasks and rooms each come with a total,
 * and the texts are made from the totals, not from the listed rows. `filteredWeek` returns a
 * narrowed week, and the summary, the routes and the panels work on that result.
 */
export type WeekTask = {
  readonly id: string
  /**
   * Milliseconds since the epoch; `when` is the text shown for it.
   */
  readonly at: number
  readonly when: string
  readonly kind: string
  readonly subject: string
  readonly late: boolean
}
export type WeekTasks = { readonly count: number; readonly late: number; readonly rows: ReadonlyArray<WeekTask> }

export type WeekRoom = {
  readonly id: string
  readonly at: number
  readonly when: string
  readonly title: string
  readonly unread: number
}
export type WeekUnread = { readonly count: number; readonly rooms: ReadonlyArray<WeekRoom> }

/** A part is missing when the user may not see it. */
export type Week = { readonly tasks?: WeekTasks; readonly unread?: WeekUnread }

/**
 * A space goes before each group of three digits counted from the end: 1234567 becomes `1 234
 * 567`. `\B` keeps 999 from getting one in front.
 */
export const formatCount = (count: number): string =>
  Number.isFinite(count) ? String(Math.round(count)).replace(/\B(?=(\d{3})+$)/g, " ") : "-"

/**
 * 0 and 1 take the singular, as French does.
 */
export const countLabel = (count: number, singular: string, plural: string): string =>
  `${formatCount(count)} ${count > 1 ? plural : singular}`

const tasksSummary = ({ count, late }: WeekTasks): string => {
  if (count === 0) return "Aucune tâche à rendre cette semaine"
  const due = countLabel(count, "tâche à rendre cette semaine", "tâches à rendre cette semaine")
  return late === 0 ? due : `${due}, dont ${formatCount(late)} en retard`
}

const unreadSummary = ({ count }: WeekUnread): string =>
  count === 0 ? "aucun message non lu" : countLabel(count, "message non lu", "messages non lus")

/**
 * A missing part is left out along with its separator; with both missing the text is empty.
 */
export const weekSummary = ({ tasks, unread }: Week): string =>
  [tasks && tasksSummary(tasks), unread && unreadSummary(unread)].filter((part) => part !== undefined).join(" · ")

export const FILTERS = ["Tout", "Tâches", "Messages", "À jour"] as const
export type Filter = (typeof FILTERS)[number]

const NO_TASKS: WeekTasks = { count: 0, late: 0, rows: [] }
const NO_UNREAD: WeekUnread = { count: 0, rooms: [] }

/**
 * `À jour` sets the parts to zero but never adds one: a part missing from the week stays missing
 * under every filter.
 */
export const filteredWeek = ({ tasks, unread }: Week, filter: Filter): Week => ({
  ...(tasks && filter !== "Messages" ? { tasks: filter === "À jour" ? NO_TASKS : tasks } : {}),
  ...(unread && filter !== "Tâches" ? { unread: filter === "À jour" ? NO_UNREAD : unread } : {}),
})
