/*
 * Describes what a page's media is, whether it plays and which controls it offers, next to the set
 * of actions that can be asked of it.
 */
import { Schema } from "effect"

export const MediaAction = Schema.Literals(["Play", "Pause", "PreviousTrack", "NextTrack"])
export type MediaAction = typeof MediaAction.Type

export const MediaReport = Schema.Struct({
  title: Schema.String,
  artist: Schema.String,
  album: Schema.String,
  artwork: Schema.NullOr(Schema.String),
  playing: Schema.Boolean,
  canPlay: Schema.Boolean,
  canPause: Schema.Boolean,
  canPrevious: Schema.Boolean,
  canNext: Schema.Boolean,
})
export type MediaReport = typeof MediaReport.Type
