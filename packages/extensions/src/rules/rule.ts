import type { RequestRule } from "@ferrune/platform"

/** As an extension writes it: a redirect may lead to one of its own files. */
export interface Rule extends RequestRule {
  readonly action: RequestRule["action"] & { readonly redirect?: { readonly extensionPath?: string } }
}
