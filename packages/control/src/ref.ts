import { type ControlError, fail } from "./control-error.ts"

/** Without the "@" that agents may write before it. */
export const normalizeRef = (input: string): string => input.trim().replace(/^@/, "")

/** A ref as snapshots hand it out, or why the text is none. */
export const parseRef = (input: string): string | ControlError => {
  const ref = normalizeRef(input)
  if (/^e\d+$/.test(ref)) return ref
  return fail("InvalidRef", `${JSON.stringify(input)} is not a ref: refs look like e12, from a snapshot`)
}

export const staleRef = (ref: string): ControlError =>
  fail(
    "StaleRef",
    `Ref ${ref} is not on this page (it is from an earlier snapshot or another page): take a new snapshot`,
  )
