/*
 * Runs the profile editor's layer without drawing it: `after` plays messages and browser states
 * into a model, and `ran` tells which commands one more message gives.
 */
import { DEFAULT_PROFILE_ID, ProfileId } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someState } from "../../../../../packages/protocol/src/testing.ts"
import { sendCloseOverlay, sendCommand } from "../../bridge/index.ts"
import { after, changed, ran } from "../layer/testing.ts"
import { ProfileEditor } from "./index.ts"

const anchor = { x: 0, y: 0, width: 0, height: 0 }
/**
 * A different number of closed tabs makes a new browser state that has nothing to do with the
 * editor.
 */
const open = (id = DEFAULT_PROFILE_ID, closedTabs = 0) =>
  changed(someState({ overlay: { _tag: "EditProfile", id, anchor }, closedTabs }))
const typed = { _tag: "TypedName", value: "Atelier" } as const
const rename = sendCommand({ _tag: "RenameProfile", id: DEFAULT_PROFILE_ID, name: "Atelier" })

test("a typed name is kept by Enter and by a press beside the editor, not by Escape", () => {
  // The second state arrives in the middle of typing and must not cost the draft.
  const model = after(ProfileEditor, open(), typed, open(DEFAULT_PROFILE_ID, 1))
  expect(ran(ProfileEditor, model, { _tag: "PressedEnterInName" })).toEqual([rename])
  expect(ran(ProfileEditor, model, { _tag: "PressedBeside" })).toEqual([sendCloseOverlay, rename])
  expect(ran(ProfileEditor, model, { _tag: "PressedEscape" })).toEqual([sendCloseOverlay])
  // Enter has used up the draft, so a second Enter has nothing left to send.
  const saved = after(ProfileEditor, open(), typed, { _tag: "PressedEnterInName" })
  expect(ran(ProfileEditor, saved, { _tag: "PressedEnterInName" })).toEqual([])
})

test("it leaves when its profile is gone", () => {
  // No profile has this id, so the layer finds nothing to show, although the overlay is still
  // EditProfile.
  const model = after(ProfileEditor, open(), typed, open(ProfileId.make("gone")))
  expect(model.leaving).not.toBeNull()
})
