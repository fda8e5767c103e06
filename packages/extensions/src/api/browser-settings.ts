/*
 * Passes reads of privacy, proxy and font settings on to Chromium, and lets a set succeed only
 * when it would change nothing. The functions are generated from lists of names, and set calls
 * read to compare values.
 */
import type { PartitionContext } from "../gate/partition-context.ts"
import { API, words } from "../shared/api-table.ts"
import type { ApiFunctions } from "./api.ts"

const SPACES = ["privacy", "proxy"]
const FONT_FUNCTIONS = words(API.fontSettings?.functions).filter((name) => name.startsWith("get"))

/** Chromium has these once for all profiles, so extensions read them. One that is as an extension wants it stays so. */
export const browserSettingsApi = ({ runInBrowser }: PartitionContext): ApiFunctions => {
  const read = async (
    space: string,
    name: string,
    details: object,
  ): Promise<{ readonly value?: unknown; readonly levelOfControl: string }> => {
    // The name comes from the extension and becomes part of a function's name below, so it has to
    // be a listed setting.
    if (!words(API[space]?.settings).includes(name)) throw new Error(`There is no ${space}.${name}`)
    const found = (await runInBrowser(`${space}.${name}.get`, [details])) as object
    return { ...found, levelOfControl: "not_controllable" }
  }
  const set = async (space: string, name: string, { value }: { value?: unknown }) => {
    // Compared as JSON, so objects with the same fields in another order count as different.
    if (JSON.stringify((await read(space, name, {})).value) !== JSON.stringify(value))
      throw new Error(`${space}.${name}.set would change every profile, so extensions can't in this browser`)
  }
  return Object.fromEntries([
    ...SPACES.map((space) => [
      `${space}.get`,
      (_: unknown, name: string, details: object) => read(space, name, details),
    ]),
    ...SPACES.map((space) => [
      `${space}.set`,
      (_: unknown, name: string, details: object) => set(space, name, details),
    ]),
    ...FONT_FUNCTIONS.map((name) => [
      `fontSettings.${name}`,
      (_: unknown, ...args: ReadonlyArray<unknown>) => runInBrowser(`fontSettings.${name}`, args),
    ]),
  ])
}
