import { Exit, Schema } from "effect"
import { expect, test } from "vitest"
import { strictCodec } from "./payload.ts"
import { ControlRpcs, type RequestName } from "./requests.ts"

const read = (name: RequestName, payload: unknown) => {
  const { payloadSchema } = ControlRpcs.requests.get(name)!
  return Schema.decodeUnknownExit(strictCodec(payloadSchema as Schema.Codec<unknown>))(payload)
}

test.each<[RequestName, object, string]>([
  ["text", { tabId: "1" }, "There is no field tabId: the fields are tab, ref"],
  ["state", { tab: "1" }, "There is no field tab: this takes none"],
  ["fill_form", { fields: [{ ref: "e1", text: "a" }] }, "There is no field fields[0].text: the fields are ref, value"],
  ["click", {}, "The field ref is missing"],
  ["tab_history", { go: "up" }, 'The field go is wrong: expected "back" | "forward" | "reload"'],
])("%s refuses %j in a sentence", (name, payload, sentence) => {
  expect(String(read(name, payload))).toContain(sentence)
})

test("bytes come as text", () => {
  expect(read("screenshot_styled", { image: "AQID" })).toEqual(Exit.succeed({ image: new Uint8Array([1, 2, 3]) }))
})
