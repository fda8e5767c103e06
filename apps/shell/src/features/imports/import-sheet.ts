import type { Overlay } from "@ferrune/protocol"
import { Effect, Exit, type Fiber } from "effect"

/** What a sheet needs to know and do around itself. */
export interface SheetSurroundings {
  readonly overlay: () => Overlay | null
  readonly overlayExiting: () => boolean
  readonly openOverlay: (overlay: Overlay) => void
  readonly publish: () => void
  readonly runFork: (task: Effect.Effect<void>) => Fiber.Fiber<void>
}

interface ImportSheetOptions<Progress> extends Omit<SheetSurroundings, "openOverlay"> {
  readonly tag: "ArcImport" | "ChromiumImport"
  readonly scanning: Progress
  readonly scan: Effect.Effect<Progress>
}

/** What a sheet that imports from another browser shows: first what a scan found, then how the import goes. */
export const makeImportSheet = <Progress>(options: ImportSheetOptions<Progress>) => {
  const { tag, scanning, scan, overlay, overlayExiting, publish, runFork } = options
  let progress: Progress | null = null
  let scans = 0
  let importing = false
  let running: Fiber.Fiber<void> | undefined

  const isShown = () => {
    const shown = overlay()
    return shown?._tag === tag || (shown?._tag === "Intro" && shown.onboarding)
  }

  const setProgress = (next: Progress | null) => {
    progress = next
    publish()
  }

  const rescan = () => {
    if (importing) return
    const mine = ++scans
    setProgress(scanning)
    runFork(
      Effect.map(scan, (found) => {
        if (mine === scans && !importing && isShown()) setProgress(found)
      }),
    )
  }

  return {
    progress: () => progress,
    setProgress,
    importing: () => importing,
    rescan,
    /** Runs the one import that may run. */
    run: (task: Effect.Effect<void>) => {
      importing = true
      const end = (exit: Exit.Exit<void>) => {
        importing = false
        setProgress(isShown() || overlayExiting() ? progress : null)
        // Its last step would stand there for good.
        if (Exit.isFailure(exit) && isShown()) rescan()
      }
      running = runFork(Effect.onExit(task, (exit) => Effect.sync(() => end(exit))))
    },
    /** What has come over by then stays. */
    stop: () => running?.interruptUnsafe(),
    /** Drops what a scan found, unless an import runs. */
    forget: () => {
      if (!importing) progress = null
    },
  }
}
