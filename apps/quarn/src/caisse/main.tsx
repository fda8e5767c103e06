/*
 * Starts the local training page: listens for presses on the host element, then renders into it.
 */
import { render } from "preact"
import { openPage } from "../page/host.ts"
import { listenForPresses } from "./input/presses.ts"
import { LocalTrainingPage } from "./training/training-page.tsx"

const page = openPage()
listenForPresses(page)
render(<LocalTrainingPage />, page)
