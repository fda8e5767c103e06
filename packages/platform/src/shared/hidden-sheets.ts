/** Tells sheets of ours from the page's own. A kind of device that nothing is, beside all others, changes nothing. */
export const HIDDEN_MEDIA = "all, ferrune"
