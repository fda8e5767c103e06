/*
 * Puts the alarms of the last run back and keeps the main process informed of the current ones.
 * The wrapped functions first wait until that is done, then run the native ones. After a change or
 * a fired alarm the whole list is sent anew.
 */
import type { KeptAlarm } from "../shared/kept-alarm.ts"
import { answering, type Call } from "./calls.ts"
import type { Space } from "./namespaces.ts"

type Run = (...args: ReadonlyArray<unknown>) => Promise<unknown>
interface Alarms extends Record<string, unknown> {
  readonly getAll: () => Promise<ReadonlyArray<KeptAlarm>>
  readonly create: (name: string, info: object) => Promise<void>
  readonly onAlarm: { readonly addListener: (listener: () => void) => void }
}

const CHANGING = new Set(["create", "clear", "clearAll"])

/** Chromium forgets the alarms of an extension that it loads anew, as it does at every start. `kept` are those of the last run. */
export const keepAlarms = (chrome: Space, call: Call, kept: Promise<ReadonlyArray<KeptAlarm>>): void => {
  const alarms = chrome.alarms as Alarms | undefined
  if (alarms === undefined) return
  // Taken before the loop below replaces them: the new `create` waits for `restored`, so restoring
  // through it would wait for itself.
  const [getAll, create] = [alarms.getAll.bind(alarms), alarms.create.bind(alarms)]
  const tell = async () => call("alarms.keep", [await getAll()])
  const tellSoon = () => void tell().catch(() => {})
  const restored = kept.then((all) =>
    Promise.all(
      all.map(({ name, scheduledTime: when, periodInMinutes }) =>
        create(name, { when, ...(periodInMinutes === undefined ? {} : { periodInMinutes }) }),
      ),
    ),
  )
  for (const name of ["get", "getAll", ...CHANGING]) {
    const run = (alarms[name] as Run).bind(alarms)
    alarms[name] = answering(async (...args) => {
      // Alarms that can't be restored don't keep the extension from using its own.
      await restored.catch(() => {})
      const answer = await run(...args)
      if (CHANGING.has(name)) tellSoon()
      return answer
    })
  }
  // A fired alarm changes the list too: one without a period is gone, another has its next time.
  alarms.onAlarm.addListener(tellSoon)
}
