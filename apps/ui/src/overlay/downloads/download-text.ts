/*
 * Puts a download's size, kind and progress into short texts. The functions are pure: the current
 * time is passed in, so the same input gives the same text.
 */
import { type Download, downloadProgress } from "@ferrune/protocol"
import { relativeTime } from "../relative-time.ts"

const UNITS = ["KB", "MB", "GB", "TB"] as const

/**
 * Steps by 1000 and keeps one decimal below 10: 1,500,000 becomes 1500, then 1.5, so "1.5 MB".
 */
export const formatBytes = (bytes: number): string => {
  if (bytes < 1000) return `${Math.round(bytes)} bytes`
  let value = bytes / 1000
  let unit = 0
  while (value >= 1000 && unit < UNITS.length - 1) {
    value /= 1000
    unit += 1
  }
  return `${value < 10 ? value.toFixed(1) : Math.round(value)} ${UNITS[unit]}`
}

/** What stands for a file without a picture. */
export const fileKindLabel = (name: string): string => {
  const dot = name.lastIndexOf(".")
  // A dot that is missing, first or last leaves no ending to show; others are cut to four
  // characters.
  return dot <= 0 || dot === name.length - 1 ? "FILE" : name.slice(dot + 1, dot + 5).toUpperCase()
}

export const downloadDetail = (download: Download, now: number): string => {
  const { state, receivedBytes, totalBytes, startedAt } = download
  switch (state) {
    case "Completed": {
      const age = relativeTime(startedAt, now)
      // A total of 0 is left out, leaving only the age.
      return totalBytes > 0 ? `${formatBytes(totalBytes)} · ${age}` : age
    }
    case "Cancelled":
      return "Cancelled"
    case "Interrupted":
      return "Failed"
    case "Progressing":
    case "Paused": {
      const received = formatBytes(receivedBytes)
      return downloadProgress(download) === null ? received : `${received} of ${formatBytes(totalBytes)}`
    }
  }
}
