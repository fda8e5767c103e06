/** What loads when it is first used. */
export const late = <Thing>(load: () => Promise<Thing>) => {
  let loading: Promise<Thing> | undefined
  let loaded: Thing | undefined
  return {
    /** One of its functions, to be called at any time. Calls reach it in their order. */
    calling:
      <Args extends ReadonlyArray<unknown>>(find: (thing: Thing) => (...args: Args) => void) =>
      async (...args: Args): Promise<void> => {
        loading ??= load()
        loaded = await loading
        find(loaded)(...args)
      },
    /** Nothing before the first call. */
    ifLoaded: (): Thing | undefined => loaded,
  }
}
