/*
 * Decides what each sidebar message does to the model and which commands follow. Resizing runs
 * from press to release around resizeFrom, and the downloads button uses hoveringBucket to tell a
 * rest of the pointer from a passing one. Menus open in two steps: the button is measured first,
 * and the answer carries its place into the command.
 */
import { measureElement } from "@ferrune/interface/runtime"
import { clampSidebarWidth, scopedLink } from "@ferrune/protocol"
import { sendCommand, wait } from "../../bridge/index.ts"
import type { Rules } from "../rules.ts"
import type { SidebarMessage } from "./message.ts"

const HOVER_INTENT_MS = 140

const WaitForHoverIntent = wait("bucket/WaitForHoverIntent")

/**
 * Expanded is false for a hover and true for a click, and travels with the measurement to the
 * final command.
 */
const measureBucket = (expanded: boolean) =>
  measureElement("App.bucket", (anchor) => ({ _tag: "CompletedMeasureBucket", anchor, expanded }) as const)

export const sidebarRules: Rules<SidebarMessage> = {
  ClickedFerruneApp: (model, { url }) => [
    model,
    [sendCommand({ _tag: "OpenTab", input: scopedLink(url, model.browser?.workspaceId ?? "") })],
  ],
  ClickedNew: (model) => [
    model,
    [measureElement("App.newMenu", (anchor) => ({ _tag: "CompletedMeasureNew", anchor }))],
  ],
  CompletedMeasureNew: (model, { anchor }) => [
    model,
    anchor === null ? [] : [sendCommand({ _tag: "ShowNewMenu", anchor })],
  ],
  PressedSidebarEdge: (model) =>
    model.browser === null
      ? [model]
      : [{ ...model, resizeFrom: model.browser.sidebarWidth }, [sendCommand({ _tag: "BeginSidebarResize" })]],
  DraggedSidebarEdge: (model, { dx }) => {
    const { browser, resizeFrom } = model
    if (browser === null || resizeFrom === null) return [model]
    // Reckoned from the width at the press, so dx must be the whole way since then: 240 and 30
    // give 270 before clamping. At a limit the width stays equal and no command is sent.
    const width = clampSidebarWidth(resizeFrom + dx)
    return [model, width === browser.sidebarWidth ? [] : [sendCommand({ _tag: "ResizeSidebar", width })]]
  },
  ReleasedSidebarEdge: (model) => [{ ...model, resizeFrom: null }, [sendCommand({ _tag: "EndSidebarResize" })]],
  EnteredBucket: (model) => [
    { ...model, hoveringBucket: true },
    [WaitForHoverIntent({ millis: HOVER_INTENT_MS }, () => ({ _tag: "CompletedHoverIntent" }))],
  ],
  LeftBucket: (model) => [{ ...model, hoveringBucket: false }],
  // Leaving doesn't cancel the wait, so the hover is checked again when it ends. An open overlay,
  // or no browser yet, also stops it.
  CompletedHoverIntent: (model) => [
    model,
    model.hoveringBucket && model.browser?.overlay === null ? [measureBucket(false)] : [],
  ],
  // Clearing the hover keeps a wait that is still running from asking for the small view after the
  // click.
  ClickedBucket: (model) => [{ ...model, hoveringBucket: false }, [measureBucket(true)]],
  // Unlike the New menu, the downloads open even with a null anchor.
  CompletedMeasureBucket: (model, { anchor, expanded }) => [
    model,
    [sendCommand({ _tag: "OpenDownloads", anchor, expanded })],
  ],
}
