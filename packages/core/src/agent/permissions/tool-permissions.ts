/*
 * Builds the objects that judge tool calls and wires them to one another. The rules and the screen
 * state exist once and go to both the judges and `ToolAccess`, so that an approval noted by one is
 * seen by the other. The caller gets `authorize` for the calls, and the memories to tell about the
 * life of a session.
 */
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionMemory } from "../chat/session-memory.ts";
import type { SessionModels } from "../chat/session-models.ts";
import type { CoopTurns } from "../people/coop-turns.ts";
import type { InteractionBroker } from "../people/interactions.ts";
import type { ChatServiceDeps } from "../ports.ts";
import { AutoReview } from "./auto-review.ts";
import { CallJudges, type CallJudgesDeps } from "./call-judge.ts";
import { ChangePreviews } from "./change-previews.ts";
import { LentCalls } from "./lent-calls.ts";
import { Redirects } from "./redirects.ts";
import { ScreenAccess } from "./screen-access.ts";
import { SessionRules } from "./session-rules.ts";
import { ToolAccess } from "./tool-access.ts";

export interface ToolPermissionsDeps
  extends Pick<
      ChatServiceDeps,
      "coop" | "hooks" | "models" | "promptOverrides" | "recordUsage" | "toolServices" | "warn"
    >,
    Pick<CallJudgesDeps, "inSandbox"> {
  readonly repo: Pick<SessionRepo, "branch" | "getRow" | "history">;
  readonly coopTurns: CoopTurns;
  readonly interactions: InteractionBroker;
  readonly sessionModels: Pick<SessionModels, "modelRef">;
}

/** Makes what decides on the tool calls of conversations, and keeps what people allowed. */
export function toolPermissions(deps: ToolPermissionsDeps) {
  const { toolServices } = deps;
  const rules = new SessionRules();
  const redirects = new Redirects();
  const screen = new ScreenAccess(toolServices.computer);
  const reviews = new AutoReview({ ...deps, decisions: toolServices.decisions });
  const previews = new ChangePreviews({ ...toolServices, ...deps });
  // The order of the spreads counts: `deps` wins over a tool service of the same name, and the
  // objects made here win over both.
  const { authorize } = new ToolAccess({
    ...toolServices,
    ...deps,
    ...{ rules, redirects, screen, reviews, previews },
    judges: new CallJudges({ ...toolServices, ...deps, rules, screen }),
    lentCalls: new LentCalls(deps),
  });
  // Whatever keeps state by session has to be listed here, or it would not hear that a run or a
  // session ended, and old approvals would live on.
  const memories: readonly SessionMemory[] = [rules, redirects, screen, reviews];
  return { authorize, previews, rules, memories };
}
