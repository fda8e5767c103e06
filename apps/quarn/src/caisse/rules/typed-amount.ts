import { withoutGroups } from "../../page/numbers.ts"

/** An amount as people type it, with a comma or a point; 0 for anything else. */
export const typedAmount = (text: string): number => {
  const amount = Number(withoutGroups(text).replace(",", "."))
  return Number.isFinite(amount) ? amount : 0
}
