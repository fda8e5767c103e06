const [tab] = await chrome.tabs.query({ active: true })
const { runs } = await chrome.storage.local.get("runs")
parent.postMessage(`embedded in ${tab.title}, ${typeof runs}`, "*")
