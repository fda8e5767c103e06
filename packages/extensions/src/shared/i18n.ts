interface Message {
  readonly message: string
  readonly placeholders?: Readonly<Record<string, { readonly content?: string }>>
}

/** `$1` to `$9` are the given texts, `$name$` is one of the message's own placeholders, and `$$` a dollar sign. */
const fill = (text: string, given: ReadonlyArray<string>): string =>
  text.replace(/\$(\$+|[1-9])/g, (_, sign: string) => (sign.startsWith("$") ? sign : (given[Number(sign) - 1] ?? "")))

const fillMessage = ({ message, placeholders = {} }: Message, given: ReadonlyArray<string>): string => {
  const own = new Map(Object.entries(placeholders).map(([name, { content = "" }]) => [name.toLowerCase(), content]))
  const named = message.replace(/\$([\w@]+)\$/g, (whole, name: string) => own.get(name.toLowerCase()) ?? whole)
  return fill(named, given)
}

const RIGHT_TO_LEFT = /^(ar|dv|fa|he|iw|ps|sd|ug|ur|yi)\b/

/** What every extension has, beside its own messages. */
const presetMessages = (locale: string, id: string): Readonly<Record<string, string>> => {
  const [start, end] = RIGHT_TO_LEFT.test(locale) ? ["right", "left"] : ["left", "right"]
  return {
    "@@extension_id": id,
    "@@ui_locale": locale.replace("-", "_"),
    "@@bidi_dir": start === "left" ? "ltr" : "rtl",
    "@@bidi_reversed_dir": start === "left" ? "rtl" : "ltr",
    "@@bidi_start_edge": start,
    "@@bidi_end_edge": end,
  }
}

/** Reads the messages only when one is asked for. `host` is where the extension's own addresses lead. */
export const translate = (json: string, locale: string, host: string) => {
  let messages: ReadonlyMap<string, Message> | undefined
  const read = () =>
    new Map(
      Object.entries(JSON.parse(json) as Record<string, Message>).map(([key, value]) => [key.toLowerCase(), value]),
    )
  return (key: string, given?: unknown): string => {
    if (key.startsWith("@@")) return presetMessages(locale, host)[key.toLowerCase()] ?? ""
    messages ??= read()
    const message = messages.get(key.toLowerCase())
    return message === undefined ? "" : fillMessage(message, [given ?? []].flat().map(String))
  }
}
