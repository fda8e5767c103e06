const BODY =
  "C56 13 74 19 84 27C90.5 32.5 87 41 79 41.5C66 42 54 42 44 43.5V53.5C52 52.5 60 53 66 55C73.5 57.5 72.5 68 65 69C58 69.8 51 70 44 70V84C44 90.5 39.5 95 32 95S20 90.5 20 84Z"
const WITHOUT_EAR = `M20 33C20 20.5 26 12.6 38 12.5${BODY}`
const WHOLE = `M20 33C20 23 22 16 25.5 12.5C24.5 7 27.5 4 31.5 5.5C35 6.8 37 9.5 38 12.5${BODY}`

/** The mark as it comes to life: first without its ear and with its eye closed. */
export const introMark = () => (
  <svg class="intro-mark" viewBox="0 0 100 100" aria-hidden="true">
    <g class="hop">
      <path class="first" d={WITHOUT_EAR} />
      <path class="whole" d={WHOLE} />
      <circle class="eye" cx="31.7" cy="27.3" r="3.45" />
    </g>
  </svg>
)

export const introWordmark = () => (
  <span class="intro-wordmark" aria-hidden="true">
    Ferrune
  </span>
)
