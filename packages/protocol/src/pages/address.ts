import { type SearchEngine, searchUrl } from "./search-engines.ts"

const SCRIPT_ADDRESS = /^(?:javascript|vbscript):/i
const ADDRESS = /^(?:[a-z][a-z0-9+.-]*:\/\/|(?:about|data|mailto|blob|view-source):)/i
const HOST_LIKE = /^(?:localhost|[\w-]+(?:\.[\w-]+)+)(?::\d+)?(?:\/.*)?$/i
const LOCAL_HOST = /^(?:localhost|\d{1,3}(?:\.\d{1,3}){3})/i
const SAFE_DATA_TYPE =
  /^(?:image\/(?!svg)[\w.+-]+|(?:audio|video)\/[\w.+-]+|text\/plain|application\/pdf|application\/json)$/

const isControlOrSpace = (text: string, at: number) => text.charCodeAt(at) <= 0x20

/** The text as a URL parser reads it: a scheme can hide behind or between the characters that it ignores. */
export const parsedText = (text: string): string => {
  let start = 0
  let end = text.length
  while (start < end && isControlOrSpace(text, start)) start++
  while (end > start && isControlOrSpace(text, end - 1)) end--
  return text.slice(start, end).replace(/[\t\n\r]/g, "")
}

export const dataTypeOf = (address: string): string => {
  const type = address.slice("data:".length).split(",", 1)[0]?.split(";", 1)[0]?.trim().toLowerCase()
  return type || "text/plain"
}

const opensAsItIs = (address: string): boolean => {
  if (SCRIPT_ADDRESS.test(address) || !ADDRESS.test(address) || address.includes(" ")) return false
  return !/^data:/i.test(address) || SAFE_DATA_TYPE.test(dataTypeOf(address))
}

/** The address to open for what the user typed, or for what an agent asks to open. */
export const resolveInput = (input: string, engine: SearchEngine): string => {
  const text = input.trim()
  if (text === "") return "about:blank"
  const address = parsedText(text)
  if (opensAsItIs(address)) return address
  if (text.includes(" ") || !HOST_LIKE.test(text)) return searchUrl(engine, text)
  return `${LOCAL_HOST.test(text) ? "http" : "https"}://${text}`
}

const CREDENTIALS = /^((?:view-source:)?https?:\/\/)[^/?#\\]*@/i

/** A web address without the name and password in it. */
export const withoutCredentials = (address: string): string => address.replace(CREDENTIALS, "$1")

const MAX_LENGTH = 100_000

/** Pages can append megabytes to their own address. What is left of it leads to the same place. */
const bounded = (address: string): string => {
  if (address.length <= MAX_LENGTH || !/^https?:/i.test(address)) return address
  const [beforeFragment = ""] = address.split("#", 1)
  const [beforeQuery = ""] = beforeFragment.split("?", 1)
  const site = `${URL.parse(beforeQuery)?.origin ?? ""}/`
  return [beforeFragment, beforeQuery].find(({ length }) => length <= MAX_LENGTH) ?? site
}

/** How a page's address is shown and kept. */
export const keptAddress = (address: string): string => bounded(withoutCredentials(address))
