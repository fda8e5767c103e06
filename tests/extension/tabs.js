/*
 * Puts three fresh tabs through moving, grouping, discarding, copying and zooming, and gives one
 * row for each step. Listeners added at load fill shared lists, and the steps wait for these to
 * fill before they read them, since events may come later than the call's own answer. The steps
 * run one after the other on the same tabs, so what one leaves behind, such as a pinned tab, is
 * there for the next.
 */
import { complete, failure, until } from "./waiting.js"

const heard = []
for (const name of ["onCreated", "onUpdated", "onRemoved"])
  chrome.tabGroups[name].addListener(({ title }) => heard.push([name, title]))
const moves = []
chrome.tabs.onMoved.addListener((id, { fromIndex, toIndex }) => moves.push([id, fromIndex, toIndex]))
/**
 * Asked for single ids alone, so it needn't be emptied for a new run as the lists are.
 */
const removed = new Set()
chrome.tabs.onRemoved.addListener((id) => removed.add(id))
const zooms = []
chrome.tabs.onZoomChange.addListener(({ oldZoomFactor, newZoomFactor }) => zooms.push(oldZoomFactor, newZoomFactor))

/** Three pages, each below the last. */
const open = async (near) => {
  const ids = {}
  for (const letter of "abc") {
    const { id } = await chrome.tabs.create({ url: new URL(`/${letter}`, near).href, active: false })
    ids[letter] = id
  }
  await Promise.all(Object.values(ids).map(complete))
  return ids
}

const steps = {
  "move, pinning and onMoved": async ({ a, c }, order) => {
    // Other tabs may stand before `a`, so moves are told relative to its place: `c` going from two
    // below onto it gives `2-0`.
    const { index } = await chrome.tabs.get(a)
    moves.length = 0
    await chrome.tabs.move(c, { index })
    await until(() => moves.length > 0)
    const moved = [await order(), ...moves.map(([, from, to]) => `${from - index}-${to - index}`)]
    const { pinned } = await chrome.tabs.update(c, { pinned: true })
    return [...moved, pinned, await order()]
  },
  "group and tabGroups": async ({ a, b }) => {
    const groupId = await chrome.tabs.group({ tabIds: [a, b] })
    // What changes at once is told as one.
    await until(() => heard.length > 0)
    await chrome.tabGroups.update(groupId, { title: "Work", color: "blue", collapsed: true })
    // A number is no title, so this is refused, and the query below should still find `Work`.
    const refusal = await failure(chrome.tabGroups.update(groupId, { title: 2026 }))
    const [{ title, color, collapsed }] = await chrome.tabGroups.query({ title: "Work" })
    const members = await chrome.tabs.query({ groupId })
    // Waits for news of the update before the group goes, or both changes might be told as one.
    await until(() => heard.some(([name, of]) => name === "onUpdated" && of === "Work"))
    await chrome.tabs.ungroup([a, b])
    await until(() => heard.some(([name]) => name === "onRemoved"))
    // A set keeps the order of first arrival, so repeated `onUpdated` events count once.
    return [refusal, title, color, collapsed, members.length, ...new Set(heard.map(([name]) => name))]
  },
  "discard keeps the tab and its id": async ({ a }) => {
    const { status, discarded, title } = await chrome.tabs.discard(a)
    await chrome.tabs.reload(a)
    return [status, discarded, title, (await complete(a)).discarded]
  },
  "duplicate, goBack, zoom and onRemoved": async ({ b }, _order, { tab }) => {
    const copy = await chrome.tabs.duplicate(b)
    const { title, openerTabId } = await complete(copy.id)
    await chrome.tabs.update(tab.id, { active: true })
    await chrome.tabs.remove(copy.id)
    await chrome.tabs.setZoom(b, 1.5)
    await until(() => zooms.length > 0 && removed.has(copy.id))
    return [title, openerTabId === b, await failure(chrome.tabs.goBack(b)), ...zooms]
  },
}

/** What becomes of tabs, all with the same three. */
export const checkTabs = async (sender) => {
  // Emptied in place, because the listeners hold these very arrays.
  for (const events of [heard, moves, zooms]) events.length = 0
  const ids = await open(sender.tab.url)
  const order = async () => {
    const all = await chrome.tabs.query({ currentWindow: true })
    // Tabs other than the three add nothing, so `c`, `a`, `b` from the top give `cab`.
    return all.flatMap(({ id }) => Object.keys(ids).find((letter) => ids[letter] === id) ?? []).join("")
  }
  const rows = {}
  // A failed step leaves its error's text as the row, and the next ones still run.
  for (const [name, step] of Object.entries(steps)) rows[name] = await step(ids, order, sender).catch(String)
  await chrome.tabs.remove(Object.values(ids))
  return rows
}
