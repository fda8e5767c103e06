/** As the source of a regular expression: `*` stands for any text and `?` for any sign. */
export const globSource = (glob: string): string =>
  `^${glob.replace(/[.*+?^${}()|[\]\\]/g, (sign) => ({ "*": ".*", "?": "." })[sign] ?? `\\${sign}`)}$`
