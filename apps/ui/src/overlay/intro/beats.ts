/** The moments of the opening scene, in seconds. Every picture and sound of it follows them. */
export const introBeats = {
  /** The mark pops in. */
  dot: 0.3,
  eye: 0.72,
  /** It hops, and shows its whole shape. */
  ear: 1.15,
  /** Colour floods the paper. */
  bloom: 1.57,
  wordmark: 1.9,
  /** Everything stands. */
  reveal: 2.6,
  /** How long the window takes to open. */
  revealLength: 0.8,
} as const
