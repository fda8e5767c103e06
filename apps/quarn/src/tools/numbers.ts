/** The number that a text begins with, with a comma or a point; NaN when there is none. */
export const readNumber = (text: string): number => Number.parseFloat(text.replace(",", "."))

const currency = new Intl.NumberFormat("fr-FR", { style: "currency", currency: "EUR" })
export const euros = (amount: number): string => currency.format(amount)
