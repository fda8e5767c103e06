const LANGUAGE_TAG = /^[a-z]{2,3}(-[A-Z]{2})?$/

const tagOf = (locale: string): string => locale.replace(/[.@].*/, "").replace("_", "-")

/** The languages that the system's user reads, as Chromium lists them; nothing where the system names none. */
export const languagesOf = ({ LANGUAGE, LC_ALL, LC_MESSAGES, LANG }: NodeJS.ProcessEnv): string | undefined => {
  const locale = LC_ALL || LC_MESSAGES || LANG || "C"
  if (!LANGUAGE_TAG.test(tagOf(locale))) return undefined
  const own = (LANGUAGE || locale).split(":").map(tagOf)
  const all = [...own.flatMap((tag) => [tag, tag.replace(/-.*/, "")]), "en-US", "en"]
  return [...new Set(all)].filter((tag) => LANGUAGE_TAG.test(tag)).join(",")
}
