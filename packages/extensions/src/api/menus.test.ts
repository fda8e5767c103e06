/*
 * Checks that the number, depth and label length of shown menu items stay bounded. The menus are
 * built without a real page or extension, as `shown` reads only the kept items.
 */
import type { ContextMenuRequest } from "@ferrune/engine"
import { expect, test } from "vitest"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { type MenuItemRecord, makeMenus, type ShownItem } from "./menus.ts"

const page = { here: "https://a.test/" }
const { shown } = makeMenus({ pressed: () => ({}), frameOf: () => ({ frameId: 0, url: page.here }) })
/**
 * The selection is long and made of `$&`, which a plain string replacement would expand instead of
 * inserting as it is.
 */
const request = { selection: "$& ".repeat(40_000) } as ContextMenuRequest
const shownOf = (menus: ReadonlyArray<MenuItemRecord>) =>
  shown({ kept: { values: { menus } } } as unknown as LoadedExtension, { page, request })

/**
 * An empty list has depth 0, as -1 stands in for the missing items.
 */
const depthOf = (items: ReadonlyArray<ShownItem>): number => 1 + Math.max(-1, ...items.map((one) => depthOf(one.items)))

test("a menu stays one that can be shown, however much an extension adds", () => {
  const many = Array.from({ length: 20_000 }, (_, id) => ({ id, title: `${id}`, contexts: "all" }))
  expect(shownOf(many)).toHaveLength(1_000)
  // Each item hangs under the one before it, so the thousand that are kept would form a chain far
  // deeper than the ten levels drawn.
  expect(depthOf(shownOf(many.map((item) => (item.id === 0 ? item : { ...item, parentId: item.id - 1 }))))).toBe(10)
  const [long] = shownOf([{ id: 1, title: "%s".repeat(500), contexts: "all" }])
  expect(long?.label).toBe(request.selection.slice(0, 1_000))
})
