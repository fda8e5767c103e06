/*
 * Decodes payloads as a request would receive them and checks what comes out: a readable sentence
 * for a wrong field, or the decoded value.
 */
import { Exit, Schema } from "effect"
import { expect, test } from "vitest"
import { payloadCodec } from "./payload.ts"
import { ControlRpcs, type RequestName } from "./requests.ts"

/**
 * Returns an Exit, so a failure is a value to compare and nothing is thrown.
 */
const read = (name: RequestName, payload: unknown) => {
  const { payloadSchema } = ControlRpcs.requests.get(name)!
  return Schema.decodeUnknownExit(payloadCodec(payloadSchema as Schema.Codec<unknown>))(payload)
}

// A nested field is named by its whole path, as in manifest.title.
test.each<[RequestName, object, string]>([
  ["mod_save", { manifest: { manifestVersion: 1, id: "tea", name: "Tea", title: "" } }, "no field manifest.title"],
  ["click", {}, "The field ref is missing"],
  ["tab_history", { go: "up" }, 'The field go is wrong: expected "back" | "forward" | "reload"'],
])("%s refuses %j in a sentence", (name, payload, sentence) => {
  expect(String(read(name, payload))).toContain(sentence)
})

test("a field that a request doesn't know is left out", () => {
  expect(read("text", { tab: "1", tabId: "2" })).toEqual(Exit.succeed({ tab: "1" }))
})

// "AQID" is Base64 for the bytes 1, 2 and 3.
test("bytes come as text", () => {
  expect(read("screenshot_styled", { image: "AQID" })).toEqual(Exit.succeed({ image: new Uint8Array([1, 2, 3]) }))
})
