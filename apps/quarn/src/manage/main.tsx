import { openPage } from "../page/host.ts"

openPage()
