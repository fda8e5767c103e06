/** The names of the classes that hold, then further ones. */
export const classList = (classes: Readonly<Record<string, boolean>>, ...more: ReadonlyArray<string | null>): string =>
  [...Object.keys(classes).filter((name) => classes[name]), ...more.filter((name) => name !== null)].join(" ")
