/** What is used of the package, which tells no types. */
declare module "x11" {
  // The answer's type doesn't admit that it may be missing beside an error, so look at the error
  // first.
  export type Answered<Answer> = (error: Error | null | undefined, answer: Answer) => void

  export interface Property {
    readonly data: Buffer
  }

  export interface Client {
    readonly InternAtom: (onlyIfExists: boolean, name: string, answered: Answered<number>) => void
    readonly GetSelectionOwner: (selection: number, answered: Answered<number>) => void
    /**
     * As in the X protocol, from and length count units of four bytes, while data holds bytes.
     */
    readonly GetProperty: (
      remove: number,
      window: number,
      property: number,
      type: number,
      from: number,
      length: number,
      answered: Answered<Property>,
    ) => void
    readonly terminate: () => void
  }

  export interface Display {
    readonly client: Client
    readonly screen: ReadonlyArray<{ readonly root: number }>
  }

  interface Connection {
    /**
     * Node throws an "error" event that nobody listens to. With never, no listener can count on an
     * answer here.
     */
    on(event: "error", hear: Answered<never>): void
  }

  const x11: {
    readonly createClient: (
      options: { readonly disableBigRequests: boolean; readonly shm: boolean },
      connected: Answered<Display>,
    ) => Connection
  }
  export default x11
}
