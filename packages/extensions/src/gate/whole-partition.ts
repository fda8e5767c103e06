import type { ProfileForExtensions } from "@ferrune/engine"
import type { NativeSession } from "@ferrune/platform"
import type { PageWorlds } from "../content/page-worlds.ts"
import type { PartitionContext, PartitionHandlers } from "./partition-context.ts"
import type { Tabs } from "./tabs.ts"

/** A partition with all its pages, as no function for extensions has it. */
export interface WholePartition extends PartitionContext {
  readonly session: NativeSession
  readonly profile: ProfileForExtensions
  readonly handlers: PartitionHandlers
  readonly tabs: Tabs
  readonly worlds: PageWorlds
}
