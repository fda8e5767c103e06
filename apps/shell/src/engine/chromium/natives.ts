import type { HostWindow, Page, View } from "@ferrune/engine"
import type { InterfaceView, NativePage, NativeView, NativeWindow } from "@ferrune/platform"

/** An interface document is a page too, as far as everyone above the engine knows. */
type NativeContents = NativePage | InterfaceView

interface Registry<Record extends object, Native extends object> {
  readonly register: (record: Record, native: Native) => void
  /** A record of another engine is a mistake of the caller. */
  readonly nativeOf: (record: Record) => Native
  readonly recordOf: (native: Native) => Record | undefined
}

const makeRegistry = <Record extends object, Native extends object>(kind: string): Registry<Record, Native> => {
  const natives = new WeakMap<Record, Native>()
  const records = new WeakMap<Native, Record>()
  return {
    register: (record, native) => {
      natives.set(record, native)
      records.set(native, record)
    },
    nativeOf: (record) => {
      const native = natives.get(record)
      if (native === undefined) throw new Error(`This is not one of the engine's ${kind}`)
      return native
    },
    recordOf: (native) => records.get(native),
  }
}

/** What the engine made, by the records that it handed out. */
export const windows = makeRegistry<HostWindow, NativeWindow>("windows")
export const views = makeRegistry<View, NativeView>("views")
export const pages = makeRegistry<Page, NativeContents>("pages")
