// The whole page is the way on.
document.documentElement.addEventListener("click", async () => {
  const [tab] = await chrome.tabs.query({ url: "http://127.0.0.1/*" })
  location.replace(new URL("/allowed", tab.url))
})
