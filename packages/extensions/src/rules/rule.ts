export interface HeaderChange {
  readonly header: string
  readonly operation: "append" | "set" | "remove"
  readonly value?: string
}

export interface RuleCondition {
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
}

/** A rule of `declarativeNetRequest`. */
export interface Rule {
  readonly id: number
  readonly priority?: number
  readonly condition: RuleCondition
  readonly action: {
    readonly type: "block" | "allow" | "allowAllRequests" | "redirect" | "upgradeScheme" | "modifyHeaders"
    readonly redirect?: {
      readonly url?: string
      readonly extensionPath?: string
      readonly regexSubstitution?: string
      readonly transform?: object
    }
    readonly requestHeaders?: ReadonlyArray<HeaderChange>
    readonly responseHeaders?: ReadonlyArray<HeaderChange>
  }
}
