/**
 * Gathers the active tab's title, stored data and clipboard text for the embedding page; the
 * clipboard needs the focus first.
 */
const [{ result }] = await chrome.scripting.executeScript({
  target: { tabId: (await chrome.tabs.query({ active: true }))[0].id },
  func: () => document.title,
})
const { runs } = await chrome.storage.local.get("runs")
focus()
await navigator.clipboard.writeText("copied")
parent.postMessage(`embedded in ${result}, ${typeof runs}, ${await navigator.clipboard.readText()}`, "*")
