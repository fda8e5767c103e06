const isObject = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

/** The file for a size: the smallest that is large enough, else the largest. */
export const iconOfSet = (set: unknown, size: number): string | undefined => {
  if (typeof set === "string") return set
  if (!isObject(set) || !Object.values(set).every((file) => typeof file === "string")) return undefined
  const sizes = Object.entries(set as Record<string, string>)
    .map(([key, file]) => ({ size: key.trim() === "" ? Number.NaN : Number(key), file }))
    .filter((icon) => Number.isFinite(icon.size))
    .toSorted((a, b) => a.size - b.size)
  return (sizes.find((icon) => icon.size >= size) ?? sizes.at(-1))?.file
}

/** The extension's icon for a size in pixels, as a path inside its folder. */
export const manifestIcon = (manifest: unknown, size: number): string | null => {
  if (!isObject(manifest)) return null
  const { icons, action, browser_action: former } = manifest
  if ([action, former].some((value) => value !== undefined && !isObject(value))) return null
  const sets = [
    icons,
    (action as { default_icon?: unknown })?.default_icon,
    (former as { default_icon?: unknown })?.default_icon,
  ]
  const file = sets.map((set) => iconOfSet(set, size)).find((found) => found !== undefined)
  return file?.replace(/^\/+/, "") ?? null
}
