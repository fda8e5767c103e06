import type { Week, WeekRoom, WeekTasks, WeekUnread } from "./week.ts"

export const TASKS = "/manage/crm/sales/tasks"
export const UNREAD = "/manage/chat?view=unread"
export const routeOfRoom = ({ id }: WeekRoom): string => `/manage/chat?room=${encodeURIComponent(id)}`

export type Place =
  | { readonly _tag: "Tasks"; readonly tasks: WeekTasks }
  | { readonly _tag: "Unread"; readonly unread: WeekUnread }
  | { readonly _tag: "Room"; readonly room: WeekRoom }

/** What a route shows of this week; nothing when it isn't there, and then the page stays at home. */
export const placeOf = (route: string, { tasks, unread }: Week): Place | undefined => {
  if (route === TASKS && tasks !== undefined) return { _tag: "Tasks", tasks }
  if (route === UNREAD && unread !== undefined) return { _tag: "Unread", unread }
  const room = unread?.rooms.find((room) => routeOfRoom(room) === route)
  return room && { _tag: "Room", room }
}
