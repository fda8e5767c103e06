/*
 * Builds the pieces of markup that sheets share: headed groups, choice buttons, text fields and
 * the footer. Nothing here keeps state; a button carries its action in data-act, and the caller
 * says which choice is on.
 */
import { html, type Markup, type Piece } from "../markup/html.ts"

export const group = (heading: Piece, content: Piece): Markup => html`<section><h3>${heading}</h3>${content}</section>`

export interface Choice {
  readonly act: string
  /**
   * Left out, the button has no aria-pressed and is a plain action; false makes it a toggle that
   * is off.
   */
  readonly on?: boolean
  readonly label: Piece
  readonly detail?: Piece
  /**
   * Changes the look alone: the button isn't disabled and its action still fires.
   */
  readonly soldOut?: boolean
}

export const choiceButton = ({ act, on, label, detail, soldOut }: Choice): Markup => html`
  <button type="button" class="choice${on ? " on" : ""}${soldOut ? " sold-out" : ""}" data-act="${act}"
    ${on === undefined ? null : html`aria-pressed="${String(on)}"`}>
    <span>${label}</span>${detail ? html`<small>${detail}</small>` : null}
  </button>
`

export const choices = (rows: ReadonlyArray<Choice>): Markup =>
  html`<div class="choices">${rows.map(choiceButton)}</div>`

interface TextInput {
  readonly value?: string
  readonly placeholder?: string
  readonly mode?: "text" | "decimal" | "numeric"
}

export const textInput = (id: string, { value = "", placeholder = "", mode = "text" }: TextInput = {}): Markup => html`
  <input class="field" id="${id}" autocomplete="off" inputmode="${mode}" value="${value}" placeholder="${placeholder}">
`

/** The footer of most sheets: a way back and the one thing to do. */
export const cancelOr = (act: string, label: Piece): Markup => html`
  <button type="button" class="button" data-act="sheet:close">Annuler</button>
  <button type="button" class="button primary" data-act="${act}">${label}</button>
`
