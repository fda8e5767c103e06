/*
 * Sends requests to `permissionsApi` with a stub extension and a user who agrees, and compares the
 * sites asked about with those then kept.
 */
import { expect, test } from "vitest"
import { permissionsApi } from "./permissions.ts"

test("the user is asked about the very sites that an extension then has", async () => {
  const asked: Array<unknown> = []
  const kept = {
    values: { granted: [] as ReadonlyArray<string> },
    change: (next: object) => Object.assign(kept.values, next),
  }
  const extension = {
    kept,
    hosts: [],
    has: () => false,
    tell: () => {},
    manifest: { optional_host_permissions: ["*://*/*"] },
  }
  // `push` returns the new length, so this is a yes to everything.
  const approvePermissions = async (_: unknown, { host_permissions: sites }: { host_permissions: unknown }) =>
    asked.push(sites) > 0
  const { "permissions.request": request } = permissionsApi({ handlers: { approvePermissions } } as never)
  const ask = async (origin: string) => request?.({ extension } as never, { origins: [origin] } as never)

  // `%62` is an encoded `b`. Question and grant must both name the decoded site without its path.
  await ask("https://%62ank.test/account")
  await expect(ask("HTTPS://*/*")).rejects.toThrow("Invalid value for origin pattern HTTPS://*/*")
  expect([asked, kept.values.granted]).toEqual([[["https://bank.test/*"]], ["https://bank.test/*"]])
})
