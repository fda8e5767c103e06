export interface ContentScript {
  readonly matches?: ReadonlyArray<string>
  readonly exclude_matches?: ReadonlyArray<string>
  readonly include_globs?: ReadonlyArray<string>
  readonly exclude_globs?: ReadonlyArray<string>
  readonly js?: ReadonlyArray<string>
  readonly css?: ReadonlyArray<string>
  readonly all_frames?: boolean
  readonly match_about_blank?: boolean
  readonly match_origin_as_fallback?: boolean
  readonly run_at?: string
  readonly world?: string
}

interface RuleResource {
  readonly id: string
  readonly enabled: boolean
  readonly path: string
}

export type Icon = string | Readonly<Record<string, string>>

/** What an extension says of itself. Members that nothing here reads are kept for the extension, which may ask for them. */
export interface Manifest {
  readonly manifest_version: number
  readonly name: string
  readonly version: string
  readonly short_name?: string
  readonly version_name?: string
  readonly description?: string
  readonly homepage_url?: string
  readonly key?: string
  readonly default_locale?: string
  readonly minimum_chrome_version?: string
  readonly icons?: Readonly<Record<string, string>>
  readonly background?: { readonly service_worker?: string; readonly type?: string }
  readonly action?: { readonly default_icon?: Icon; readonly default_title?: string; readonly default_popup?: string }
  readonly commands?: Readonly<
    Record<
      string,
      { readonly description?: string; readonly suggested_key?: string | Readonly<Record<string, string>> }
    >
  >
  readonly permissions?: ReadonlyArray<string>
  readonly optional_permissions?: ReadonlyArray<string>
  readonly host_permissions?: ReadonlyArray<string>
  readonly optional_host_permissions?: ReadonlyArray<string>
  readonly content_scripts?: ReadonlyArray<ContentScript>
  readonly declarative_net_request?: { readonly rule_resources?: ReadonlyArray<RuleResource> }
  readonly options_page?: string
  readonly options_ui?: { readonly page?: string }
  readonly externally_connectable?: {
    readonly ids?: ReadonlyArray<string>
    readonly matches?: ReadonlyArray<string>
  }
  readonly side_panel?: { readonly default_path?: string }
  readonly sandbox?: { readonly pages?: ReadonlyArray<string> }
  readonly content_security_policy?: { readonly extension_pages?: string; readonly sandbox?: string }
  readonly web_accessible_resources?: ReadonlyArray<{
    readonly resources?: ReadonlyArray<string>
    readonly matches?: ReadonlyArray<string>
    readonly extension_ids?: ReadonlyArray<string>
  }>
}
