/*
 * Checks the limits of several schemas by decoding values just inside and just outside them. Each
 * case goes through one helper that turns the result into true or false, so a whole row of lengths
 * is compared at once.
 */
import { Option, Schema } from "effect"
import { expect, test } from "vitest"
import { FeedbackReport } from "./settings/feedback.ts"
import { SyncRequest, SyncStatus } from "./settings/sync.ts"
import { Backdrop } from "./themes/theme.ts"

/**
 * Decoding to an Option turns a refusal into false instead of an exception.
 */
const accepts = (schema: Schema.Codec<unknown>, value: unknown) =>
  Option.isSome(Schema.decodeUnknownOption(schema)(value))

test("passphrases, reports and backdrops are refused beyond their limits", () => {
  // Passphrases of 12 to 1024 characters pass, both ends included.
  const join = (length: number) => accepts(SyncRequest, { _tag: "Join", passphrase: "x".repeat(length) })
  expect([11, 12, 1024, 1025].map(join)).toEqual([false, true, true, false])

  const report = (length: number) =>
    accepts(FeedbackReport, {
      kind: "Bug",
      title: "x".repeat(length),
      details: "",
      diagnostics: null,
      screenshot: null,
    })
  expect([0, 1, 200, 201].map(report)).toEqual([false, true, true, false])

  const backdrop = (count: number, grain: number) =>
    accepts(Backdrop, { colors: Array(count).fill("#123456"), intensity: 1, grain, scheme: "Dark" })
  // One to three colours are accepted, and a grain of up to 1.
  expect([backdrop(0, 0), backdrop(1, 0), backdrop(3, 1), backdrop(4, 0), backdrop(1, 1.01)]).toEqual([
    false,
    true,
    true,
    false,
    false,
  ])
})

test("a missing choice differs from null", () => {
  // The key may be left out, but when it is there null is no valid value.
  const status = { connected: false, busy: false, lastSync: null, problem: null }
  expect([accepts(SyncStatus, status), accepts(SyncStatus, { ...status, dropbox: null })]).toEqual([true, false])
})
