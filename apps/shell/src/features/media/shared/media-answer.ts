/** What a page did with its media when it was asked to. What fails there counts as "None". */

export type MediaAnswer = "Entered" | "Exited" | "Paused" | "Played" | "None"
