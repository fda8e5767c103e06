import { type Field, fieldsByKey, isField, mayKeep, readField, writeField } from "./kept-fields.ts"

/** What a field held before the user changed it, and what it holds now. */
export type Entry = readonly [key: string, before: string, now: string]

const MAX_TEXT = 200_000

/** What the user has filled in and not sent. */
export const makeEditedFields = () => {
  const before = new WeakMap<Field, string>()
  /** A password stays one while it is shown. */
  const refused = new WeakSet<Field>()
  const edited = new Set<Field>()

  return {
    isEmpty: (): boolean => edited.size === 0,
    /** The user may be about to change this. */
    approach: (target: unknown): void => {
      if (!isField(target) || edited.has(target)) return
      if (target.type === "password") refused.add(target)
      else before.set(target, readField(target))
    },
    /** Gives whether it is a field whose content counts. */
    add: (target: unknown): boolean => isField(target) && !refused.has(target) && Boolean(edited.add(target)),
    entries: (): ReadonlyArray<Entry> => {
      for (const field of edited) if (!field.isConnected) edited.delete(field)
      let room = MAX_TEXT
      return [...(edited.size > 0 ? fieldsByKey() : [])].flatMap(([key, field]): Array<Entry> => {
        const [was, now] = [before.get(field) ?? "", readField(field)]
        const size = key.length + was.length + now.length
        if (!edited.has(field) || now === was || size > room || !mayKeep(field)) return []
        room -= size
        return [[key, was, now]]
      })
    },
    /**
     * Fills in what an earlier document held, and gives that whose fields aren't there. A field that holds something else by
     * now, from the server or the user, is left alone.
     */
    refill: (entries: ReadonlyArray<Entry>): ReadonlyArray<Entry> => {
      const fields = fieldsByKey()
      return entries.filter(([key, was, now]) => {
        const field = fields.get(key)
        if (field === undefined) return true
        const isOther = readField(field) !== was && readField(field) !== now
        if (edited.has(field) || !mayKeep(field) || isOther) return false
        before.set(field, was)
        edited.add(field)
        if (readField(field) !== now) writeField(field, now)
        return false
      })
    },
  }
}
