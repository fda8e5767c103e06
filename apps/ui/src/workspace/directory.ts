import { manageOrigin, managePage, workspacePattern } from "@ferrune/protocol"
import { Option, Schema } from "effect"
import { listAt, type Memory, type MemoryChanges } from "./memory.ts"

const Person = Schema.Struct({ name: Schema.String, organisation: Schema.String, role: Schema.String })
export type Person = typeof Person.Type

const Space = Schema.Struct({
  key: Schema.String.check(Schema.isPattern(workspacePattern)),
  name: Schema.String,
  host: Schema.String,
})
export type Space = typeof Space.Type

const Directory = Schema.Struct({
  person: Schema.NullOr(Person),
  spaces: Schema.Array(Space),
  tasks: Schema.NullOr(Schema.Number),
  meetings: Schema.Array(Schema.String),
})

const decode = Schema.decodeUnknownOption(Schema.fromJsonString(Directory))

/** Who is signed in, their workspaces and their day, as the assistant tells it. */
export const directoryOf = (value: string | undefined): typeof Directory.Type | undefined =>
  Option.getOrUndefined(decode(value))

/** Opens a workspace in the management app. */
export const switchUrl = (key: string): string => managePage(`/api/manage/switch?ws=${key}&next=/manage`)

/** The workspace that such an address leads to, or the empty text. */
export const switchKey = (address: string): string => {
  const url = URL.parse(address)
  return url?.origin === manageOrigin ? (url.searchParams.get("ws") ?? "") : ""
}

export const spaceRow = ({ key, name, host }: Space) => ({
  title: host || name,
  detail: host,
  url: switchUrl(key),
  group: name,
})

const MOST_RECENT = 8

export const recentSpaces = (memory: Memory, profile: string): ReadonlyArray<string> =>
  listAt(memory, `ferrune.recent.${profile}`)

export const recentChange = (memory: Memory, profile: string, scope: string): MemoryChanges => {
  if (!workspacePattern.test(scope)) return {}
  const others = recentSpaces(memory, profile).filter((other) => other !== scope)
  return { [`ferrune.recent.${profile}`]: [scope, ...others].slice(0, MOST_RECENT).join("|") }
}

export const nameOf = ({ name, organisation }: Person): string => name || organisation || "Ferrune"

export const initialsOf = (name: string): string =>
  name
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, 2)
    .map((word) => word.charAt(0).toUpperCase())
    .join("")
