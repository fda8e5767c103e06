/*
 * Defines the modes of the memory saver, their list and the default.
 */
import { Schema } from "effect"

export const MemorySaver = Schema.Literals(["Off", "Balanced", "Maximum"])
export type MemorySaver = typeof MemorySaver.Type
export const MEMORY_SAVER = MemorySaver.literals
export const DEFAULT_MEMORY_SAVER: MemorySaver = "Balanced"
