/*
 * Checks a folder that lists the user's pull requests, against a local server that plays both the
 * search and the pages it leads to. The flag isSignedIn decides whether a search is answered or
 * refused, so a test can sign the user in at a moment of its choice. setUp brings up the server
 * before the browser, because the address that the browser gets by its environment is known only
 * then.
 */
import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { share } from "./share.ts"

const folder = freshFolder()
let browser: DrivenBrowser
let site = ""
let isSignedIn = false

/** Answers like GitHub's search, and shows the pull requests' pages too. */
const server = createServer(({ url = "" }, response) => {
  // Whatever isn't a search gets a page titled by its own path, which is how a test knows what a
  // tab shows.
  if (!url.startsWith("/search/issues")) {
    return response.setHeader("content-type", "text/html").end(`<title>Page ${url}</title>`)
  }
  // The link leads back to this server, so opening the item needs no network.
  const item = {
    html_url: `${site}/atlas/pull/7`,
    title: "Draw the huts",
    number: 7,
    repository_url: `${site}/repos/me/atlas`,
  }
  // Searches that mention an author find the item, and others find nothing. The status is 401
  // until isSignedIn is set.
  response.writeHead(isSignedIn ? 200 : 401).end(JSON.stringify({ items: url.includes("author") ? [item] : [] }))
})

const start = async () => {
  browser = await DrivenBrowser.start(folder.path)
}

const setUp = async () => {
  isSignedIn = false
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  vi.stubEnv("GITHUB_API_URL", site)
  vi.stubEnv("GH_TOKEN", "secret")
  await start()
}

const tearDown = async () => {
  await browser.quit()
  server.close()
  folder.remove()
}
share(setUp, tearDown)

test("a folder fills with the user's pull requests once they are signed in, and opens each in one tab", async () => {
  await browser.send({ _tag: "RunAction", id: "NewPullRequestsFolder" })
  await browser.untilShown("Click the key to sign in to GitHub")
  // Set before the click, so that whatever the click asks for is already answered with 200.
  isSignedIn = true
  await browser.run(`document.querySelector('[aria-label="Sign in to GitHub"]').click()`)
  await browser.untilShown("Draw the huts")

  const openItem = () => browser.run(`document.querySelector(".live-folder li .select").click()`)
  // The server made this title from the path of the item's link.
  const shown = ({ tabs, activeTabId }: Awaited<ReturnType<DrivenBrowser["state"]>>) =>
    tabs.find(({ id }) => id === activeTabId)?.title === "Page /atlas/pull/7"
  await openItem()
  const { activeTabId } = await browser.until("the pull request shows", shown)
  // The tab leaves the item's own address. Opening the item again later must still lead to this
  // tab, though its address is now a different one.
  await browser.send({ _tag: "NavigateTab", id: activeTabId!, input: `${site}/atlas/pull/7/files` })
  await browser.until("its files show", ({ tabs }) => tabs[0]?.url.endsWith("/files") === true)
  await browser.send({ _tag: "OpenTab", input: `${site}/other` })
  await browser.until("another tab shows", (state) => state.activeTabId !== activeTabId)
  await openItem()
  const { tabs } = await browser.until("the first tab is back", (state) => state.activeTabId === activeTabId)
  // The pull request's tab and the other one: a second opening that made its own tab would give 3.
  expect(tabs).toHaveLength(2)

  // The same folder and a server that still answers: the list must come back without another
  // sign-in.
  await browser.quit()
  await start()
  await browser.untilShown("Draw the huts")
})
