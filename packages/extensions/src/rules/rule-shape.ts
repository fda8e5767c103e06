/*
 * Builds one reader for a whole declarativeNetRequest rule out of smaller ones, each of which
 * reads one kind of value. The pieces are made once, when the module loads, and nest inside each
 * other up to `requestRule`, so they have to be defined before it. Pieces for texts, domains,
 * header conditions and header changes serve several fields, which therefore follow the same form.
 */
import { flag, integer, list, oneOf, options, text } from "../shape.ts"

const texts = list(text)
const integers = list(integer)

const headerConditions = list(options({ values: texts, excludedValues: texts }, { header: text }))
const headerChanges = list(options({ value: text }, { header: text, operation: oneOf("append", "set", "remove") }))
const queryTransform = options({
  removeParams: texts,
  addOrReplaceParams: list(options({ replaceOnly: flag }, { key: text, value: text })),
})
const transform = options({
  scheme: text,
  host: text,
  port: text,
  path: text,
  query: text,
  fragment: text,
  username: text,
  password: text,
  queryTransform,
})
/**
 * The entry passes through `text` before it is lower-cased, so `Example.COM` comes out as
 * `example.com`. URL gives web hosts in lower case too, which makes the two comparable.
 */
const domains = list<string>((value, place) => text(value, place).toLowerCase())
export const requestRule = options(
  { priority: integer },
  {
    id: integer,
    condition: options({
      urlFilter: text,
      regexFilter: text,
      isUrlFilterCaseSensitive: flag,
      initiatorDomains: domains,
      excludedInitiatorDomains: domains,
      requestDomains: domains,
      excludedRequestDomains: domains,
      topDomains: domains,
      excludedTopDomains: domains,
      resourceTypes: texts,
      excludedResourceTypes: texts,
      requestMethods: texts,
      excludedRequestMethods: texts,
      domainType: oneOf("firstParty", "thirdParty"),
      tabIds: integers,
      excludedTabIds: integers,
      responseHeaders: headerConditions,
      excludedResponseHeaders: headerConditions,
    }),
    action: options(
      {
        redirect: options({ url: text, extensionPath: text, regexSubstitution: text, transform }),
        requestHeaders: headerChanges,
        responseHeaders: headerChanges,
      },
      { type: oneOf("block", "allow", "allowAllRequests", "redirect", "upgradeScheme", "modifyHeaders") },
    ),
  },
)
