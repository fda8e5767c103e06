/*
 * Tests the site controls as a layer, without drawing them. States of the browser and messages are
 * played in order to reach a model, and then either the model's feedback is checked or one more
 * message is run to see which commands it gives. The order within each sequence matters, because a
 * state that arrives can change the model as a message does.
 */
import { BoostId, emptyBoost, type PermissionSetting, type Site, type SiteCapture } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someState } from "../../../../../packages/protocol/src/testing.ts"
import { sendCommand } from "../../bridge/index.ts"
import { after, changed, ran } from "../layer/testing.ts"
import { SiteControls } from "./index.ts"
import { captureLabel } from "./labels.ts"

/**
 * Gives the change to a state in which the controls are open on a plain site. The overrides
 * replace whole fields, so a test that sets one permission has to list them all.
 */
const open = (over: Partial<Site>) => {
  const permissions = { Camera: "Ask", Microphone: "Ask", Location: "Ask", Notifications: "Ask", Apps: "Ask" } as const
  const site: Site = { origin: null, permissions, muted: false, zoom: 100, boostHost: null, boost: null, ...over }
  return changed(someState({ overlay: { _tag: "SiteControls", anchor: { x: 0, y: 0, width: 0, height: 0 } }, site }))
}

test("each click takes a permission one step further from what the browser holds now", () => {
  const settings: ReadonlyArray<PermissionSetting> = ["Ask", "Allow", "Block"]
  // Each setting starts from a fresh model, so the next step can only come from the browser's
  // state: Ask leads to Allow, Allow to Block, and Block back to Ask.
  const sent = settings.flatMap((Camera) => {
    const permissions = { Camera, Microphone: "Ask", Location: "Ask", Notifications: "Ask", Apps: "Ask" } as const
    return ran(SiteControls, after(SiteControls, open({ permissions })), {
      _tag: "ClickedPermission",
      permission: "Camera",
    })
  })
  const set = (setting: PermissionSetting) => sendCommand({ _tag: "SetSitePermission", permission: "Camera", setting })
  expect(sent).toEqual([set("Allow"), set("Block"), set("Ask")])
})

test("a picture is told of once the browser says what became of it, and only while the controls are open", () => {
  const capture: SiteCapture = { id: 2, copied: true, saved: false }
  // The state already holds an earlier picture, with id 1, before the click.
  const before = open({ capture: { id: 1, copied: true, saved: true } })
  // The same state coming again brings no new picture, so the old one isn't mistaken for the
  // answer to the click.
  expect(after(SiteControls, before, { _tag: "ClickedScreenshot" }, before).feedback).toBeNull()
  const told = after(SiteControls, before, { _tag: "ClickedScreenshot" }, open({ capture }))
  expect(told.feedback).toEqual({ _tag: "TookScreenshot", capture })
  // The controls close before the new picture is known, so opening them again along with it tells
  // nothing.
  expect(after(SiteControls, before, changed(someState()), open({ capture })).feedback).toBeNull()
})

test.each([
  [true, true, "Copied, and Saved to Downloads"],
  [true, false, "Copied, but Not Saved"],
  [false, true, "Saved to Downloads, but Not Copied"],
  [false, false, "Couldn’t Take a Screenshot"],
])("copied: %s, saved: %s is told as %o", (copied, saved, text) => {
  expect(captureLabel({ copied, saved })).toBe(text)
})

test("only code that was typed is saved, and a site without a boost has none to change", () => {
  // Starts with both kinds of code, so that leaving one untouched can be seen in what is sent.
  const boost = { ...emptyBoost(BoostId.make("one"), "shop.example"), css: "p {}", js: "run()" }
  const shown = open({ boost })
  const typing = [shown, { _tag: "ClickedEditCode" }, { _tag: "UpdatedBoostCss", value: "b {}" }] as const
  const save = { _tag: "ClickedSaveCode" } as const
  // The change holds only the CSS. The script "run()" was never typed over and must not be sent
  // along.
  const sent = sendCommand({ _tag: "ChangeBoost", id: boost.id, change: { css: "b {}" } })
  expect(ran(SiteControls, after(SiteControls, ...typing), save)).toEqual([sent])
  // Finishes the closing in full before the controls open again; the typed code has to outlast it
  // and still be saved.
  const closed = [changed(someState()), { _tag: "CompletedWaitForExit" }] as const
  expect(ran(SiteControls, after(SiteControls, ...typing, ...closed, shown), save)).toEqual([sent])
  // The typed code belongs to boost "one", so saving on a site with boost "two" sends nothing.
  const elsewhere = open({ boost: emptyBoost(BoostId.make("two"), "other.example") })
  expect(ran(SiteControls, after(SiteControls, ...typing, elsewhere), save)).toEqual([])
  expect(ran(SiteControls, after(SiteControls, open({})), { _tag: "ClickedBoostTint", tint: "Sky" })).toEqual([])
})
