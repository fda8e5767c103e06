/*
 * Follows permission requests from a fake page through the prompt to the answer, the stored
 * decisions and the overlay. The helpers open a tab whose page reports its frames, fork a request
 * and hand back an object that shows what became of it. Prompts are answered by id through the
 * same service that took the request, and `browser.pass()` lets the waiting fibers finish.
 */
import type { PermissionRequest } from "@ferrune/engine"
import type { SitePermission } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, it } from "vitest"
import { inBrowser, pageOf, type TestBrowser } from "../../core/browser-fixture.ts"
import type { ProfileRecord, TabRecord } from "../../core/state/records.ts"
import type { FakePage } from "../../core/tabs/fake-page.ts"

const A = "https://a.test"
const MAIL = { scheme: "mailto", app: "Mail" }
const PHONE = { scheme: "tel", app: "Phone" }

/**
 * The page needs its frames set up here, because an answer counts only while the asking origin is
 * among them.
 */
const open = (browser: TestBrowser, owner?: ProfileRecord) => {
  const tab = browser.tabs.open(owner ?? browser.profiles.shown, `${A}/`, true, "Today")
  embed(pageOf(tab))
  return Effect.as(browser.pass(), tab)
}

/**
 * The page itself always comes first in the list. Its address is read at each call, so it follows
 * a later `load`, while the embedded ones stay fixed until `embed` is called again.
 */
const embed = (page: FakePage, ...origins: ReadonlyArray<string>) =>
  Object.assign(page, { frames: () => [page.url(), ...origins].map((url) => ({ url: () => url })) })

/**
 * By default the page's main frame asks for itself, without an application link; `over` turns it
 * into a frame, another address or a link.
 */
const request = (page: FakePage, permissions: ReadonlyArray<SitePermission>, over: Partial<PermissionRequest> = {}) =>
  ({ page, permissions, requestingUrl: page.url(), mainFrame: true, link: null, ...over }) satisfies PermissionRequest

/** What became of a request: granted, refused, or still waiting. */
const ask = (browser: TestBrowser, asked: PermissionRequest, owner = browser.profiles.shown) => {
  // `granted` stays undefined as long as the request waits, which is how the tests tell waiting
  // from refused.
  const answer: { granted?: boolean } = {}
  browser.runFork(
    browser.services.permissions.request(owner, asked).pipe(
      Effect.map((granted) => {
        answer.granted = granted
      }),
    ),
  )
  return answer
}

/**
 * Gives the tab's earliest waiting prompt. The assertion hides a missing one, so call it only
 * while a request is held.
 */
const promptOf = (browser: TestBrowser, tab: TabRecord) => browser.services.permissions.prompts.first(tab.id)!

it(
  "asks once for requests alike, and keeps the answer for the site",
  inBrowser(function* (browser) {
    const tab = yield* open(browser)
    const page = pageOf(tab)
    const both = ask(browser, request(page, ["Camera", "Microphone"]))
    // The same permissions in another order join the first prompt, so the one answer below settles
    // both requests and is saved once.
    const again = ask(browser, request(page, ["Microphone", "Camera"]))
    expect(browser.overlays.shown).toEqual({ _tag: "PermissionPrompt" })
    browser.services.permissions.answer(promptOf(browser, tab).id, "Allow")
    yield* browser.pass()
    expect([both.granted, again.granted, browser.overlays.shown]).toEqual([true, true, null])
    expect(browser.called("saveText")).toHaveLength(1)
    expect(browser.profiles.shown.decisions).toEqual([
      { origin: A, permission: "Camera", setting: "Allow" },
      { origin: A, permission: "Microphone", setting: "Allow" },
    ])

    // A second tab of the same site shows that a saved decision isn't bound to the tab that asked.
    const other = browser.tabs.open(browser.profiles.shown, `${A}/other`, true, "Today")
    const check = (permissions: ReadonlyArray<SitePermission>) =>
      browser.services.permissions.check(browser.profiles.shown, {
        page: pageOf(other),
        requestingOrigin: A,
        permissions,
      })
    // Camera is decided. Camera with Location isn't fully decided and so counts as not granted,
    // while an empty list has nothing left to ask.
    expect([check(["Camera"]), check(["Camera", "Location"]), check([])]).toEqual([true, false, true])

    // This replaces the whole list, so Microphone is undecided again. One blocked permission is
    // enough to refuse the request below, although Location was never decided, and no prompt
    // appears.
    browser.services.permissions.save([{ origin: A, permission: "Camera", setting: "Block" }])
    const blocked = ask(browser, request(page, ["Location", "Camera"]))
    yield* browser.pass()
    expect([blocked.granted, browser.overlays.shown]).toEqual([false, null])
  }),
)

it(
  "allows something once in one tab, until that leaves the page",
  inBrowser(function* (browser) {
    const tab = yield* open(browser)
    const first = ask(browser, request(pageOf(tab), ["Location"]))
    browser.services.permissions.answer(promptOf(browser, tab).id, "AllowOnce")
    // The second request comes after the answer and is granted from the tab's own marks; the
    // decisions stay empty.
    const second = ask(browser, request(pageOf(tab), ["Location"]))
    yield* browser.pass()
    expect([first.granted, second.granted, browser.profiles.shown.decisions]).toEqual([true, true, []])

    const other = yield* open(browser)
    // The grant belongs to the first tab, so the same site has to ask anew in another one.
    const elsewhere = ask(browser, request(pageOf(other), ["Location"]))
    // Moving on within the same site is enough to lose the grant, which leaves `later` waiting.
    pageOf(tab).load(`${A}/next`)
    yield* browser.pass()
    const later = ask(browser, request(pageOf(tab), ["Location"]))
    yield* browser.pass()
    expect([elsewhere.granted, later.granted]).toEqual([undefined, undefined])
  }),
)

it(
  "opens only the application that was allowed once",
  inBrowser(function* (browser) {
    const tab = yield* open(browser)
    const apps = (link: typeof MAIL) => ask(browser, request(pageOf(tab), ["Apps"], { link }))
    // Different schemes don't count as alike, so two prompts are held and the mail one, being the
    // earlier, is answered first.
    const [mail, phone] = [apps(MAIL), apps(PHONE)]
    browser.services.permissions.answer(promptOf(browser, tab).id, "AllowOnce")
    const mailAgain = apps(MAIL)
    yield* browser.pass()
    // The grant is kept under the origin together with the scheme: it covers mailto the second
    // time, but not tel.
    expect([mail.granted, mailAgain.granted, phone.granted]).toEqual([true, true, undefined])
    expect(promptOf(browser, tab).link).toEqual(PHONE)
  }),
)

it(
  "refuses at once what was dismissed, what a page outside the tabs asks, and what no site asks",
  inBrowser(function* (browser) {
    const tab = yield* open(browser)
    const dismissed = ask(browser, request(pageOf(tab), ["Notifications"]))
    browser.services.permissions.answer(promptOf(browser, tab).id, "Dismiss")
    // The dismissal is remembered for the tab, so this one is refused without a new prompt.
    const again = ask(browser, request(pageOf(tab), ["Notifications"]))
    // The peek's page belongs to no tab, so there is nowhere to hold its request.
    browser.window.openPeek(browser.profiles.shown, `${A}/peek`, tab.id)
    const peek = ask(browser, request(browser.window.peek!.view.page as FakePage, ["Location"]))
    // An address without a site's origin can't be asked about, even from a page in a tab.
    const nobody = ask(browser, request(pageOf(tab), ["Location"], { requestingUrl: "about:blank" }))
    yield* browser.pass()
    expect([dismissed, again, peek, nobody].map(({ granted }) => granted)).toEqual([false, false, false, false])
    expect(browser.services.permissions.prompts.first(tab.id)).toBeUndefined()
  }),
)

it(
  "saves nothing for a frame that has left the page",
  inBrowser(function* (browser) {
    const tab = yield* open(browser)
    const frame = { requestingUrl: "https://frame.test/x", mainFrame: false }
    embed(pageOf(tab), frame.requestingUrl)
    // Both want the camera, but from different origins, so they are held apart, with the frame's
    // request first.
    const [framed, own] = [
      ask(browser, request(pageOf(tab), ["Camera"], frame)),
      ask(browser, request(pageOf(tab), ["Camera"])),
    ]
    const { id, embedder } = promptOf(browser, tab)
    expect(embedder).toBe(A)
    // Takes the frame out of the page while its prompt is still open.
    embed(pageOf(tab))
    browser.services.permissions.answer(id, "Allow")
    yield* browser.pass()
    // "Allow" arrives too late for the frame, which is refused with nothing saved. The page's own
    // request goes on waiting, as its origin is still there.
    expect([framed.granted, own.granted, browser.profiles.shown.decisions]).toEqual([false, undefined, []])
  }),
)

it(
  "shows a sign-in before a permission, both after other overlays, and each only over its tab",
  inBrowser(function* (browser) {
    const tab = yield* open(browser)
    browser.overlays.open({ _tag: "Archive" })
    // The request is held behind the open overlay and shows up as soon as that closes.
    ask(browser, request(pageOf(tab), ["Location"]))
    expect(browser.overlays.shown?._tag).toBe("Archive")
    browser.overlays.close()
    expect(browser.overlays.shown?._tag).toBe("PermissionPrompt")
    const signIn = browser.services.permissions.signIns.add(
      { tab: tab.id, host: "a.test", realm: "", proxy: false },
      () => {},
    )
    // Adding straight to `signIns` tells nobody, so the test has to bring up the next question
    // itself.
    browser.services.permissions.showNext()
    expect(browser.overlays.shown?._tag).toBe("SignIn")
    browser.services.permissions.signIns.answer(signIn.id, null)
    browser.services.permissions.showNext()
    expect(browser.overlays.shown?._tag).toBe("PermissionPrompt")

    // The new tab becomes the shown one and asks nothing, so the prompt goes away until the first
    // tab is selected again.
    yield* open(browser)
    expect(browser.overlays.shown).toBeNull()
    browser.tabs.select(tab.id)
    expect(browser.overlays.shown?._tag).toBe("PermissionPrompt")
  }),
)

it(
  "keeps a private profile's decisions off the disk",
  inBrowser(function* (browser) {
    const owner = browser.addProfile("hidden", { private: true })
    const tab = yield* open(browser, owner)
    const asked = ask(browser, request(pageOf(tab), ["Camera"]), owner)
    browser.services.permissions.answer(promptOf(browser, tab).id, "Allow")
    yield* browser.pass()
    const saved = browser.called("saveText").map(([, file]) => file)
    // The decision is kept in the profile's record, yet the only file written is the list of
    // profiles.
    expect([asked.granted, owner.decisions.length, saved]).toEqual([true, 1, ["/user/profiles.json"]])
  }),
)
