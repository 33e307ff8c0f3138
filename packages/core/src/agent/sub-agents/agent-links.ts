/*
 * Writes a child session's id onto the tool_call part that started it, then emits the changed part
 * so that followers see it. Reading, changing and writing one message form a single job in a queue
 * keyed by message id, because the whole parts array is written back each time.
 */
import type { RunEvent } from "@velmora/protocol/domain";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { ToolCallContext } from "../../tools/agent-tool.ts";

export interface AgentLinksDeps {
  readonly repo: Pick<SessionRepo, "getMessage" | "updateMessage">;
  readonly emit: (sessionId: string, event: RunEvent) => void;
}

/** Puts a sub-agent's session into the call that started it, where people follow it. */
export class AgentLinks {
  readonly #deps: AgentLinksDeps;
  /** By message: two links written at once would undo each other. */
  readonly #queue = new KeyedQueue<string>();

  constructor(deps: AgentLinksDeps) {
    this.#deps = deps;
  }

  add(
    { messageId, callId }: Pick<ToolCallContext, "messageId" | "callId">,
    childSessionId: string,
  ): Promise<void> {
    return this.#queue.run(messageId, async () => {
      const { repo, emit } = this.#deps;
      const message = await repo.getMessage(messageId);
      if (!message) return;
      const { parts, sessionId } = message;
      const index = parts.findIndex((part) => part.type === "tool_call" && part.id === callId);
      // An unknown callId gives index -1, and parts[-1] is undefined, so nothing is written or
      // emitted then.
      const call = parts[index];
      if (call?.type !== "tool_call") return;
      const part = { ...call, childSessionId };
      await repo.updateMessage(messageId, { parts: parts.with(index, part) });
      emit(sessionId, { type: "part", messageId, index, part });
    });
  }
}
