/*
 * Checks when the sync form can be submitted, and that a submit empties it and shows the
 * passphrase only in the request.
 */
import type { SyncStatus } from "@ferrune/protocol"
import { Redacted } from "effect"
import { expect, test, vi } from "vitest"
import { ShellBridge } from "../../bridge/index.ts"
import { type SyncForm, type SyncMode, update } from "./sync-form.ts"
import { offersOf } from "./sync-settings.tsx"

const OFF: SyncStatus = { connected: false, busy: false, lastSync: null, problem: null }

const form = (mode: SyncMode, passphrase: string, confirmation = ""): SyncForm => ({
  mode,
  passphrase: Redacted.make(passphrase),
  confirmation: Redacted.make(confirmation),
})

test.each([
  ["eleven letters between spaces", form("Join", "  abcdefghijk  "), false],
  ["twelve letters", form("Join", "abcdefghijkl"), true],
  ["a confirmation that differs", form("Create", "abcdefghijkl", "abcdefghijkl "), false],
  ["a confirmation that agrees", form("Create", "abcdefghijkl", "abcdefghijkl"), true],
])("the form can be sent or not with %s", (_, filled, canSend) => {
  // The status names the form's own mode for Dropbox, so that the Dropbox offer is there too and
  // three come back: Dropbox, folder and cancel. The first two share one check; cancel stays
  // enabled.
  const offers = offersOf(filled, { ...OFF, dropbox: filled.mode ?? "Join" })
  expect(offers.map(({ disabled }) => !disabled)).toEqual([canSend, canSend, true])
})

test("sending empties the form, and only the request shows the passphrase", () => {
  // The spy records what reaches the bridge, where the passphrase is plain text again.
  const sync = vi.spyOn(ShellBridge, "sync")
  const filled = form("Join", "correct horse battery")
  const [emptied, commands = []] = update(filled, { _tag: "Submit", operation: "Join", dropbox: true })
  // update only describes its commands, so the test has to run them itself.
  for (const command of commands) command.run(new AbortController().signal)
  expect(sync.mock.calls).toEqual([[{ _tag: "Join", passphrase: "correct horse battery", dropbox: true }]])
  expect([emptied.mode, Redacted.value(emptied.passphrase)]).toEqual([null, ""])
  // Redacted becomes a placeholder in JSON, so neither the filled form nor the command gives the
  // words away.
  expect(JSON.stringify([filled, commands])).not.toContain("horse")
})
