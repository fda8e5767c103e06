/*
 * Tries the browser functions that reach beyond one page: history, bookmarks, downloads, cookies,
 * sign-in, messages from pages and privacy settings. Listeners added while the script loads gather
 * event details in `heard`; a check acts first and then, where it needs an event, waits for it
 * through `hear`. A check is called with the sender of the message that asked for it, whose tab is
 * the page under test. What it returns is a row of plain values for the test to compare.
 */
import { complete, failure, until } from "./waiting.js"

/**
 * Keyed by `space.event`, with the details in the order they came. Nothing here empties it, so a
 * test given to `hear` must be narrow enough not to match an older event.
 */
const heard = new Map()
for (const [space, name] of [
  ["history", "onVisited"],
  ["history", "onVisitRemoved"],
  ["sessions", "onChanged"],
  ["downloads", "onCreated"],
  ["downloads", "onChanged"],
  ["cookies", "onChanged"],
])
  chrome[space][name].addListener((details) =>
    heard.set(`${space}.${name}`, [...(heard.get(`${space}.${name}`) ?? []), details]),
  )
/**
 * Searches what was heard already as well as what is still to come, so an event that fires before
 * this call isn't missed. Gives the matching details.
 */
const hear = (event, test) => until(() => heard.get(event)?.find(test))

chrome.runtime.onMessageExternal.addListener((message, { id, url }, respond) =>
  respond([message, id ?? "no extension", new URL(url).pathname]),
)
chrome.runtime.onConnectExternal.addListener((port) =>
  port.onMessage.addListener((message) => port.postMessage(`${message} on ${port.name}`)),
)

/**
 * Runs in the page's own world, so what `func` does counts as the page's. The function travels as
 * text: it can't use variables from here, and values must go through `args`.
 */
const inPage = async ({ tab }, func, ...args) =>
  (await chrome.scripting.executeScript({ target: { tabId: tab.id }, world: "MAIN", func, args }))[0].result

export const profileChecks = {
  "history, sessions and bookmarks": async ({ tab }) => {
    const url = new URL("/visited", tab.url).href
    const { id } = await chrome.tabs.create({ url, active: false })
    const { title } = await complete(id)
    await hear("history.onVisited", (page) => page.url === url)
    const found = await chrome.history.search({ text: "visited" })
    // Pinning has to come before closing: the last bookmark folder should then list the tab, and
    // the restored tab should be pinned again.
    await chrome.tabs.update(id, { pinned: true })
    const [root] = await chrome.bookmarks.getTree()
    const pinned = root.children.at(-1).children.map((bookmark) => bookmark.title)
    await chrome.tabs.remove(id)
    const [closed] = await chrome.sessions.getRecentlyClosed({ maxResults: 1 })
    const restored = await chrome.sessions.restore(closed.tab.sessionId)
    await chrome.tabs.remove(restored.tab.id)
    await chrome.tabs.update(tab.id, { active: true })
    await chrome.history.deleteUrl({ url })
    await hear("history.onVisitRemoved", ({ urls }) => urls?.includes(url))
    return [
      title,
      found.length,
      pinned,
      closed.tab.title,
      restored.tab.pinned,
      await chrome.history.search({ text: url }),
    ]
  },
  downloads: async () => {
    const url = `data:text/plain,${encodeURIComponent("one, two")}`
    const id = await chrome.downloads.download({ url, filename: "Ferrune test/saved.txt" })
    // A change carries just the fields that differ, so `state` may be absent.
    await hear("downloads.onChanged", (change) => change.id === id && change.state?.current === "complete")
    const [{ filename, fileSize, state, exists }] = await chrome.downloads.search({ id })
    await chrome.downloads.removeFile(id)
    // The second removal of the same file should fail, and its message is the result. The
    // download's entry outlives its file, so `erase` still finds one.
    const gone = await failure(chrome.downloads.removeFile(id))
    const erased = await chrome.downloads.erase({ id })
    const outside = await failure(chrome.downloads.download({ url, filename: "../saved.txt" }))
    return [filename.split(/[/\\]/).slice(-2), fileSize, state, exists, gone, erased.length, outside]
  },
  "cookies.onChanged": async (sender) => {
    await new Promise((resolve) => setTimeout(resolve, 1500))
    await inPage(sender, () => {
      // biome-ignore lint/suspicious/noDocumentCookie: pages do it like this
      document.cookie = "seen=1"
    })
    const { cause, removed } = await hear("cookies.onChanged", ({ cookie }) => cookie.name === "seen")
    return [cause, removed]
  },
  "identity.launchWebAuthFlow": async ({ tab }) => {
    const url = new URL("/sign-in", tab.url).href
    // Not awaited yet: it settles when the page reaches the redirect address, which the steps
    // below bring about.
    const answer = chrome.identity.launchWebAuthFlow({ url, interactive: true })
    const [{ id }] = await until(async () => {
      const found = await chrome.tabs.query({ active: true, url })
      // An empty array is truthy and would end the wait at once, hence the test of its length.
      return found.length > 0 && found
    })
    const page = await complete(id)
    const back = `${chrome.identity.getRedirectURL("done")}#token=7`
    await inPage(
      { tab: page },
      (address) => {
        // Anybody may speak in a frame of the service's page.
        const frame = Object.assign(document.createElement("iframe"), { src: `${address}-of-a-frame` })
        // This address starts like the real answer. A flow that listened to frames would end with
        // `-of-a-frame`, and `isAnswer` would be false.
        frame.onload = () => {
          location.href = address
        }
        document.body.append(frame)
      },
      back,
    )
    const isAnswer = (await answer) === back
    await chrome.tabs.update(tab.id, { active: true })
    return [isAnswer, (await chrome.tabs.query({ url })).length]
  },
  "messages of the page itself": async (sender) => {
    const ask = async (id) => {
      const port = chrome.runtime.connect(id, { name: "a port" })
      const posted = new Promise((resolve) => port.onMessage.addListener(resolve))
      port.postMessage("ping")
      // No extension has this id. The `catch` is attached at once, so the rejection is handled
      // while the other answers are awaited.
      const stranger = chrome.runtime.sendMessage("a".repeat(32), "nobody").catch(({ message }) => message)
      return [await chrome.runtime.sendMessage(id, "hello"), await posted, await stranger]
    }
    return inPage(sender, ask, chrome.runtime.id)
  },
  "icons of pages": async ({ tab }) => {
    const address = chrome.runtime.getURL(`/_favicon/?pageUrl=${encodeURIComponent(tab.url)}&size=32`)
    return (await createImageBitmap(await (await fetch(address)).blob())).width
  },
  "settings of all profiles": async () => {
    // Setting the value it has already should pass, and the opposite should be refused; reading it
    // first makes both work whatever the value is.
    const { passwordSavingEnabled } = chrome.privacy.services
    const { value } = await passwordSavingEnabled.get({})
    return [
      value,
      await failure(passwordSavingEnabled.set({ value })),
      await failure(passwordSavingEnabled.set({ value: !value })),
    ]
  },
  "no API without its permission": async () => typeof chrome.topSites,
}
