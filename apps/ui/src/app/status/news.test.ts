/*
 * Checks the words that `newsSince` makes of two browser states. Each case gives the expected news
 * and the later state; the earlier one is `before` each time.
 */
import { type BrowserState, type Download, DownloadId, ProfileId, PromptId } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someState } from "../../../../../packages/protocol/src/testing.ts"
import { newsSince } from "./news.ts"

/**
 * The default start is the present, later than `performance.timeOrigin`, so a download missing
 * from `before` is news. The case with a start of 0 lies before it and stays silent.
 */
const file = (name: string, state: Download["state"], startedAt = Date.now()): Download => ({
  id: DownloadId.make(name),
  name,
  state,
  startedAt,
  url: "https://a.example/",
  receivedBytes: 1,
  totalBytes: 1,
})

const question = {
  overlay: { _tag: "PermissionPrompt" },
  prompt: {
    id: PromptId.make("1"),
    origin: "https://a.example",
    embedder: null,
    permissions: ["Camera"],
    link: null,
  },
} as const

const before = { downloads: [file("a", "Progressing"), file("b", "Completed")] }

test.each<[news: string, now: Partial<BrowserState>]>([
  ["a downloaded", { downloads: [file("a", "Completed"), file("b", "Completed")] }],
  ["a could not be downloaded", { downloads: [file("a", "Interrupted")] }],
  ["c downloaded", { downloads: [file("c", "Completed"), ...before.downloads] }],
  ["a.example wants to use your camera", { ...before, ...question }],
  ["", { downloads: [file("a", "Cancelled"), file("from last week", "Completed", 0)] }],
  ["", { activeProfileId: ProfileId.make("other"), downloads: [file("theirs", "Completed")] }],
])("the news is %j", (news, now) => {
  const after = someState(now)
  expect(newsSince(someState(before), after)).toBe(news)
  // Between two states with the same content there is no news, so a finished download or an open
  // question isn't told twice.
  expect(newsSince(after, someState(now))).toBe("")
})
