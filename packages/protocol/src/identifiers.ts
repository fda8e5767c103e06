/*
 * Gives each kind of id a brand of its own, so the type checker refuses a ProfileId where a TabId
 * is expected although both are plain strings at run time. Each name stands for a schema, which
 * decodes unknown input, and for the type derived from it. The brand adds no check of the content:
 * an empty string still passes as a TabId.
 */
import { Schema } from "effect"

export const TabId = Schema.String.pipe(Schema.brand("TabId"))
export type TabId = typeof TabId.Type

export const ProfileId = Schema.String.pipe(Schema.brand("ProfileId"))
export type ProfileId = typeof ProfileId.Type

export const ThemeId = Schema.String.pipe(Schema.brand("ThemeId"))
export type ThemeId = typeof ThemeId.Type

export const FolderId = Schema.String.pipe(Schema.brand("FolderId"))
export type FolderId = typeof FolderId.Type

export const SplitId = Schema.String.pipe(Schema.brand("SplitId"))
export type SplitId = typeof SplitId.Type

export const GroupId = Schema.String.pipe(Schema.brand("GroupId"))
export type GroupId = typeof GroupId.Type

export const ArchivedTabId = Schema.String.pipe(Schema.brand("ArchivedTabId"))
export type ArchivedTabId = typeof ArchivedTabId.Type

export const DownloadId = Schema.String.pipe(Schema.brand("DownloadId"))
export type DownloadId = typeof DownloadId.Type

export const BoostId = Schema.String.pipe(Schema.brand("BoostId"))
export type BoostId = typeof BoostId.Type

export const PromptId = Schema.String.pipe(Schema.brand("PromptId"))
export type PromptId = typeof PromptId.Type

export const SignInId = Schema.String.pipe(Schema.brand("SignInId"))
export type SignInId = typeof SignInId.Type

export const RazaziVavId = Schema.String.pipe(Schema.brand("RazaziVavId"))
export type RazaziVavId = typeof RazaziVavId.Type

/**
 * The one id here that is a number: "3" and 1.5 are both refused.
 */
export const MenuId = Schema.Int.pipe(Schema.brand("MenuId"))
export type MenuId = typeof MenuId.Type

export const LiveFolderId = Schema.String.pipe(Schema.brand("LiveFolderId"))
export type LiveFolderId = typeof LiveFolderId.Type

export const DEFAULT_PROFILE_ID = ProfileId.make("default")
