// As many popups do, which show one page after the other.
location.hash = "#/start"
/**
 * A refusal becomes its message, so Promise.all below still gets both answers.
 */
const request = () => chrome.permissions.request({ permissions: ["tabs"] }).catch(({ message }) => message)
/**
 * Asked without a click, to be compared with the request made in one.
 */
const unasked = request()
document.querySelector("#press").onclick = async ({ isTrusted, target }) => {
  // The second request is made before anything is awaited, while the click still counts as the
  // user's.
  const answers = await Promise.all([unasked, request()])
  target.textContent = `${isTrusted ? "Pressed" : "Pressed by a script"}: ${answers.join(", ")}`
}
const [tab] = await chrome.tabs.query({ active: true, currentWindow: true })
const thread = new Promise((resolve) => {
  new Worker("thread.js").onmessage = ({ data }) => resolve(data)
})
const picture = Object.assign(new Image(), { src: new URL("/icon.svg", tab.url).href })
// Rejects if the picture can't be loaded, and then nothing is told.
await picture.decode()
const parts = `${await thread}, with a picture`
/**
 * Reads the width anew each time, so a resize replaces the earlier report.
 */
const tell = () =>
  chrome.scripting.executeScript({
    target: { tabId: tab.id },
    func: (text) => {
      document.documentElement.dataset.popup = text
    },
    args: [`${innerWidth} wide, ${parts}`],
  })
addEventListener("resize", tell)
await tell()
