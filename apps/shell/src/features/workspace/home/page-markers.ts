import { siteKey } from "../site-key.ts"

const LONGEST = 85
const MOST_SPACES = 18
const MOST_MEETINGS = 4
const UNSEEN = /[\u0000-\u001f\u007f-\u009f\u202a-\u202e\u2066-\u2069]/g

export interface Space {
  /** The workspace key. */
  readonly key: string
  readonly name: string
  readonly host: string
}

/** A text of a page's markup in one short line, with the few characters that its writer must escape. */
export const pageText = (text: string): string =>
  text
    .replaceAll("&amp;", "&")
    .replaceAll(/&#39;|&apos;/g, "’")
    .replaceAll("&quot;", "″")
    .replaceAll(UNSEEN, " ")
    .trim()
    .slice(0, LONGEST)

const attributeOf = (tag: string, name: string) =>
  pageText(new RegExp(`\\s${name}="([^"]*)"`, "i").exec(tag)?.[1] ?? "")

const spaceOf = (tag: string): Space => {
  const key = siteKey(attributeOf(tag, "data-mng-ctx-site"))
  const named = attributeOf(tag, "data-mng-ctx-host")
  const host = /^[a-z\d.-]+\.[a-z]{2,63}$/i.test(named) ? named : ""
  return { key, name: attributeOf(tag, "data-mng-ctx-label") || named || key.slice(-6), host }
}

/** The workspaces that a page offers to switch to. */
export const directoryRows = (page: string): ReadonlyArray<Space> => {
  const spaces = new Map<string, Space>()
  for (const [tag] of page.matchAll(/<form\b[^<>]{0,4000}>/gi)) {
    const isSwitch =
      attributeOf(tag, "data-mng-ctx") === "switch-scope" && attributeOf(tag, "action") === "/api/manage/switch"
    const space = spaceOf(tag)
    if (isSwitch && space.key !== "" && !spaces.has(space.key)) spaces.set(space.key, space)
    if (spaces.size === MOST_SPACES) break
  }
  return [...spaces.values()]
}

const MEETING =
  /<span\b[^<>]*\sclass="ag-listtime"[^<>]*>([^<]{1,45})<\/span>\s*<span>(?:<span\b[^<>]*\sclass="ag-listwho"[^<>]*>[^<]*<\/span>)?([^<]{1,320})/gi
const TODAY = /<[^<>]*\sdata-task-group="today"[^<>]*>/i
const COUNT = /<[^<>]*\sclass="tsk-count"[^<>]*>(\d{1,9})</i
const TASKS_WITHIN = 6000

/** The next meetings and the number of tasks due today, or null when the page doesn't tell. */
export const todaySummary = (calendar: string, tasks: string) => {
  const meetings = calendar
    .matchAll(MEETING)
    .take(MOST_MEETINGS)
    .map(([, time = "", what = ""]) => pageText(`${time.trim()} · ${what.trim()}`))
  const group = TODAY.exec(tasks)
  const after = group ? group.index + group[0].length : tasks.length
  const count = COUNT.exec(tasks.slice(after, after + TASKS_WITHIN))?.[1]
  return { meetings: [...meetings], tasks: count === undefined ? null : Number(count) }
}
