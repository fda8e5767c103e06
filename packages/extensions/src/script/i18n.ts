interface Message {
  readonly message: string
  readonly placeholders?: Readonly<Record<string, { readonly content?: string }>>
}

/** `$1` to `$9` are the given texts, `$name$` is one of the message's own placeholders, and `$$` a dollar sign. */
const fill = (text: string, given: ReadonlyArray<string>): string =>
  text.replace(/\$(\$+|[1-9])/g, (_, sign: string) => (sign.startsWith("$") ? sign : (given[Number(sign) - 1] ?? "")))

export const fillMessage = ({ message, placeholders = {} }: Message, given: ReadonlyArray<string>): string => {
  const own = new Map(Object.entries(placeholders).map(([name, { content = "" }]) => [name.toLowerCase(), content]))
  const named = message.replace(/\$([\w@]+)\$/g, (whole, name: string) => own.get(name.toLowerCase()) ?? whole)
  return fill(named, given)
}

/** Reads the messages only when one is asked for. `host` is where the extension's own addresses lead. */
export const translate = (json: string, locale: string, host: string) => {
  let messages: ReadonlyMap<string, Message> | undefined
  const read = () =>
    new Map(
      Object.entries(JSON.parse(json) as Record<string, Message>).map(([key, value]) => [key.toLowerCase(), value]),
    )
  return (key: string, given?: unknown): string => {
    if (key === "@@extension_id") return host
    if (key === "@@ui_locale") return locale.replace("-", "_")
    messages ??= read()
    const message = messages.get(key.toLowerCase())
    return message === undefined ? "" : fillMessage(message, [given ?? []].flat().map(String))
  }
}
