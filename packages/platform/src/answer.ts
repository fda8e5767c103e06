/*
 * Builds a web answer from a body already in memory, with defaults for whatever the options leave
 * out. Text and JSON are both read through the bytes, and nothing is used up, so a body can be
 * read repeatedly.
 */
import type { WebAnswer } from "@ferrune/engine"

interface AnswerOptions {
  readonly status?: number
  readonly statusText?: string
  readonly url?: string
  readonly headers?: Iterable<readonly [string, string]> | Readonly<Record<string, string>>
}

const headersOf = (sent: NonNullable<AnswerOptions["headers"]>): WebAnswer["headers"] => {
  const headers = new Map<string, string>()
  // Pairs and maps are iterable and taken as they are; a plain record has to be turned into pairs
  // first.
  for (const [name, value] of Symbol.iterator in sent ? sent : Object.entries(sent)) {
    // Names ignore case and repeated ones are joined: `A: 1` and `a: 2` read as `1, 2`.
    const known = headers.get(name.toLowerCase())
    headers.set(name.toLowerCase(), known === undefined ? value : `${known}, ${value}`)
  }
  return { get: (name) => headers.get(name.toLowerCase()) ?? null, [Symbol.iterator]: () => headers.entries() }
}

export const answerWith = (body: string | Uint8Array | null, options: AnswerOptions = {}): WebAnswer => {
  const { status = 200, statusText = "", url = "", headers = {} } = options
  const bytes = async () => (typeof body === "string" ? new TextEncoder().encode(body) : (body ?? new Uint8Array()))
  const text = async () => new TextDecoder().decode(await bytes())
  return {
    url,
    status,
    statusText,
    ok: status >= 200 && status < 300,
    headers: headersOf(headers),
    bytes,
    text,
    json: async () => JSON.parse(await text()),
  }
}
