/** A path with the parameters that say something. */
export const addressOf = (path: string, query: Readonly<Record<string, string | undefined>>): string => {
  const said = Object.entries(query).flatMap(([name, value]) => (value ? [`${name}=${encodeURIComponent(value)}`] : []))
  return said.length === 0 ? path : `${path}?${said.join("&")}`
}
