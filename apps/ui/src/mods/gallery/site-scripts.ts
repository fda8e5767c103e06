/** These run in the pages of the user's site, alone in a function. */

export const FILE_LINKS = `if (window.top !== window) return
const nameOf = (path) => {
  const name = path.split("/").at(-1)
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}
const files = new Map()
for (const link of document.links) {
  const { protocol, pathname, href } = link
  if (!/^https?:$/.test(protocol) || !/\\.(zip|mp4|pdf|mp3|mov|gz|docx|xlsx)$/i.test(pathname)) continue
  files.set(href, nameOf(pathname))
  if (files.size === 100) break
}
if (files.size === 0) return
const panel = document.createElement("details")
panel.style.cssText = "position:fixed;right:16px;bottom:16px;z-index:1000;background:Canvas;color:CanvasText;border:1px solid GrayText;border-radius:12px;box-shadow:0 4px 16px #0003;padding:12px;max-width:70vw;max-height:45vh;overflow:auto;font:14px/1.6 system-ui"
const summary = document.createElement("summary")
summary.style.cursor = "pointer"
summary.textContent = "File links (" + files.size + ")"
panel.append(summary)
for (const [href, name] of files) {
  const link = document.createElement("a")
  Object.assign(link, { href, title: href, textContent: name })
  link.style.display = "block"
  panel.append(link)
}
document.body.append(panel)`

/**
 * Marks each http or https link to another host with an arrow whose title and label name that
 * host. The compared host includes the port, so on localhost:3000 a link to localhost:8080 counts
 * as external, while mailto links fail the protocol test. A link without text, such as one around
 * a lone image, gets no mark. The mark goes inside the link, so it is part of what can be clicked,
 * and adding it leaves the live list of links that the loop walks unchanged.
 */
export const EXTERNAL_LINKS = `for (const link of document.links) {
  if (!/^https?:$/.test(link.protocol) || link.host === location.host || link.textContent.trim() === "") continue
  const mark = document.createElement("span")
  mark.textContent = " ↗"
  mark.title = link.host
  mark.setAttribute("role", "img")
  mark.setAttribute("aria-label", "External link to " + link.host)
  link.append(mark)
}`
