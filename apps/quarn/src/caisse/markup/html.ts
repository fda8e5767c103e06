/** Text that is markup already. */
export class Markup {
  readonly text: string

  constructor(text: string) {
    this.text = text
  }

  toString(): string {
    return this.text
  }
}

export type Piece = Markup | string | number | false | null | undefined | ReadonlyArray<Piece>

const ENTITIES: Readonly<Record<string, string>> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" }

// The two characters that set off rows never come from data.
const SPECIAL = /[&<>"\x01\x02]/

/** The apostrophe stays, so attributes stand in double quotes. */
export const esc = (text: unknown): string => {
  const plain = String(text ?? "")
  return SPECIAL.test(plain) ? plain.replace(/[&<>"\x01\x02]/g, (character) => ENTITIES[character] ?? "") : plain
}

const written = (piece: Piece): string => {
  if (piece instanceof Markup) return piece.text
  if (typeof piece === "string") return esc(piece)
  if (typeof piece === "number") return String(piece)
  return piece ? piece.map(written).join("") : ""
}

const lean = new WeakMap<TemplateStringsArray, ReadonlyArray<string>>()

const insideTag = (before: string): boolean => before.lastIndexOf("<") > before.lastIndexOf(">")

// Line breaks of the source would become text between the elements; between attributes they are needed.
const withoutBreaks = (strings: TemplateStringsArray): ReadonlyArray<string> => {
  const known = lean.get(strings)
  if (known !== undefined) return known
  let before = ""
  const made = strings.map((part) => {
    const text = part.replace(/\s*\n\s*/g, (_, at: number) => (insideTag(before + part.slice(0, at)) ? " " : ""))
    before += part
    return text
  })
  lean.set(strings, made)
  return made
}

/** Markup with every value escaped, except what is markup itself. Absent and false values leave nothing. */
export const html = (strings: TemplateStringsArray, ...pieces: ReadonlyArray<Piece>): Markup => {
  const [first = "", ...rest] = withoutBreaks(strings)
  return new Markup(rest.reduce((text, next, at) => text + written(pieces[at]) + next, first))
}

/** One element of a long list. It carries the key as `data-key`, and is left alone while its markup stays the same. */
export const row = (key: string, { text }: Markup): Markup => new Markup(`\x01${esc(key)}\x02${text}\x01`)

/** The markup with each row as `written` says. */
export const withRows = (markup: string, written: (key: string, row: string) => string): string =>
  markup.includes("\x01")
    ? markup.replace(/\x01([^\x02]*)\x02([^\x01]*)\x01/g, (_, key: string, text: string) => written(key, text))
    : markup

/** Takes markup from an add-on as it is. */
export const trusted = (text: string): Markup => new Markup(text)

export const NOTHING = new Markup("")
