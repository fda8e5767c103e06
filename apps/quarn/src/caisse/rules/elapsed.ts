/** How long ago a ticket was opened: "2 h05", or "2h05" where room is short. Empty when the clock says nothing useful. */
export const elapsedLabel = (moment: string | undefined, short = false, now: number = Date.now()): string => {
  const seconds = Math.floor((now - new Date(moment ?? "").getTime()) / 1000)
  if (!(seconds >= 0)) return ""
  const minutes = Math.floor(seconds / 60)
  const hours = Math.floor(minutes / 60)
  const days = Math.floor(hours / 24)
  if (minutes === 0) return short ? "< 1 min" : "à l'instant"
  if (hours === 0) return `${minutes} min`
  if (days > 0) return short || hours % 24 === 0 ? `${days} j` : `${days} j ${hours % 24} h`
  return `${hours}${short ? "h" : " h"}${String(minutes % 60).padStart(2, "0")}`
}
