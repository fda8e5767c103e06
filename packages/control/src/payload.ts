import { Effect, Schema, SchemaIssue, SchemaTransformation } from "effect"

const formatted = SchemaIssue.makeFormatterDefault()

type Path = ReadonlyArray<PropertyKey>

const named = (path: Path): string =>
  path.map((key, at) => (typeof key === "number" ? `[${key}]` : `${at > 0 ? "." : ""}${String(key)}`)).join("")

const fieldsOf = ({ ast }: Pick<Schema.Top, "ast">): ReadonlyArray<string> =>
  ast._tag === "Objects" ? ast.propertySignatures.map(({ name }) => String(name)) : []

const unknownField = (path: Path, known: ReadonlyArray<string>): string =>
  `There is no field ${named(path)}: the fields are ${known.join(", ")}`

/** The first thing that is wrong, as a sentence. */
const problemOf = (issue: SchemaIssue.Issue, path: Path = []): string => {
  switch (issue._tag) {
    case "Pointer":
      return problemOf(issue.issue, [...path, ...issue.path])
    case "Composite":
      return problemOf(issue.issues[0], path)
    case "Encoding":
      return problemOf(issue.issue, path)
    case "UnexpectedKey":
      return unknownField(path, fieldsOf(issue))
    case "MissingKey":
      return `The field ${named(path)} is missing`
    default: {
      const what = path.length === 0 ? "The payload" : `The field ${named(path)}`
      return `${what} is wrong: ${formatted(issue).replace(/^E/, "e")}`
    }
  }
}

/** Its failures are sentences. */
export const payloadCodec = <S extends Schema.Top>(schema: S) => {
  const codec = Schema.toCodecJson(schema)
  const decode = Schema.decodeUnknownEffect(codec)
  const encode = Schema.encodeUnknownEffect(codec)
  const refuse = (message: string) => Effect.fail(new SchemaIssue.InvalidValue({ message }))
  return Schema.Unknown.pipe(
    Schema.decodeTo(
      Schema.toType(schema),
      SchemaTransformation.transformEffect<S["Type"], unknown, S["DecodingServices"], S["EncodingServices"]>({
        decode: (payload) => Effect.catch(decode(payload), ({ issue }) => refuse(problemOf(issue))),
        encode: (payload) => Effect.mapError(encode(payload), ({ issue }) => issue),
      }),
    ),
  )
}
