/**
 * When a key went down, in milliseconds since 1970. While the machine sleeps only `Date` goes on, and Chromium reckons from
 * it. Sent to pages as its text, so it uses nothing from outside its body.
 */
export const pressTime = (timeStamp: number): number => {
  const { timeOrigin } = performance
  // The process may rest between two looks at the clocks.
  const slept = Math.max(...[1, 2, 3, 4].map(() => Date.now() - timeOrigin - performance.now()))
  return timeOrigin + timeStamp + (Math.abs(slept) < 3 ? 0 : slept)
}
