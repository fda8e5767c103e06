import { MAX_MESSAGE_CHARS } from "@ferrune/control"
import { expect, test } from "vitest"
import { wireFormat } from "./wire-format.ts"

const PIECE = 64 * 1024

test("a long message comes in many pieces, and one that is too long is refused", () => {
  const { decode } = wireFormat.makeUnsafe()
  const send = (text: string): ReadonlyArray<unknown> => {
    const bytes = Buffer.from(text)
    const pieces = Array.from({ length: Math.ceil(bytes.length / PIECE) }, (_, at) =>
      bytes.subarray(at * PIECE, (at + 1) * PIECE),
    )
    return pieces.flatMap((piece) => decode(piece))
  }
  const image = "ä".repeat(1_000_000)
  const messages = send(`${JSON.stringify({ _tag: "Ack", image })}\n{"_tag":"Eof"}\n`)
  expect(messages).toEqual([{ _tag: "Ack", image }, { _tag: "Eof" }])
  expect(() => send("x".repeat(MAX_MESSAGE_CHARS + 1))).toThrow()
})

test("a line that is no message keeps none from being read", () => {
  const { decode } = wireFormat.makeUnsafe()
  expect(decode('5\n{"_tag":\nnull\n{"_tag":"Eof"}\n')).toEqual([{}, {}, { _tag: "Eof" }, { _tag: "(no JSON)" }])
})

test("an answer that is too long for a message is refused", () => {
  const { encode } = wireFormat.makeUnsafe()
  const answer = (value: string) => String(encode({ _tag: "Exit", requestId: "1", exit: { _tag: "Success", value } }))
  expect(JSON.parse(answer("short"))).toMatchObject({ requestId: "1", exit: { value: "short" } })
  expect(answer("x".repeat(MAX_MESSAGE_CHARS))).toMatch(
    /"requestId":"1".*"Invalid".*The answer has 65 MB, more than the 64 MB/,
  )
})
