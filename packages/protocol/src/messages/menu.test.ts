/*
 * Checks that decoding a menu entry reaches through nested submenus.
 */
import { Option, Schema } from "effect"
import { expect, test } from "vitest"
import { MenuEntry } from "./menu.ts"

test("a menu is checked down to its innermost entry", () => {
  // The action sits two submenus deep, so a wrong `checked` is found only if the schema follows
  // `items` each time.
  const menu = (checked: unknown) => {
    const action = { _tag: "Action", id: 0, label: "Mute", enabled: true, checked }
    const inner = { _tag: "Submenu", label: "Sound", enabled: true, items: [{ _tag: "Separator" }, action] }
    return { _tag: "Submenu", label: "Tab", enabled: true, items: [inner] }
  }
  const decode = Schema.decodeUnknownOption(MenuEntry)
  expect(decode(menu(false))).toEqual(Option.some(menu(false)))
  expect(decode(menu("yes"))).toEqual(Option.none())
})
