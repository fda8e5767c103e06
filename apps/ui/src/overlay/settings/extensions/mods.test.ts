/*
 * Checks how mods get from the gallery or the editor to a save command, which texts are refused,
 * and how access is summed up. The update tests run message lists through a small reducer that
 * starts at the first page and keeps the browser state fixed. A refusal is proven by an empty
 * command list after the last message.
 */
import { type ModManifest, type ModView, ProfileId } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someProfile, someState } from "../../../../../../packages/protocol/src/testing.ts"
import { sendCommand } from "../../../bridge/index.ts"
import { galleryManifestFor, galleryModOf } from "../../../mods/index.ts"
import { modAccessSummary } from "./access-summary.ts"
import type { ExtensionPages, ExtensionsMessage } from "./message.ts"
import { FIRST_PAGE, judgeManifest, updateExtensions } from "./update.ts"

const profile = ProfileId.make("default")
/**
 * Each manifest becomes an enabled, ready mod of the one active profile.
 */
const stateWith = (...mods: ReadonlyArray<ModManifest>) =>
  someState({
    profiles: [someProfile({ id: profile })],
    activeProfileId: profile,
    mods: mods.map((manifest): ModView => ({ manifest, enabled: true, rows: [], status: "Ready" })),
  })

/**
 * Threads the model from message to message but returns only the commands of the last one, so a
 * test should put the message it asks about at the end.
 */
const after = (shown: ReturnType<typeof stateWith>, ...messages: ReadonlyArray<ExtensionsMessage>) =>
  messages.reduce<readonly [ExtensionPages, ReadonlyArray<unknown>]>(
    ([model], message) => {
      // An update may return the model alone; that counts as no commands.
      const [next, commands = []] = updateExtensions(model, message, shown)
      return [next, commands]
    },
    [FIRST_PAGE, []],
  )

test("a sample is added for the site that was typed, once and only when that is a site", () => {
  const view = { _tag: "ViewedListing", id: "vesk.read", site: "news.example" } as const
  const manifest = galleryManifestFor("vesk.read", "news.example")!
  const [model, commands] = after(stateWith(), view, { _tag: "ClickedInstallListing" })
  // The saved manifest must equal the one built for the typed site, and the command names the
  // active profile.
  expect(commands).toEqual([sendCommand({ _tag: "SaveMod", profile, manifest })])
  // Apart from the page, the model is back at its start, so the listing and its site are closed
  // after adding.
  expect(model).toEqual({ ...FIRST_PAGE, page: "Library" })
  expect(after(stateWith(), view, { _tag: "ChangedModSite", value: "" }, { _tag: "ClickedInstallListing" })[1]).toEqual(
    [],
  )
  // The same click with the mod already installed sends nothing.
  expect(after(stateWith(manifest), view, { _tag: "ClickedInstallListing" })[1]).toEqual([])
})

test.each([
  ["{", /valid JSON/],
  ["{}", /^manifestVersion is missing$/],
  ['{"manifestVersion":1,"id":"a","name":"A","typo":1}', /^typo isn't known$/],
  ['{"manifestVersion":1,"id":"a","name":"A","commands":[{"title":1}]}', /^commands\[0\]\.title must be a text$/],
  ['{"manifestVersion":1,"id":"a","name":"A"}', /^Add a sidebar, commands or content\.$/],
  [
    '{"manifestVersion":1,"id":"a","name":"A","commands":[{"title":"B","url":"http://b.example"}]}',
    /^Commands need HTTPS links\.$/,
  ],
])("%s is refused with a reason, and never saved", (value, reason) => {
  expect(judgeManifest(value).problem).toMatch(reason)
  // The save click is sent even though the editor would disable its button, so the update itself
  // has to refuse.
  expect(after(stateWith(), { _tag: "EditedManifest", value }, { _tag: "ClickedSaveManifest" })[1]).toEqual([])
})

test("what a mod may do is said in one line", () => {
  const summaryOf = (id: string, compact = false) => modAccessSummary(galleryModOf(id)!.manifest, compact)
  // The source address is cut down to its host, and the commands add the second part.
  expect(summaryOf("news.hacker")).toBe("hn.algolia.com every 15 min · Command palette")
  expect(summaryOf("vesk.files")).toBe("Runs JavaScript on docs.example.com and subdomains")
  // The first part, about the isolated frame, is sliced off; what remains shows that compact mode
  // keeps the saved data and context menu phrases but no places.
  expect(summaryOf("vesk.focus", true).split(" · ").slice(1)).toEqual([
    "Saves data in this profile across restarts and updates",
    "Page context menu",
  ])
})
