/*
 * Checks the writer and reader of the pipe's messages against each other, then against bytes the
 * writer never makes, and last for messages that share one buffer.
 */
import { expect, it } from "vitest"
import { messageSize, readMessage, writeMessage } from "./devtools-messages.ts"

const MESSAGE = {
  text: ["", "plain", "ünïcödé", "\u{1f600}", "\ud800 alone", "x".repeat(1_000_000), "é".repeat(70_000)],
  numbers: [0, 23, 24, 255, 256, 65_536, 2 ** 31 - 1, 2 ** 31, -1, -25, -(2 ** 31), -(2 ** 31) - 1, 1.5, -1e300],
  nested: [{ a: { b: [[], {}, null, true, false] } }, JSON.parse('{"__proto__":{"x":1}}')],
}

it("takes every kind of value there and back", () => {
  const bytes = writeMessage({ ...MESSAGE, left: undefined })
  expect(messageSize(bytes.subarray(0, 7))).toBe(bytes.length)
  // Comparing outside expect keeps a failure from printing a megabyte of text.
  expect(JSON.stringify(readMessage(bytes)) === JSON.stringify(MESSAGE)).toBe(true)
})

it("reads what only Chromium writes, and refuses what it can't read", () => {
  // 0xd6 marks binary, 0x43 announces three bytes, and these come back as base64.
  expect(readMessage(Buffer.from("d643010203", "hex"))).toBe("AQID")
  const bytes = writeMessage({ a: ["text", 1.5, { b: 70_000 }] })
  for (let size = 0; size < bytes.length; size++) expect(() => readMessage(bytes.subarray(0, size))).toThrow()
  // Each byte opens another array, so the reader runs out of stack.
  expect(() => readMessage(Buffer.alloc(1_000_000, 0x9f))).toThrow()
  expect(messageSize(Buffer.from('{"id":1}'))).toBeUndefined()
})

it("leaves a message as it is while others are written", () => {
  const texts = Array.from({ length: 40 }, (_, at) => "é".repeat(at * 100))
  // Together these outgrow the 64 KiB room, so it is replaced while earlier messages still point
  // into the old one.
  const messages = texts.map((text) => writeMessage({ text, more: [text] }))
  expect(messages.map(readMessage)).toEqual(texts.map((text) => ({ text, more: [text] })))
})
