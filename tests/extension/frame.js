const [tab] = await chrome.tabs.query({ active: true })
const { runs } = await chrome.storage.local.get("runs")
await navigator.clipboard.writeText("copied")
parent.postMessage(`embedded in ${tab.title}, ${typeof runs}, ${await navigator.clipboard.readText()}`, "*")
