/*
 * Feeds a port plain and packed messages in turn under Node.js, one of them packed wrongly, and
 * checks by a single listener's record that order holds and only the broken one drops out.
 */
import { deflateRawSync } from "node:zlib"
import { expect, test, vi } from "vitest"
import { openPort } from "./port.ts"

test("what comes behind a packed message waits for it, and no longer", async () => {
  // Chromium has it, Node.js doesn't yet.
  vi.stubGlobal("Uint8Array", Object.assign(Uint8Array, { fromBase64: (text: string) => Buffer.from(text, "base64") }))
  const port = openPort()
  const heard: Array<unknown> = []
  port.on("state", (payload) => heard.push(payload))
  const pack = (value: unknown) => deflateRawSync(JSON.stringify(value)).toString("base64")
  const failures = vi.fn()
  vi.stubGlobal("reportError", failures)
  ferruneReceive("state", 1)
  ferruneUnpack("state", pack({ tabs: ["é"] }))
  ferruneReceive("state", 2)
  ferruneUnpack("state", "AAAA")
  ferruneReceive("state", 3)
  // Plain 2 and 3 already queue behind the packed ones.
  expect(heard).toEqual([1])
  await vi.waitFor(() => expect(heard).toEqual([1, { tabs: ["é"] }, 2, 3]))
  expect(failures).toHaveBeenCalledOnce()
  ferruneReceive("state", 4)
  // The queue is empty again, so delivery is synchronous.
  expect(heard.at(-1)).toBe(4)
})
