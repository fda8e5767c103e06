// Runs as a content script and leaves its findings in data attributes of the root element, since
// the page shares the document with it but not its variables. The address's query chooses the
// extra steps.
chrome.runtime.onMessage.addListener((message, _sender, respond) => {
  if (message === "where") respond(location.pathname)
})
// Frames answer messages too, but only the top page opens a port.
if (window === top) {
  const port = chrome.runtime.connect({ name: "page" })
  port.onMessage.addListener((message) => {
    document.documentElement.dataset.port = message
  })
  port.postMessage("ping")
  document.documentElement.dataset.content = [
    typeof early === "undefined" ? "" : early,
    getComputedStyle(document.querySelector("h1")).color,
    chrome.i18n.getMessage("greeting", ["you"]),
  ].join(", ")
}
// A page of the extension within the web page has what the extension has.
if (location.search === "?embed") {
  const frame = Object.assign(document.createElement("iframe"), { src: chrome.runtime.getURL("frame.html") })
  addEventListener("message", ({ data }) => {
    if (typeof data === "string" && data.startsWith("embedded")) document.documentElement.dataset.embedded = data
  })
  document.body.append(frame)
}
if (location.search === "?count")
  chrome.runtime.sendMessage("count").then((text) => {
    document.title = text
  })
// Hears the event only if the script runs before the page has loaded.
addEventListener("load", () => {
  document.documentElement.dataset.loaded = "heard"
})
// The page's own scripts see none of this.
window.fromExtension = true
document.documentElement.addEventListener("check", async ({ detail }) => {
  // Old rows go first, so that nobody waiting for an answer reads the previous one.
  delete document.documentElement.dataset.rows
  document.documentElement.dataset.rows = JSON.stringify(await chrome.runtime.sendMessage(detail))
})
