/*
 * Checks which failed commands `unlessGone` logs and which it passes over, with a DevTools
 * connection over two in-memory streams. The test plays the browser: it reads the command from
 * `output` and writes an error to `input`. The result is undefined either way; only the number of
 * logged lines differs.
 */
import { once } from "node:events"
import { PassThrough } from "node:stream"
import { expect, test, vi } from "vitest"
import { DevTools } from "./devtools.ts"
import { readMessage, writeMessage } from "./devtools-messages.ts"
import { unlessGone } from "./unless-gone.ts"

test.each([
  ["silent about a page that has gone", "Not attached to an active page", 0],
  ["silent about a document that has gone", "Cannot find context with specified id", 0],
  ["loud about a wrong parameter", "Invalid parameters", 1],
  ["loud about a command that there isn't", "'Page.fly' wasn't found", 1],
])("what waits for an answer is %s", async (_, message, lines) => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {})
  const [input, output] = [new PassThrough(), new PassThrough()]
  const answer = unlessGone(new DevTools(input, output).browser.send("Page.fly"))
  const [sent] = (await once(output, "data")) as [Buffer]
  // A reply is matched to its command by id, so the error has to carry the one just sent.
  const { id } = readMessage(sent) as { id: number }
  input.write(writeMessage({ id, error: { message } }))
  expect(await answer).toBeUndefined()
  expect(log).toHaveBeenCalledTimes(lines)
})
