/*
 * Checks the install note for the states an install can be in, then follows a typed link through
 * the update function. The second test feeds each resulting model into the next step, because
 * whether the field is emptied depends on what the model remembers.
 */
import type { Extension, ExtensionInstall } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someState } from "../../../../../../packages/protocol/src/testing.ts"
import { sendCommand } from "../../../bridge/index.ts"
import { extensionInstallNote, initial, update } from "./update.ts"

const id = "abcdefghijklmnopabcdefghijklmnop"
/**
 * The id is upper-cased so that the tests also cover links whose case differs from the stored id.
 */
const link = `https://store.example/detail/some-name/${id.toUpperCase()}?hl=en`
const extension: Extension = { id, name: "One", version: "1", pinned: true }
const stateWith = (extensions: ReadonlyArray<Extension> = [], extensionInstall: ExtensionInstall | null = null) =>
  someState({ extensions, extensionInstall })

test.each([
  [link, stateWith(), "ready", /Press Enter/],
  [link, stateWith([extension]), "done", /already installed/],
  ["news.example", stateWith(), "error", /Paste a link/],
  ["", stateWith([], { _tag: "Installing", id }), "busy", /Installing/],
  [link, stateWith([], { _tag: "Failed", id, message: "No network" }), "error", /^Could not install it: No network$/],
])("after %s the note says how things stand", (input, shown, tone, text) => {
  expect(extensionInstallNote(input, shown)).toMatchObject({ tone, text: expect.stringMatching(text) })
})

test("a typed extension is installed once, and the field is empty when it is there", () => {
  const typed = { ...initial, input: link }
  const enter = { _tag: "PressedExtensionInputEnter" } as const
  // Sending the install leaves the typed link in place; it goes only when the extension turns up.
  expect(update(typed, enter, { shown: stateWith() })).toEqual([typed, [sendCommand({ _tag: "InstallExtension", id })]])
  // Already installed, so the model comes back alone, with no command.
  expect(update(typed, enter, { shown: stateWith([extension]) })).toEqual([typed])
  const shown = stateWith([extension])
  const [after] = update(typed, { _tag: "ChangedBrowserState", state: shown }, { shown })
  expect(after.input).toBe("")
  const again = { ...after, input: link }
  // Message and state equal those of the step that emptied the field; only the model differs. An
  // extension that was already known does not wipe a link typed after it.
  expect(update(again, { _tag: "ChangedBrowserState", state: shown }, { shown })[0].input).toBe(link)
})
