/** Blanks that part groups of three digits belong to the number: "1 200,50" is "1200,50". */
export const withoutGroups = (text: string): string =>
  text.replace(/(?<![\d.,])\d{1,3}(\s\d{3})+(?!\d)/g, (number) => number.replace(/\s/g, ""))

/** The number that a text begins with: "12,5 €" is 12.5. NaN when there is none, or when blanks part its digits otherwise. */
export const readNumber = (text: string): number => {
  const digits = withoutGroups(text)
  return /^\s*[-+]?[\d.,]*\d\s+\d/.test(digits) ? Number.NaN : Number.parseFloat(digits.replace(",", "."))
}

const currency = new Intl.NumberFormat("fr-FR", { style: "currency", currency: "EUR" })
export const euros = (amount: number): string => currency.format(amount)
