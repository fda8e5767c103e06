/**
 * The number that a text is, as people and these pages write it: "1 200,50 €", "12.5", "20 %". NaN when it is anything else:
 * the first half of a number is another number. `empty` is what no text at all means.
 */
export const readNumber = (text: string, empty = Number.NaN): number => {
  const digits = text
    .replace(/\s*[€%]\s*$/, "")
    .replace(/(?<=\d)\s+(?=\d)/g, "")
    .replace(",", ".")
  return digits.trim() === "" ? empty : Number(digits)
}

const currency = new Intl.NumberFormat("fr-FR", { style: "currency", currency: "EUR" })
export const euros = (amount: number): string => currency.format(amount)
