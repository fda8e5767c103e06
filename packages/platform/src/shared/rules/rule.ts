/** A declarative rule for requests, in the words in which extensions write them. */
export interface RequestRule {
  readonly id: number
  readonly priority?: number
  readonly condition: RuleCondition
  readonly action: RuleAction
}

interface RuleCondition {
  readonly urlFilter?: string
  readonly regexFilter?: string
  readonly isUrlFilterCaseSensitive?: boolean
  readonly initiatorDomains?: ReadonlyArray<string>
  readonly excludedInitiatorDomains?: ReadonlyArray<string>
  readonly requestDomains?: ReadonlyArray<string>
  readonly excludedRequestDomains?: ReadonlyArray<string>
  readonly topDomains?: ReadonlyArray<string>
  readonly excludedTopDomains?: ReadonlyArray<string>
  readonly resourceTypes?: ReadonlyArray<string>
  readonly excludedResourceTypes?: ReadonlyArray<string>
  readonly requestMethods?: ReadonlyArray<string>
  readonly excludedRequestMethods?: ReadonlyArray<string>
  readonly domainType?: "firstParty" | "thirdParty"
  readonly tabIds?: ReadonlyArray<number>
  readonly excludedTabIds?: ReadonlyArray<number>
  readonly responseHeaders?: ReadonlyArray<HeaderCondition>
  readonly excludedResponseHeaders?: ReadonlyArray<HeaderCondition>
}

/** Values may have `*` for any text and `?` for any sign. */
export interface HeaderCondition {
  readonly header: string
  readonly values?: ReadonlyArray<string>
  readonly excludedValues?: ReadonlyArray<string>
}

export interface HeaderChange {
  readonly header: string
  readonly operation: "append" | "set" | "remove"
  readonly value?: string
}

export interface UrlTransform {
  readonly scheme?: string
  readonly host?: string
  readonly port?: string
  readonly path?: string
  readonly query?: string
  readonly fragment?: string
  readonly username?: string
  readonly password?: string
  readonly queryTransform?: {
    readonly removeParams?: ReadonlyArray<string>
    readonly addOrReplaceParams?: ReadonlyArray<{
      readonly key: string
      readonly value: string
      readonly replaceOnly?: boolean
    }>
  }
}

interface RuleAction {
  readonly type: "block" | "allow" | "allowAllRequests" | "redirect" | "upgradeScheme" | "modifyHeaders"
  readonly redirect?: { readonly url?: string; readonly regexSubstitution?: string; readonly transform?: UrlTransform }
  readonly requestHeaders?: ReadonlyArray<HeaderChange>
  readonly responseHeaders?: ReadonlyArray<HeaderChange>
}

/** What a rule is held against. */
export interface RuledRequest {
  readonly url: string
  readonly host: string
  readonly method: string
  readonly type: string
  /** The host of the document that asks; empty when the user does. */
  readonly initiator: string
  /** The address of that document, once it is known. */
  readonly asker?: string
  /** The addresses of others that may be asking as well. */
  readonly doubts?: ReadonlyArray<string>
  readonly top: string
  /** The number under which extensions know the page. */
  readonly page: number
  /** Once the server has answered. */
  readonly answer?: Headers
}
