// Runs Chromium on the folder that it is given and tells its process: what happens when this process is killed?
import { startChromium } from "@ferrune/platform"

const [profileFolder = ""] = process.argv.slice(2)
const chromium = await startChromium({ profileFolder, interfaceFiles: profileFolder, headless: true })
console.log(chromium.processId)
