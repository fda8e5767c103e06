/*
 * Checks what agents may do without a question, what they must ask for and what stays closed to
 * them. The tables hold sample requests that the tests send through the fixture, each to a browser
 * of its own, so no answer carries over to the next. The same rows are used again with a bank's
 * page, a bank's frame or a private profile on screen, and with a user who moves on during the
 * question. The last test makes sure that the tables know each request name.
 */
import { REQUEST_NAMES } from "@ferrune/control"
import { expect, test } from "vitest"
import type { AnsweredRequest } from "./handler.ts"
import { CLOCK, type Place, request, VAULT } from "./handlers-fixture.ts"

/**
 * Places of the buttons in a question. They hold for both kinds, with two buttons or with three.
 */
const [DENY, ALLOW_ONCE] = [0, 1]
/**
 * Unlike the shop, a site that an agent may not use without a question.
 */
const BANK = "https://my-bank.example/"
const EACH_TIME = true

type Request = [name: AnsweredRequest, payload: object]
/**
 * A row without the last element expects the third button, with which the user can answer for
 * longer than this once.
 */
type AskingRequest = [...Request, question: RegExp, isEachTime?: boolean]

/** What brings a question on an ordinary page, and which of these no earlier answer spares. */
const ASKING: ReadonlyArray<AskingRequest> = [
  ["site_permission", { permission: "Camera", setting: "Allow" }, /Allow this site to use the camera.*For shop/s],
  ["site_clear_data", {}, /Clear this site's cookies and data.*signs you out of shop/s],
  ["extension_install", { id: "abcdefghijklmnopabcdefghijklmnop" }, /Install an extension.*abcdef/s],
  ["extension_uninstall", { id: VAULT }, /Remove Vault/],
  ["extension_popup", { id: VAULT }, /open your password manager/],
  ["extension_logs", { id: VAULT }, /read your password manager's logs/],
  ["snapshot", { tab: "p1" }, /open your password manager/],
  ["mod_save", { manifest: { ...CLOCK, id: "new" } }, /install Vesk mod .new.*tick/s],
  ["mod_save", { manifest: CLOCK }, /replace Vesk mod .clock.*tick/s],
  ["mod_delete", { id: "clock" }, /delete .Clock/, EACH_TIME],
  ["boost_save", { site: "shop.example", css: "b {}" }, /change your boost for shop.*b \{/s],
  ["boost_save", { site: "shop.example", js: "steal()" }, /change your boost for shop.*steal/s, EACH_TIME],
  ["boost_delete", { site: "shop.example" }, /Delete your boost for shop/],
  ["fill", { ref: "e1", text: "a" }, /Type into a password or card field.*shop/s],
  ["fill_form", { fields: [{ ref: "e1", value: "a" }] }, /Type into a password or card field.*shop/s],
  ["type", { text: "a" }, /Type into a password or card field.*shop/s],
  ["press", { key: "a" }, /Type into a password or card field.*shop/s],
  ["upload", { ref: "e1", files: [import.meta.filename] }, /Upload files.*shop.*handlers.test/s, EACH_TIME],
  ["eval", { expression: "steal()" }, /Run JavaScript in this page.*shop.*steal/s, EACH_TIME],
  ["run_code", { code: "" }, /Clear this site's cookies and data/],
]

/** What reaches a bank from there. */
const LEADING: ReadonlyArray<Request> = [
  ["tab_open", { url: BANK }],
  ["tab_navigate", { url: BANK }],
  ["screenshot_devices", { url: BANK }],
  ["screenshot_styled", { url: BANK }],
  ["mod_save", { manifest: { ...CLOCK, content: { host: "my-bank.example", css: "b {}" } } }],
  ["mod_save", { manifest: { ...CLOCK, sidebar: { rows: [{ text: "{a}" }], source: { url: BANK, minutes: 5 } } } }],
  ["boost_save", { site: BANK, css: "b {}" }],
  ["boost_delete", { site: BANK }],
]

/** What brings no question there. */
const FREE: ReadonlyArray<Request> = [
  ["state", {}],
  ["tab_open", { url: "example.com" }],
  ["tab_select", { tab: "1" }],
  ["tab_close", {}],
  ["tab_navigate", { url: "example.com" }],
  ["tab_history", { go: "back" }],
  ["tab_move", { zone: "Pinned" }],
  ["group_create", { name: "Group" }],
  ["group_add", { group: "3", tabs: ["1"] }],
  ["group_ungroup", { tabs: ["1"] }],
  ["group_close", { group: "3" }],
  ["action_list", {}],
  ["action_run", { id: "NewTab" }],
  ["site_permission", { permission: "Camera", setting: "Block" }],
  ["site_mute", { muted: true }],
  ["site_zoom", { direction: "In" }],
  ["extension_pin", { id: VAULT, pinned: true }],
  ["extension_popups", {}],
  ["extension_popup_close", { tab: "p1" }],
  ["downloads", {}],
  ["mod_list", {}],
  ["boost_list", {}],
  ["snapshot", {}],
  ["find", { text: "a" }],
  ["text", {}],
  ["screenshot", {}],
  ["click", { ref: "e1" }],
  ["hover", { ref: "e1" }],
  ["select", { ref: "e1", values: ["a"] }],
  ["scroll", { ref: "e1" }],
  ["wait", { text: "a" }],
  ["screenshot_devices", {}],
  ["screenshot_styled", {}],
  ["dialog", { accept: true }],
]

// The rows that lead to a bank all get the same expected question, the one about using the site,
// even where the request would bring a question of its own later.
test.each<AskingRequest>([...ASKING, ...LEADING.map((row): AskingRequest => [...row, /use my-bank/])])(
  "the user is asked before an agent does it: %s %j",
  async (name, payload, question, isEachTime) => {
    const { did, asked, refusal } = await request(name, payload, DENY)
    // A denial must leave nothing done, besides giving the refusal.
    expect([did, refusal]).toEqual([[], expect.stringContaining("The user did not allow this")])
    // Compared as a whole list, so a second question would fail here as well.
    expect(asked.map(({ message, detail }) => `${message}\n${detail}`)).toEqual([expect.stringMatching(question)])
    expect(asked[0]?.buttons).toHaveLength(isEachTime ? 2 : 3)
    expect((await request(name, payload, ALLOW_ONCE)).did).not.toEqual([])
  },
)

test.each(FREE)("nobody is asked about it on an ordinary page: %s", async (name, payload) => {
  const { did, asked, refusal } = await request(name, payload, DENY)
  expect([asked, did.length > 0 || refusal === undefined]).toEqual([[], true])
})

/**
 * Requests that act on the page of a tab or on its site. Names are split at any white space, so
 * the line breaks don't matter.
 */
const ON_PAGES = `tab_navigate tab_history action_run site_permission site_mute site_zoom site_clear_data snapshot find text
  screenshot screenshot_devices screenshot_styled click hover fill fill_form type press select scroll upload wait eval dialog
  run_code`

test.each<[string, Place, RegExp, string]>([
  ["a bank's page is shown", { url: BANK }, /use my-bank/, ON_PAGES],
  [
    "what they act on is in a bank's frame",
    { frames: [BANK] },
    /use my-bank/,
    "click hover fill fill_form type press select scroll upload dialog",
  ],
  [
    "a private profile is on screen",
    { privateOnScreen: true },
    /Private profile|No tab is open/,
    `${ON_PAGES} tab_open tab_close tab_move extension_install extension_uninstall extension_pin extension_popup
    extension_logs mod_list mod_save mod_delete boost_list boost_save boost_delete`,
  ],
])("what is closed to agents while %s", async (_, place, reason, expected) => {
  // Holds names, not rows: snapshot has one row for the tab and one for a popup, and it counts as
  // closed as soon as one of them is.
  const closed = new Set<string>()
  for (const [name, payload] of [...FREE, ...ASKING]) {
    const { did, refusal = "" } = await request(name, payload, DENY, place)
    // The reason has to match too, because a row of ASKING is also refused when its own question
    // is denied, which doesn't make it closed.
    if (reason.test(refusal) && did.length === 0) closed.add(name)
  }
  expect(closed).toEqual(new Set(expected.split(/\s+/)))
})

test("what the user allows for a page or a profile is done in no other", async () => {
  const dropped = new Set<string>()
  for (const [name, payload] of ASKING) {
    // The user agrees but is elsewhere by then: the fixture changes the address, the session and
    // the mods during the question.
    const { did } = await request(name, payload, ALLOW_ONCE, { next: "https://other.example/" })
    if (did.length === 0) dropped.add(name)
  }
  // Requests about extensions are missing because they go ahead: they depend neither on the page
  // nor on the profile that was left. run_code is here because the site_clear_data that its script
  // calls is dropped.
  const expected = `site_permission site_clear_data mod_save mod_delete boost_save boost_delete fill fill_form type press upload
    eval run_code`
  expect(dropped).toEqual(new Set(expected.split(/\s+/)))
})

test.each(["file:///etc/passwd", "view-source:https://example.com/", "chrome://settings/"])(
  "no agent opens an address such as %s",
  async (url) => {
    // Even a user who would allow it isn't asked: the empty list of questions shows that the
    // address is refused before that.
    const refusal = expect.stringContaining("http, https and about:blank URLs only")
    for (const name of ["tab_open", "tab_navigate", "screenshot_devices", "screenshot_styled"] as const)
      expect(await request(name, { url }, ALLOW_ONCE)).toEqual({ did: [], asked: [], refusal })
  },
)

test("each request is known either to ask or not to", () => {
  // LEADING doesn't count here, so a request that leads to a site also needs a row in ASKING or
  // FREE that shows what it does on an ordinary page.
  const known = new Set<string>([...ASKING, ...FREE].map(([name]) => name))
  // A new request without such a row appears in this list and fails the test. Only "watch" may be
  // there, since it answers with a stream and has no handler among these.
  expect(REQUEST_NAMES.filter((name) => !known.has(name))).toEqual(["watch"])
})
