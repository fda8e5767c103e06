import { render } from "preact"
import { openPage } from "../page/host.ts"
import { LocalTrainingPage } from "./training/training-page.tsx"

render(<LocalTrainingPage />, openPage())
