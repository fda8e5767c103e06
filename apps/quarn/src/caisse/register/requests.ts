import type { TillResponse } from "../environment.ts"
import type { Till } from "../till.ts"
import { type Payload, type RegisterAnswer, RegisterFailure, type RegisterReply } from "./register-client.ts"

/** No operation may keep the till waiting for longer. */
const REGISTER_ABORT_MS = 60_000

/** A question can be asked again. */
const QUESTION_ABORT_MS = 15_000

const JSON_HEADERS = { "content-type": "application/json", accept: "application/json" }

/** `null` when the body isn't a JSON record. */
const replyOf = async (response: TillResponse): Promise<RegisterReply | null> => {
  try {
    const body: unknown = await response.json()
    return typeof body === "object" && body !== null ? body : null
  } catch {
    return null
  }
}

const withLimit = async <Result>(
  { setTimeout, clearTimeout }: Till["environment"],
  millis: number,
  run: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> => {
  const limit = new AbortController()
  const timer = setTimeout(() => limit.abort(), millis)
  try {
    return await run(limit.signal)
  } catch (cause) {
    throw cause instanceof RegisterFailure ? cause : new RegisterFailure("network", { cause })
  } finally {
    clearTimeout(timer)
  }
}

/** A POST. When the sign-in has ended, the page leaves for a new one. */
export const post = (till: Till, address: string, body: Payload): Promise<RegisterAnswer> =>
  withLimit(till.environment, REGISTER_ABORT_MS, async (signal) => {
    const request = { method: "POST", headers: JSON_HEADERS, body: JSON.stringify(body), signal }
    const response = await till.environment.fetch(address, request)
    if (response.status === 401) {
      till.go("/auth/login?return=%2Fapp%2Fpos")
      throw new RegisterFailure("auth")
    }
    return { status: response.status, j: (await replyOf(response)) ?? {} }
  })

/** A GET: `reply` is `null` when the body says nothing. */
export const get = (
  till: Till,
  address: string,
): Promise<{ readonly status: number; readonly reply: RegisterReply | null }> =>
  withLimit(till.environment, QUESTION_ABORT_MS, async (signal) => {
    const response = await till.environment.fetch(address, { headers: { accept: "application/json" }, signal })
    return { status: response.status, reply: await replyOf(response) }
  })
