const WHOLE_LIBRARY = /^import \{([^}]*)\} from "effect"$/gm

const importOf = (name: string): string => {
  if (name.startsWith("type ")) return ""
  return /^[A-Z]\w*$/.test(name) ? `import * as ${name} from "effect/${name}";` : `import { ${name} } from "effect";`
}

/** Takes each module of `effect` from its own file: of one that comes through the index, the bundler keeps everything. */
export const narrowImports = (source: string): string =>
  source.replace(WHOLE_LIBRARY, (_, names: string) =>
    names
      .split(",")
      .map((name) => name.trim())
      .filter(Boolean)
      .map(importOf)
      .join(""),
  )
