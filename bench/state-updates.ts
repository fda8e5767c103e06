/*
 * Times the encoding, decoding and applying of three updates to the same window: a full snapshot,
 * a change of one tab and a new order of all tabs. Each is applied to the same starting state, so
 * no run builds on the result of another.
 */
import { Schema } from "effect"
import { applyBrowserUpdate, BrowserUpdate } from "../packages/protocol/src/index.ts"
import { someProfile, someState, someTab } from "../packages/protocol/src/testing.ts"

/** What it costs a document to receive a push, for a window with 1,000 tabs. */

const tabs = Array.from({ length: 1000 }, (_, at) =>
  someTab(String(at), { favicon: `vesk-icon://tab/${at}`, color: "#d0e1cc", asleep: at > 20 }),
)
const profiles = Array.from({ length: 4 }, () => someProfile())
const state = someState({ tabs, profiles, activeTabId: tabs[0]!.id })
const snapshot: BrowserUpdate = { _tag: "Snapshot", revision: 1, state }
const oneTab: BrowserUpdate = { _tag: "Changes", revision: 2, fields: {}, tabs: [{ ...tabs[500]!, loading: true }] }
const moved: BrowserUpdate = { ...oneTab, tabs: [], order: tabs.map((tab) => tab.id).toReversed() }

const encode = Schema.encodeUnknownExit(BrowserUpdate)
const decode = Schema.decodeUnknownExit(BrowserUpdate)

const median = (run: () => unknown) => {
  // A hundred runs warm the code up, then 101 are timed, so index 50 is the exact middle.
  for (let round = 0; round < 100; round++) run()
  const times = Array.from({ length: 101 }, () => {
    const start = performance.now()
    run()
    return performance.now() - start
  })
  return `${times.toSorted((a, b) => a - b)[50]!.toFixed(3)} ms`
}

/**
 * Has to stay ahead of the loop below, whose many runs would warm the decoder.
 */
const first = performance.now()
decode(snapshot)
console.log("first snapshot decoded, cold", `${(performance.now() - first).toFixed(1)} ms`)
for (const [name, update] of Object.entries({ snapshot, oneTab, moved })) {
  console.log(name, {
    encode: median(() => encode(update)),
    decode: median(() => decode(update)),
    apply: median(() => applyBrowserUpdate({ revision: 1, state }, update)),
  })
}
