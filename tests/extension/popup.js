document.querySelector("#press").onclick = ({ isTrusted, target }) => {
  target.textContent = isTrusted ? "Pressed" : "Pressed by a script"
}
const [tab] = await chrome.tabs.query({ active: true, currentWindow: true })
const tell = () =>
  chrome.scripting.executeScript({
    target: { tabId: tab.id },
    func: (width) => {
      document.documentElement.dataset.popup = `${width} wide`
    },
    args: [innerWidth],
  })
addEventListener("resize", tell)
await tell()
