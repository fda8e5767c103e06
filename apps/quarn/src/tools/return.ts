/*
 * Works out the return on an investment from typed texts and puts it into French words.
 * returnResult yields plain numbers or null, and the text functions turn those numbers into what
 * is shown. gradeOf quotes the gain through gainText, so its sentence and the headline figure read
 * the same.
 */
import { readNumber } from "../page/numbers.ts"

export type ReturnInput = {
  readonly investment: string
  readonly revenue: string
  readonly costs: string
  readonly months: string
}

export type ReturnResult = {
  readonly investment: number
  readonly profit: number
  /** In percent of the investment. */
  readonly gain: number
  /** Until the investment is earned back; infinite when it never is. */
  readonly payback: number
}

export const returnResult = (input: ReturnInput): ReturnResult | null => {
  const investment = readNumber(input.investment)
  const revenue = readNumber(input.revenue)
  // The negation catches NaN as well, so empty or unreadable texts stop here. An investment above
  // zero also keeps the division for the gain defined.
  if (!(investment > 0 && revenue >= 0)) return null
  // NaN is falsy, so costs without a number count as 0. The investment isn't taken off here but in
  // the gain.
  const profit = revenue - (readNumber(input.costs) || 0)
  // Both a text without a number and a 0 become 1. A negative number stays and leads to an
  // infinite payback.
  const months = readNumber(input.months) || 1
  // The investment divided by the profit per month: 10000 / (13000 / 12) is about 9.2 months.
  const payback = profit > 0 && months > 0 ? investment / (profit / months) : Number.POSITIVE_INFINITY
  return { investment, profit, gain: ((profit - investment) / investment) * 100, payback }
}

/**
 * toFixed writes the minus itself, so only the plus is added. A gain of -0.04 keeps its sign and
 * reads "-0.0%".
 */
export const gainText = (gain: number): string => `${gain >= 0 ? "+" : ""}${gain.toFixed(1)}%`

export const paybackText = (months: number): string => {
  // Comes first, since infinity would otherwise fall through to the years and print as a word.
  if (months === Number.POSITIVE_INFINITY) return "∞"
  // Counts 30 days to a month: 0.4 becomes "12 jours".
  if (months < 1) return `${Math.round(months * 30)} jours`
  return months < 12 ? `${months.toFixed(1)} mois` : `${(months / 12).toFixed(1)} ans`
}

type Grade = { readonly name: string; readonly meaning: string }

const performing = (gain: string, floor: string) =>
  `Un ROI de ${gain} indique un investissement très performant. Votre projet génère plus de ${floor} de retour sur l'investissement engagé.`

/**
 * The thresholds are tested from the highest down, so each test can leave out its upper bound. The
 * unrounded gain decides: -0.04 is below zero and gets the last grade, though its text is "-0.0%".
 */
export const gradeOf = (gain: number): Grade => {
  const text = gainText(gain)
  if (gain >= 100) return { name: "Excellent, Investissement très rentable", meaning: performing(text, "100%") }
  if (gain >= 50) return { name: "Très bon, Investissement rentable", meaning: performing(text, "50%") }
  if (gain >= 20)
    return {
      name: "Bon, Investissement correct",
      meaning: `Un ROI de ${text} représente un bon investissement. Le retour est positif mais pourrait être optimisé.`,
    }
  if (gain >= 0)
    return {
      name: "Moyen, Investissement à risque",
      meaning: `Un ROI de ${text} est correct mais nécessite une analyse approfondie. Vérifiez les coûts cachés et les risques associés.`,
    }
  return {
    name: "Mauvais, Investissement non rentable",
    meaning: `Un ROI négatif de ${text} indique que l'investissement n'est pas rentable. Reconsidérez le projet ou cherchez des optimisations.`,
  }
}
