import type { PermissionMode } from "@velmora/protocol/settings";
import { isPlainObject } from "../../json-path.ts";
import type { PermissionContext } from "../../permissions/permission-decision.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { SessionMemory } from "../chat/session-memory.ts";
import type { ToolServices } from "../tool-services.ts";

/** Their looks may take in the whole screen, or the window of one app. */
const LOOKING_TOOLS: ReadonlySet<string> = new Set(["Screenshot", "ComputerAction"]);

/** Knows what a look at the screen shows, and which turns may see all of it. */
export class ScreenAccess implements SessionMemory {
  readonly #computer: Pick<NonNullable<ToolServices["computer"]>, "call"> | null;
  /** Sessions whose turn the reviewer or the person let take the screen. */
  readonly #taken = new Set<string>();

  constructor(computer: Pick<NonNullable<ToolServices["computer"]>, "call"> | null) {
    this.#computer = computer;
  }

  /** Null when it doesn't matter for this call, or nobody can say. */
  async seenBy(
    session: SessionRow,
    mode: PermissionMode,
    toolName: string,
  ): Promise<NonNullable<PermissionContext["screen"]> | null> {
    const isAuto = mode === "auto" || mode === "planAuto";
    const matters = isAuto && LOOKING_TOOLS.has(toolName) && !this.#taken.has(session.id);
    if (!matters || !this.#computer) return null;
    const state = await this.#computer.call(session, "access.state", {}).catch(() => null);
    if (!isPlainObject(state)) return null;
    const isWhole = state.mode === "full" || state.control === true || state.background === false;
    return isWhole ? "whole" : "window";
  }

  /** The turn may look at the whole screen from now on. */
  take(sessionId: string): void {
    this.#taken.add(sessionId);
  }

  runBegan(sessionId: string): void {
    this.#taken.delete(sessionId);
  }

  runEnded(sessionId: string): void {
    this.#taken.delete(sessionId);
  }

  letGo(sessionId: string): void {
    this.#taken.delete(sessionId);
  }
}
