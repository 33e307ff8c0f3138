/*
 * Creates the one memory service of the backend from its gathered dependencies and registers the
 * handlers through which clients reach it.
 */
import { MemoryService } from "../../memory/memory-service.ts";
import type { Area } from "../area.ts";
import { memoryHandlers } from "../handlers/memory.ts";
import { memoryDependencies } from "./memory-dependencies.ts";

export interface MemoryServices {
  /** What the system remembers about people. */
  readonly memory: MemoryService;
}

export const memory: Area = {
  handlers: [memoryHandlers],
  build: (services): MemoryServices => ({
    memory: new MemoryService(memoryDependencies(services)),
  }),
};
