import { ProfileId, RadedPreferences } from "@ferrune/protocol"
import { Schema } from "effect"
import { recordFile } from "./saved-file.ts"

export const savedIntro = recordFile("intro.json", {
  schema: Schema.Struct({ played: Schema.Boolean }),
  missing: { played: false },
  read: (intro) => intro,
})

export const savedAgent = recordFile("agent.json", {
  schema: Schema.Struct({ enabled: Schema.Boolean }),
  missing: { enabled: false },
  read: (agent) => agent,
})

export const savedRaded = recordFile("raded-v1.json", {
  schema: Schema.Array(Schema.Tuple([ProfileId, RadedPreferences])),
  missing: [],
  read: (pairs) => pairs,
})

const TelemetryJson = Schema.Struct({
  installId: Schema.NullOr(Schema.String),
  enabled: Schema.Boolean,
  asked: Schema.optionalKey(Schema.Boolean),
  version: Schema.NullOr(Schema.String),
  active: Schema.optionalKey(Schema.NullOr(Schema.String)),
})
export type SavedTelemetry = Required<typeof TelemetryJson.Type>

const UNASKED: SavedTelemetry = { installId: null, enabled: true, asked: false, version: null, active: null }

export const savedTelemetry = recordFile("telemetry.json", {
  schema: TelemetryJson,
  missing: UNASKED,
  // It may have held a refusal.
  unreadable: { ...UNASKED, enabled: false, asked: true },
  read: (json): SavedTelemetry => ({ ...json, asked: json.asked ?? true, active: json.active ?? null }),
})
