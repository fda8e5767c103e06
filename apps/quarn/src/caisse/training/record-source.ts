import type { DemoKind } from "./action-gate.ts"

/** No server gives this page a shop to train with: it keeps its own. */
export const trainingRecordSource = async (_kind: DemoKind): Promise<string> => ""
