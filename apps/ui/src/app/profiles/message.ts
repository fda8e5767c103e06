/*
 * Lists what can happen to profiles in the window. Clicks on a name and right clicks also carry a
 * place.
 */
import type { ProfileId } from "@ferrune/protocol"
import type { Point } from "../point.ts"

type OfProfile = { readonly id: ProfileId }

export type ProfilesMessage =
  | ({ readonly _tag: "ClickedProfileName" } & OfProfile & Point)
  | ({ readonly _tag: "RightClickedProfile" } & OfProfile & Point)
  | ({ readonly _tag: "SwipedToProfile" } & OfProfile)
  | { readonly _tag: "ClickedSpace" }
