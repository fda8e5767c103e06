/** Characters that would hide or reorder what the user reads, and letters that look like blanks. */
const HIDDEN =
  /[\u0000-\u0008\u000b-\u001f\u007f-\u009f\u00ad\u061c\u115f\u1160\u180e\u200b\u200e\u200f\u2028-\u202e\u2060-\u206f\u2800\u3164\ufeff\uffa0]/g

const LONGEST_NAME = 75

/** The text with such characters written out, and without room for anything to be out of sight behind. */
export const readable = (text: string): string =>
  text
    .replace(HIDDEN, (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, "0")}`)
    .replace(/\n(?:[^\S\n]*\n){2,}/g, "\n\n")
    .replace(/([^\S\n]{40})[^\S\n]+/g, "$1")

export const withoutHidden = (text: string): string => text.replace(HIDDEN, "")

export const inOneLine = (text: string): string => readable(text).replace(/\s+/g, " ")

/** A name that others chose, as it can stand quoted within a sentence of ours: it neither ends the quote nor outgrows the rest. */
export const plainName = (name: string): string => {
  const line = withoutHidden(name).replace(/\s+/g, " ").trim()
  const letters = [...line.replace(/["“”„]/g, "'")]
  return letters.length > LONGEST_NAME ? `${letters.slice(0, LONGEST_NAME).join("").trim()}…` : letters.join("")
}
