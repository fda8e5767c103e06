import { expect, test, vi } from "vitest"
import type { NativePage } from "../page/page.ts"
import { DownloadAllowance } from "./download-allowance.ts"

test("a page gets fifty files, and more only once the user has acted in it", () => {
  vi.useFakeTimers()
  const allowance = new DownloadAllowance()
  const page = {} as NativePage
  const taken = () => Array.from({ length: 60 }, () => allowance.take(page)).filter(Boolean).length
  expect(taken()).toBe(50)
  vi.advanceTimersByTime(3_600_000)
  expect(taken()).toBe(0)
  allowance.renew(page)
  expect(taken()).toBe(50)
  vi.useRealTimers()
})
