/** Node has four threads for all files and pictures together. */
const MOST = 2

let drawing = 0
const waiting: Array<() => void> = []

/** Draws what others made in this process. Any of it can take seconds, and files have to be had meanwhile. */
export const drawInTurn = async <Picture>(draw: () => Promise<Picture>): Promise<Picture> => {
  if (drawing === MOST) await new Promise<void>((resolve) => waiting.push(resolve))
  else drawing++
  try {
    return await draw()
  } finally {
    const next = waiting.shift()
    if (next) next()
    else drawing--
  }
}
