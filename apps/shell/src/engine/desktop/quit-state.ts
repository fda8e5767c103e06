import type { Application } from "@ferrune/platform"

let unasked = false

/** Quits whatever the user would say, as the system demands it. */
export const quitWithoutAsking = (application: Application): void => {
  unasked = true
  void application.quit()
}

/** False once a quit has begun that doesn't ask the user. */
export const quitIsAsked = (): boolean => !unasked
