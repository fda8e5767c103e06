/*
 * Checks the order, the single answer and the cancelling of held sign-ins by noting each callback
 * with its host.
 */
import { TabId } from "@ferrune/protocol"
import { expect, it } from "vitest"
import { makeSignIns } from "./sign-ins.ts"

it("answers each sign-in once, the earliest of a tab first, and cancels the rest of a tab that leaves", () => {
  const signIns = makeSignIns()
  const answers: Array<ReadonlyArray<unknown>> = []
  const ask = (host: string, tab = TabId.make("1")) =>
    signIns.add({ tab, host, realm: "", proxy: false }, (...credentials) => answers.push([host, ...credentials]))
  const [a, b] = [ask("a.test"), ask("b.test")]
  ask("c.test")
  ask("d.test", TabId.make("2"))
  expect(signIns.first(a.tab)).toBe(a)
  signIns.answer(a.id, { username: "ann", password: "" })
  // The second answer to the same id is ignored, so "a.test" appears once below.
  signIns.answer(a.id, null)
  signIns.answer(b.id, null)
  // Cancels "c.test" without credentials, while the other tab's "d.test" goes on waiting.
  signIns.forget(a.tab)
  expect(answers).toEqual([["a.test", "ann", ""], ["b.test"], ["c.test"]])
  expect(signIns.first(TabId.make("2"))?.host).toBe("d.test")
})
