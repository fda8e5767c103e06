const LONGEST = 150
const UNSEEN = /[\u0000-\u001f\u202a-\u202e\u2066-\u2069]/g

/** A service's text without line ends and without what turns the reading direction. */
export const cleanText = (text: string): string => text.replaceAll(UNSEEN, " ").slice(0, LONGEST)
