import type { TillEnvironment } from "../environment.ts"

/** What comes of it, or `null` when that takes too long. */
export const inTime = async <Result>(
  { setTimeout, clearTimeout }: TillEnvironment,
  pending: Promise<Result>,
  millis: number,
): Promise<Result | null> => {
  const { promise, resolve } = Promise.withResolvers<null>()
  const timer = setTimeout(() => resolve(null), millis)
  try {
    return await Promise.race([pending, promise])
  } finally {
    clearTimeout(timer)
  }
}
