/*
 * Checks `addressText` with a table of places, addresses and titles, each with the host, title and
 * path expected.
 */
import type { AddressBarPlace } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { addressText } from "./address-text.ts"

// In the row with codes, `%2F`, the run with `%E2%80%AE` and the invalid `%ff` stay encoded.
test.each<[place: AddressBarPlace, url: string, title: string, parts: ReadonlyArray<string>]>([
  ["TopBar", "https://www.a.example/x?y#z", "Huts", ["a.example", "Huts", "/x?y#z"]],
  ["Unified", "https://www.a.example/x?y#z", "Huts", ["a.example", "", "/x?y#z"]],
  ["Sidebar", "https://www.a.example/x?y#z", "Huts", ["a.example", "", ""]],
  ["TopBar", "https://a.example/", "a.example", ["a.example", "", ""]],
  ["Unified", "https://bank.example@a.example/", "", ["a.example", "", ""]],
  ["TopBar", "file:///notes/a.txt", "", ["file:///notes/a.txt", "", ""]],
  ["Unified", "https://a.example/%D8%A8%20c%2Fd?%E2%80%AE%41&%ff", "", ["a.example", "", "/ب c%2Fd?%E2%80%AE%41&%ff"]],
  ["Unified", "about:blank", "", ["", "", ""]],
])("at %s, %s titled '%s'", (place, url, title, parts) => {
  // `Object.values` follows the order in which `addressText` writes its fields; reordering them
  // fails here.
  expect(Object.values(addressText({ url, title }, place))).toEqual(parts)
})
