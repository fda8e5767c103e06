import type { PageRequest } from "../shared/page-request.ts"
import { asking, told } from "./elements.ts"
import { answerRequest } from "./requests.ts"

/** The answer leaves the page as text, since the protocol fails to take deeply nested ones apart. */
const answer = (request: PageRequest): string => JSON.stringify(answerRequest(request))

Object.assign(globalThis, { __vesk: { ...told, asking, answer } })
