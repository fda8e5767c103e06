import { promptHost } from "@ferrune/interface/kit"
import { mount } from "@ferrune/interface/runtime"
import { type BrowserState, type Download, permissionRequestText } from "@ferrune/protocol"

const ENDS: Readonly<Partial<Record<Download["state"], string>>> = {
  Completed: "downloaded",
  Interrupted: "could not be downloaded",
}

const endsSince = (before: BrowserState, { downloads }: BrowserState): ReadonlyArray<string> => {
  if (before.downloads === downloads) return []
  const states = new Map(before.downloads.map(({ id, state }) => [id, state]))
  // A small file is there at once, and so are those of earlier days.
  const isNews = ({ id, state, startedAt }: Download) =>
    states.has(id) ? states.get(id) !== state : startedAt > performance.timeOrigin
  return downloads.flatMap((download) => {
    const end = ENDS[download.state]
    return end !== undefined && isNews(download) ? `${download.name} ${end}` : []
  })
}

const questionIn = ({ overlay, prompt }: BrowserState) => (overlay?._tag === "PermissionPrompt" ? prompt : null)

/** What has happened where the keyboard isn't. */
export const newsSince = (before: BrowserState, now: BrowserState): string => {
  const question = questionIn(now)
  const isNew = question !== null && question.id !== questionIn(before)?.id
  return [
    // Another profile has other downloads.
    ...(before.activeProfileId === now.activeProfileId ? endsSince(before, now) : []),
    ...(isNew
      ? [`${promptHost(question.origin)} wants to ${permissionRequestText(question.permissions, question.link)}`]
      : []),
  ].join(". ")
}

/** Has screen readers tell the news. */
export const TellNews = mount("status/TellNews", (element, first: { readonly browser: BrowserState }) => {
  let before = first.browser
  return {
    follow: ({ browser }) => {
      const news = newsSince(before, browser)
      before = browser
      // The same words are told again as well.
      if (news !== "") element.replaceChildren(Object.assign(document.createElement("span"), { textContent: news }))
    },
    end: () => {},
  }
})
