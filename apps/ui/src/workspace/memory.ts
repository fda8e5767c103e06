import { command, type Emit, subscription } from "@ferrune/interface/runtime"

/** What the workspace's tools remember on this device, by its keys in the local storage. */
export type Memory = Readonly<Partial<Record<string, string>>>

/** What to write; null forgets an entry. */
export type MemoryChanges = Readonly<Record<string, string | null>>

const PREFIX = "ferrune."
const CHANGED = "raded-look"

export const readMemory = (): Memory =>
  Object.fromEntries(Object.entries(localStorage).filter(([key]) => key.startsWith(PREFIX)))

const write = (changes: MemoryChanges): void => {
  const news = Object.entries(changes).filter(([key, value]) => localStorage.getItem(key) !== value)
  for (const [key, value] of news) {
    if (value === null) localStorage.removeItem(key)
    else localStorage.setItem(key, value)
  }
  if (news.length > 0) dispatchEvent(new Event(CHANGED))
}

const Remember = command("workspace/Remember", {
  run: ({ changes }: { readonly changes: MemoryChanges }) => write(changes),
})
export const remember = (changes: MemoryChanges) => Remember({ changes })

const Memories = subscription("workspace/Memories", (_: {}, emit: Emit<Memory>) => {
  const tell = () => void emit(readMemory())
  addEventListener(CHANGED, tell)
  return () => removeEventListener(CHANGED, tell)
})
/** Everything remembered, after each change. */
export const memories = <Message>(message: (memory: Memory) => Message) => Memories({}, message)

/** A remembered list whose entries hold no vertical bar. */
export const listAt = (memory: Memory, key: string): ReadonlyArray<string> =>
  (memory[key] ?? "").split("|").filter((entry) => entry !== "")

/** The list with the entry taken out, or added at its end. */
export const toggled = (list: ReadonlyArray<string>, entry: string): ReadonlyArray<string> =>
  list.includes(entry) ? list.filter((other) => other !== entry) : [...list, entry]
