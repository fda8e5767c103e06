import type { SentForm } from "@ferrune/platform/shared/sent-form.ts"
import type { Call } from "../calls.ts"

interface Filled {
  readonly url: string
  readonly data: FormData
  /** The form, or the button in it that sends it. */
  readonly source: Element | null
}

const encodingOf = (source: Element | null): string => {
  const button = source instanceof HTMLFormElement ? undefined : (source as HTMLButtonElement | null)
  const form = button ? button.form : source
  // Its fields may hide its own members.
  return button?.formEnctype || (form ? String(Reflect.get(HTMLFormElement.prototype, "enctype", form)) : "")
}

const fieldOf = async ([name, value]: [string, FormDataEntryValue]): Promise<SentForm["fields"][number]> =>
  typeof value === "string"
    ? { name, value }
    : { name, value: (await value.bytes()).toBase64(), file: { name: value.name, type: value.type } }

/** The tab sends it: no frame of ours may leave for a website. Whoever pressed the button hears when that can't be. */
export const sendForm = (call: Call, page: string, { url, data, source }: Filled, isForNewTab: boolean): void => {
  const [encoding, charset] = [encodingOf(source), document.characterSet]
  void Promise.all([...data].map(fieldOf))
    .then((fields) => call("page.send", [page, { url, isForNewTab, encoding, charset, fields }]))
    .catch((cause: unknown) => alert(cause instanceof Error ? cause.message : cause))
}
