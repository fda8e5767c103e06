/*
 * Turns the text of an answer into a `Week`, or throws at the first value that breaks a rule.
 * `weekOfAnswer` checks the size and the schema, then each part goes through its own checker down
 * to the single fields. The checkers build new objects from the fields they know, so extra ones
 * are dropped. A part that is absent stays absent.
 */
import type { Week, WeekRoom, WeekTask } from "./week.ts"

type Fields = Readonly<Record<string, unknown>>

/**
 * The greatest number of milliseconds that a `Date` can hold.
 */
const LATEST_TIME = 8.64e15
const LONGEST_LIST = 50
const LONGEST_ANSWER = 64_000

const fieldsOf = (value: unknown): Fields => {
  if (typeof value !== "object" || value === null) throw new Error("Invalid response")
  return value as Fields
}

const checkText = (value: unknown, limit = 240): string => {
  if (typeof value !== "string" || value.length > limit) throw new Error("Invalid text")
  return value
}

const checkCount = (value: unknown, limit = 1_000_000_000): number => {
  // The safe integer test also refuses NaN, infinities and fractions.
  if (typeof value !== "number" || !Number.isSafeInteger(value) || value < 0 || value > limit)
    throw new Error("Invalid count")
  return value
}

const checkList = <Item extends { readonly id: string }>(
  value: unknown,
  check: (item: Fields) => Item,
): ReadonlyArray<Item> => {
  if (!Array.isArray(value) || value.length > LONGEST_LIST) throw new Error("Invalid list")
  const items = value.map((item) => check(fieldsOf(item)))
  // Compared without outer spaces, so `a` and `a ` count as duplicates and a blank one is refused;
  // the items keep their text as it came.
  const ids = new Set(items.map(({ id }) => id.trim()))
  if (ids.has("") || ids.size < items.length) throw new Error("Invalid identifier")
  return items
}

const checkEntry = ({ id, at, when }: Fields) => ({
  id: checkText(id, 128),
  at: checkCount(at, LATEST_TIME),
  when: checkText(when, 90),
})

const checkTask = (task: Fields): WeekTask => {
  const { late } = task
  if (typeof late !== "boolean") throw new Error("Invalid deadline")
  return { ...checkEntry(task), kind: checkText(task.kind, 64), subject: checkText(task.subject), late }
}

const checkRoom = (room: Fields): WeekRoom => ({
  ...checkEntry(room),
  title: checkText(room.title),
  unread: checkCount(room.unread),
})

const checkTotal = (count: number, listed: ReadonlyArray<unknown>): void => {
  // A total may exceed the list, which can be an extract: 60 with 50 rows passes, 3 with 4 rows
  // doesn't.
  if (count < listed.length) throw new Error("Inconsistent totals")
}

const checkTasks = (value: unknown) => {
  const tasks = fieldsOf(value)
  const count = checkCount(tasks.count)
  // The total is the limit here, so 2 late out of 1 is refused.
  const late = checkCount(tasks.late, count)
  const rows = checkList(tasks.rows, checkTask)
  checkTotal(count, rows)
  return { count, late, rows }
}

const checkUnread = (value: unknown) => {
  const unread = fieldsOf(value)
  const count = checkCount(unread.count)
  const rooms = checkList(unread.rooms, checkRoom)
  checkTotal(count, rooms)
  return { count, rooms }
}

/** Takes over what a week has and nothing else; throws when anything in it is not as it must be. */
const checkWeek = (value: unknown): Week => {
  const { tasks, unread } = fieldsOf(value)
  return {
    ...(tasks === undefined ? {} : { tasks: checkTasks(tasks) }),
    ...(unread === undefined ? {} : { unread: checkUnread(unread) }),
  }
}

export const weekOfAnswer = (text: string): Week => {
  // Measured in characters, and before parsing, so an oversized text costs no parse.
  if (text.length > LONGEST_ANSWER) throw new Error("Response too large")
  const { schema, week } = fieldsOf(JSON.parse(text))
  if (schema !== 1) throw new Error("Invalid response")
  return checkWeek(week)
}
