/*
 * Defines the shapes in which site permissions, the prompts for them and sign-in requests are
 * passed around. Each schema checks values at runtime and gives the type of the same name, so the
 * two can't drift apart. A prompt can ask for several permissions at once, and its answers are a
 * wider set than the settings.
 */
import { Schema } from "effect"
import { PromptId, SignInId } from "../identifiers.ts"

/**
 * The one list of names that the schema and its type come from; SitePermissions repeats them as
 * required keys, so a new name needs a key there too.
 */
export const SITE_PERMISSIONS = ["Camera", "Microphone", "Location", "Notifications", "Apps"] as const
export const SitePermission = Schema.Literals(SITE_PERMISSIONS)
export type SitePermission = typeof SitePermission.Type

export const PermissionSetting = Schema.Literals(["Ask", "Allow", "Block"])
export type PermissionSetting = typeof PermissionSetting.Type

export const SitePermissions = Schema.Struct({
  Camera: PermissionSetting,
  Microphone: PermissionSetting,
  Location: PermissionSetting,
  Notifications: PermissionSetting,
  Apps: PermissionSetting,
})
export type SitePermissions = typeof SitePermissions.Type

/**
 * A null `app` means that no name is known, and the prompt's text then speaks of the scheme.
 */
export const AppLink = Schema.Struct({ scheme: Schema.String, app: Schema.NullOr(Schema.String) })
export type AppLink = typeof AppLink.Type

export const PermissionPrompt = Schema.Struct({
  id: PromptId,
  origin: Schema.String,
  embedder: Schema.NullOr(Schema.String),
  permissions: Schema.Array(SitePermission),
  link: Schema.NullOr(AppLink),
})
export type PermissionPrompt = typeof PermissionPrompt.Type

/**
 * "AllowOnce" and "Dismiss" have no counterpart among the settings.
 */
export const PromptAnswer = Schema.Literals(["Allow", "AllowOnce", "Block", "Dismiss"])
export type PromptAnswer = typeof PromptAnswer.Type

export const SignInPrompt = Schema.Struct({
  id: SignInId,
  host: Schema.String,
  realm: Schema.String,
  proxy: Schema.Boolean,
})
export type SignInPrompt = typeof SignInPrompt.Type

export const Credentials = Schema.Struct({ username: Schema.String, password: Schema.String })
export type Credentials = typeof Credentials.Type
