/** How a site is named where it asks for something: a site without encryption keeps its scheme. */
export const promptHost = (origin: string): string => {
  const url = URL.parse(origin)
  return url?.protocol === "https:" ? url.host : origin
}
