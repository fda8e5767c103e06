/*
 * Checks which commands the schema accepts and which it refuses, with builders that vary the one
 * value under test.
 */
import { Schema } from "effect"
import { expect, test } from "vitest"
import { ONE_PASSWORD_MOD } from "../mods/mod.ts"
import { ShellCommand } from "./command.ts"

const decode = Schema.decodeUnknownExit(ShellCommand)
/**
 * The length is what varies: 1 and 4096 are accepted, 0 and 4097 refused.
 */
const shared = (length: number) => ({
  _tag: "SetModState",
  profile: "default",
  id: "weather",
  instance: "i",
  value: "x".repeat(length),
})
const press = (alignment: string) => ({
  _tag: "ActivateExtension",
  profile: "default",
  id: "e",
  anchor: { x: 0, y: 0, width: 1.5, height: 1 },
  alignment,
  menu: false,
})
const move = { _tag: "MoveTab", id: "1", zone: "Today", index: 1 }

test("a command is taken whole, without the keys that it doesn't have", () => {
  // `toMatchObject` ignores additional keys, so the next line has to check that `extra` is gone.
  expect(decode({ ...move, extra: true })).toMatchObject({ _tag: "Success", value: move })
  expect(decode({ ...move, extra: true })).not.toHaveProperty("value.extra")
  const taken = [shared(1), shared(4096), press("bottom left"), { _tag: "OpenDownloads", anchor: null, expanded: true }]
  expect(taken.filter((command) => decode(command)._tag === "Failure")).toEqual([])
})

test("a command that doesn't validate is dropped", () => {
  // "toString" is a name that every plain object inherits, so it must not pass for a known tag. An
  // extra key inside a manifest is refused, unlike one on the command itself, which is dropped.
  const refused = [
    null,
    { _tag: "Dance" },
    { _tag: "toString" },
    { ...move, index: 1.5 },
    { ...move, zone: undefined },
    shared(0),
    shared(4097),
    press("top left"),
    { _tag: "SaveMod", profile: "default", manifest: { ...ONE_PASSWORD_MOD, extra: 1 } },
  ]
  expect(refused.filter((command) => decode(command)._tag === "Success")).toEqual([])
})
