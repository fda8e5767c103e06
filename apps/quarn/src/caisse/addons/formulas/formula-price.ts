import type { Formula, FormulaStep, Item } from "../../records/catalogue.ts"

/** Fifteen digits lose the binary dust of 1.005 times 100, which could move a cent from one dish to another. */
export const exactCents = (euros: number): number => {
  const cents = Math.round(Number((Math.abs(euros) * 100).toPrecision(15)))
  return euros < 0 ? -cents : cents
}

/** The chosen items of each step, in the order of choosing. */
export type Picks = Readonly<Record<string, ReadonlyArray<string>>>

interface StepChoice {
  readonly item: Item
  /** Euros on top of the formula's price. */
  readonly sup: number
}

/** What an establishment serves, by its ids. */
export interface Menu {
  readonly formulas: ReadonlyArray<Formula>
  readonly items: ReadonlyMap<string, Item>
}

/** Everything that may be chosen in a step: the dishes that it names, then those of its categories. */
export const stepChoices = ({ items }: Menu, step: FormulaStep): ReadonlyArray<StepChoice> => {
  const choices = new Map<string, StepChoice>()
  for (const { itemId, sup } of step.items ?? []) {
    const item = items.get(itemId)
    if (item !== undefined && !choices.has(itemId)) choices.set(itemId, { item, sup: Number(sup) || 0 })
  }
  for (const category of step.catIds ?? []) {
    for (const item of items.values()) {
      if (item.catId === category && !choices.has(item.id)) choices.set(item.id, { item, sup: 0 })
    }
  }
  return [...choices.values()]
}

export const isByDish = ({ pricing }: Formula): boolean => pricing === "catalogue"

export interface Pick extends StepChoice {
  readonly step: FormulaStep
}

/** What was chosen, step by step. */
export const pickedDishes = (menu: Menu, { steps = [] }: Formula, picks: Picks): ReadonlyArray<Pick> =>
  steps.flatMap((step) => {
    const choices = stepChoices(menu, step)
    return (picks[step.id] ?? []).flatMap((itemId) => {
      const choice = choices.find(({ item }) => item.id === itemId)
      return choice === undefined ? [] : [{ ...choice, step }]
    })
  })

/** The price of one formula, in cents. */
export const formulaCents = (menu: Menu, formula: Formula, picks: Picks): number => {
  const dishes = pickedDishes(menu, formula, picks)
  return isByDish(formula)
    ? dishes.reduce((sum, { item }) => sum + exactCents(item.price), 0)
    : dishes.reduce((sum, { sup }) => sum + exactCents(sup), exactCents(formula.price))
}

/** Shares whole cents out by price; what rounding leaves over goes where it was cut off most. */
export const splitFormulaPrice = (total: number, prices: ReadonlyArray<number>): Array<number> => {
  const cents = prices.map((price) => Math.max(0, Math.round(price)))
  const known = cents.reduce((sum, price) => sum + price, 0)
  const weights = known > 0 ? cents : cents.map(() => 1)
  const sum = known > 0 ? known : weights.length
  const shares = weights.map((weight) => Math.floor((total * weight) / sum))
  const cutOff = weights.map((weight, at) => ({ at, rest: total * weight - (shares[at] ?? 0) * sum }))
  cutOff.sort((one, other) => other.rest - one.rest || one.at - other.at)
  const missing = total - shares.reduce((all, share) => all + share, 0)
  for (let cent = 0; cent < missing && cutOff.length > 0; cent += 1) {
    const { at } = cutOff[cent % cutOff.length] ?? { at: 0 }
    shares[at] = (shares[at] ?? 0) + 1
  }
  return shares
}

/** What is still to be chosen, as a sentence; nothing when the formula is complete. */
export const missingStepMessage = (formula: Formula, picks: Picks): string => {
  const { steps = [], pickMin = 1, pickMax = steps.length } = formula
  const chosen = (step: FormulaStep) => picks[step.id]?.length ?? 0
  const lacking = steps.find((step) => chosen(step) < (step.min ?? 0))
  if (lacking !== undefined) return `Choisissez : ${lacking.name}`
  const count = steps.filter((step) => chosen(step) > 0).length
  if (count < pickMin) {
    const atLeast = pickMin === pickMax ? "" : "au moins "
    return `Choisissez ${atLeast}${pickMin} ${pickMin === 1 ? "étape" : "étapes"}`
  }
  return count > pickMax ? `Cette formule compte ${pickMax} étape${pickMax > 1 ? "s" : ""} : retirez un choix` : ""
}
