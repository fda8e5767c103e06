/*
 * Checks how the offline pages change state by folding lists of messages over a closed model and
 * looking at the page that results. The effects that update returns beside the model are dropped,
 * so moving the focus is not covered.
 */
import { expect, test } from "vitest"
import type { Message } from "./message.ts"
import type { Model } from "./model.ts"
import { update } from "./update.ts"

const after = (...messages: ReadonlyArray<Message>): Model =>
  messages.reduce<Model>((model, message) => update(model, message)[0], { page: null })

/**
 * From a closed dialog this gives load 1, as the count starts at 0; each later load in a row adds
 * one.
 */
const chose: Message = { _tag: "ChosePage", id: "caisse" }
const ready: Message = { _tag: "HeardPage", signal: "quarn-ready" }
const late: Message = { _tag: "WaitedInVain" }

test.each<[string, ReadonlyArray<Message>, object | null]>([
  ["a page that comes after all is shown", [chose, late, ready], { status: "Ready", load: 1 }],
  [
    "loading again waits anew, in a frame of its own",
    [chose, late, { _tag: "ClickedReload" }],
    { status: "Opening", load: 2 },
  ],
  [
    "the shown page's own button changes nothing",
    [chose, ready, { _tag: "ClickedTab", id: "caisse" }],
    { status: "Ready", load: 1 },
  ],
  [
    "another page keeps the width that was chosen",
    [chose, { _tag: "ClickedWidth" }, { _tag: "ClickedTab", id: "tools" }],
    { id: "tools", narrow: true, status: "Opening", load: 2 },
  ],
  ["a page that is asked for again loads again", [chose, ready, chose], { status: "Opening", load: 2 }],
  ["a page may close the dialog", [chose, ready, { _tag: "HeardPage", signal: "quarn-close" }], null],
  ["a closed dialog hears nothing more", [chose, { _tag: "AskedToClose" }, ready, late], null],
])("%s", (_, messages, page) => {
  const shown = after(...messages).page
  // Other rows compare just the fields they list, so a field left out of a row is not checked.
  if (page === null) expect(shown).toBeNull()
  else expect(shown).toMatchObject(page)
})
