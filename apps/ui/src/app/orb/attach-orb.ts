import type { OrbLook } from "./palette.ts"
import { makeRenderer, type Orb, type OrbRenderer } from "./renderer.ts"

/** One for all orbs of the document, for as long as there are any. */
let renderer: OrbRenderer | undefined

export const attachOrb = (canvas: HTMLCanvasElement, look: OrbLook) => {
  const orb: Orb = { canvas, look }
  renderer ??= makeRenderer()
  renderer?.add(orb)
  return {
    restyle: (next: OrbLook): void => {
      orb.look = next
      renderer?.wake()
    },
    release: (): void => {
      renderer?.remove(orb)
      if (!renderer?.isEmpty()) return
      renderer.dispose()
      renderer = undefined
    },
  }
}
