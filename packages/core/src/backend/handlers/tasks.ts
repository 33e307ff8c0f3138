import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { LoopLimitError } from "../../agent/runs/loops.ts";
import { isTemporary } from "../../sessions/temporary.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";
import { ownSession } from "../sessions/own-session.ts";

/** What goes on beside a conversation: commands and sub-agents in the background, and loops. */
export const taskHandlers: HandlerFamily = (services) => {
  const { chat, sessionAccess } = services;
  return {
    "tasks.output": async ({ sessionId, taskId, since }, context) => {
      await sessionAccess.sessionFor(sessionId, context, "tasks.output");
      return chat.tasks.output(sessionId, taskId, since).catch(noSuchTask);
    },

    "tasks.stop": async ({ sessionId, taskId }, context) => {
      await sessionAccess.sessionOrThrow(sessionId, context);
      await chat.tasks.stop(sessionId, taskId).catch(noSuchTask);
      return { ok: true };
    },

    "tasks.clear": async ({ sessionId }, context) => {
      await sessionAccess.sessionOrThrow(sessionId, context);
      chat.tasks.clearFinished(sessionId);
      return { ok: true };
    },

    "loops.start": async ({ sessionId, prompt, intervalMs }, context) => {
      const session = await ownSession(services, sessionId, context);
      if (isTemporary(session) || session.parentSessionId !== null) {
        throw appError("unsupported", "Loops run in Code and Cowork sessions.");
      }
      try {
        return chat.startLoop(sessionId, prompt, intervalMs, me(context).id);
      } catch (error) {
        throw error instanceof LoopLimitError ? appError("limit", error.message) : error;
      }
    },

    "loops.stop": async ({ sessionId, target }, context) => {
      await sessionAccess.sessionOrThrow(sessionId, context);
      return { stopped: chat.stopLoops(sessionId, target) };
    },
  };
};

function noSuchTask(error: unknown): never {
  throw error instanceof Error ? appError("not_found", error.message) : error;
}
