/*
 * Checks the install note and then how long a pasted link lives in the whole settings layer. The
 * second test runs message sequences through Settings, so closing, reopening and switching profile
 * are covered as well as the section's own messages. Its cases differ in whether the settings are
 * open when a change arrives.
 */
import { type Extension, type ExtensionInstall, ProfileId } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someProfile, someState } from "../../../../../../packages/protocol/src/testing.ts"
import { sendCommand } from "../../../bridge/index.ts"
import { after, changed, ran } from "../../layer/testing.ts"
import { Settings } from "../index.ts"
import { extensionInstallNote } from "./install-note.ts"

const id = "abcdefghijklmnopabcdefghijklmnop"
const link = `https://store.example/detail/some-name/${id.toUpperCase()}?hl=en`
const extension: Extension = { id, origin: `chrome-extension://${id}`, name: "One", version: "1", pinned: true }
/**
 * Opens the settings at the extensions section, unlike a bare someState(), which the second test
 * uses for closed settings.
 */
const stateWith = (extensions: ReadonlyArray<Extension> = [], extensionInstall: ExtensionInstall | null = null) =>
  someState({ extensions, extensionInstall, overlay: { _tag: "Settings", section: "Extensions" } })

test.each([
  [link, stateWith(), "ready", /Press Enter/],
  [link, stateWith([extension]), "done", /already installed/],
  ["news.example", stateWith(), "error", /Paste a link/],
  ["", stateWith([], { _tag: "Installing", id }), "busy", /Installing/],
  [link, stateWith([], { _tag: "Failed", id, message: "No network" }), "error", /^Could not install it: No network$/],
])("after %s the note says how things stand", (input, shown, tone, text) => {
  // The busy row has an empty input, which shows that a running install is reported whatever the
  // field holds.
  expect(extensionInstallNote(input, shown)).toMatchObject({ tone, text: expect.stringMatching(text) })
})

test("a pasted link waits while the settings are closed, until the open ones show its extension or another profile", () => {
  const pasted = { _tag: "UpdatedExtensionInput", value: link } as const
  const install = { _tag: "ClickedInstallTyped" } as const
  const open = changed(stateWith())
  // Closing takes two steps: the state without the overlay, then the end of the exit wait.
  const closed = [changed(someState()), { _tag: "CompletedWaitForExit" }] as const
  const back = after(Settings, open, pasted, { _tag: "ClickedSection", section: "About" }, ...closed, open)
  // The link outlived a change of section and a full close, so installing still finds its id.
  expect(ran(Settings, back, install)).toEqual([sendCommand({ _tag: "InstallExtension", id })])
  const there = changed(stateWith([extension]))
  // The extension arrives after the paste, so the field has done its work and is emptied.
  expect(after(Settings, open, pasted, there).extensions.input).toBe("")
  // Here it was present before the paste, so its showing again is no arrival and the link stays.
  expect(after(Settings, there, pasted, there).extensions.input).toBe(link)
  const other = ProfileId.make("other")
  const elsewhere = { profiles: [someProfile({ id: other })], activeProfileId: other }
  // A profile change seen while the settings are closed leaves the link alone; the same change
  // with them open, in the next check, empties it.
  expect(after(Settings, open, pasted, ...closed, changed(someState(elsewhere))).extensions.input).toBe(link)
  expect(after(Settings, open, pasted, changed({ ...stateWith(), ...elsewhere })).extensions.input).toBe("")
})
