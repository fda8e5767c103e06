/*
 * Compares the exact text that html produces, for escaping and for white space, as sheets are
 * built from it.
 */
import { expect, test } from "vitest"
import { html, trusted } from "./html.ts"

test("values are escaped, markup and lists aren't, absent values leave nothing", () => {
  const rows = ["<a>", "b"].map((name) => html`<li title="${name}">${name}</li>`)
  expect(html`<ul>${rows}${null}${false}${trusted("<hr>")}</ul>`.text).toBe(
    '<ul><li title="&lt;a&gt;">&lt;a&gt;</li><li title="b">b</li><hr></ul>',
  )
})

test("line breaks of the source leave text alone and keep attributes apart", () => {
  // Placed before a line break inside a tag, which must shrink to one space, not vanish.
  const state = trusted("disabled")
  expect(
    html`
      <button ${state}
        class="a"
      >
        ${1}
        <b>x y</b>
      </button>
    `.text,
  ).toBe('<button disabled class="a" >1<b>x y</b></button>')
})
