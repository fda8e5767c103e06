import type { PartitionExtensions } from "@ferrune/extensions"
import type { OwnQuestion } from "@ferrune/platform"
import { STORE_ORIGIN } from "@ferrune/platform/shared/address-pattern.ts"
import { Schema } from "effect"
import { STORE_SCRIPT } from "./document-scripts.ts"
import { STORE_SUBJECT, type StoreAnswer, type StoreRequest } from "./shared/store-page.ts"

const decode = Schema.decodeUnknownSync(
  Schema.fromJsonString(
    Schema.Union([
      Schema.TaggedStruct("List", {}),
      Schema.TaggedStruct("Install", { id: Schema.String.check(Schema.isPattern(/^[a-p]{32}$/)) }),
    ]),
  ),
)

const answerIn = async ({ all, options }: PartitionExtensions, request: StoreRequest): Promise<StoreAnswer> =>
  request._tag === "Install"
    ? { isInstalled: await options.handlers.install(request.id) }
    : { installed: all.map(({ id, name, version }) => ({ id, name, version })) }

/** The store's own pages install extensions in their profile, once its user has agreed. */
export const storeQuestion = (find: (partition: string) => PartitionExtensions | undefined): OwnQuestion => ({
  subject: STORE_SUBJECT,
  script: STORE_SCRIPT,
  answer: async (page, frame, details) => {
    const partition = find(page.partition)
    const isStore = frame.parentId === undefined && URL.parse(frame.url)?.origin === STORE_ORIGIN
    const answer = async () => {
      if (!isStore || partition === undefined) throw new Error("Only the store installs extensions")
      return answerIn(partition, decode(details))
    }
    return JSON.stringify(
      await answer().catch((cause: unknown) => ({ error: cause instanceof Error ? cause.message : String(cause) })),
    )
  },
})
