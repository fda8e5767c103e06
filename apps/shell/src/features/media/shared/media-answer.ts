/** Runs inside web pages, which may have changed whatever it uses: what fails counts as "None". */

export type MediaAnswer = "Entered" | "Exited" | "Paused" | "Played" | "None"
