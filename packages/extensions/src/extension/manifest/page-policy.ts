import { fits } from "@ferrune/platform/shared/glob.ts"
import type { Manifest } from "../../shared/manifest.ts"

/** Paths may be written with and without their first slash, and with `*` for anything. */
export const matchesPath = (pattern: string, path: string): boolean => fits(pattern.replace(/^\/?/, "/"), path)

/** Such a page may run what strangers send it, as it has nothing of the extension's. */
export const isSandboxed = ({ sandbox }: Manifest, path: string): boolean =>
  (sandbox?.pages ?? []).some((pattern) => matchesPath(pattern, path))

/** What Chromium itself says with the files of an extension. It has refused manifests that ask for less. */
export const policyOf = (manifest: Manifest, path: string): string => {
  const { extension_pages, sandbox } = manifest.content_security_policy ?? {}
  return isSandboxed(manifest, path)
    ? (sandbox ??
        "sandbox allow-scripts allow-forms allow-popups allow-modals; script-src 'self' 'unsafe-inline' 'unsafe-eval'; child-src 'self'")
    : (extension_pages ?? "script-src 'self'; object-src 'self'")
}
