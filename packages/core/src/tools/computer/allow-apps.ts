import type { PreparedApp } from "@velmora/protocol/computer";
import { TIER_RANK } from "./app-tiers.ts";
import { askComputer, type ComputerCall, type ComputerToolDeps } from "./computer.ts";
import { namedIn } from "./named-in.ts";
import { cardComputer, relayAnswer } from "./relay-answer.ts";

export interface AllowedApps {
  /** Why nothing was allowed, in a sentence. */
  readonly refusal?: string;
  /** What else there is to say of the apps. */
  readonly notes: readonly string[];
  /** The apps that the session may use now. */
  readonly ids: readonly string[];
}

/** Asks the person for the apps, except for those that they named themselves. */
export async function allowApps(
  deps: ComputerToolDeps,
  { sessionId, callId, signal }: ComputerCall,
  names: readonly string[],
  reason: string,
): Promise<AllowedApps> {
  const { apps, unknown } = await askComputer(deps, sessionId, "access.prepare", { names });
  const notes = [
    ...unknown.map((name) => `No app called "${name}" is on this computer.`),
    ...apps.flatMap(refusalNote),
  ];
  const usable = apps.filter(canBeUsed);
  const toAsk = await withoutNamed(deps, sessionId, usable.flatMap(stillToAsk));
  if (toAsk.length > 0) {
    const answer = await deps.approve(
      sessionId,
      {
        callId,
        toolName: "ComputerAccess",
        input: { apps: toAsk, reason, ...(await cardComputer(deps, sessionId)) },
        reason: "The assistant wants to use apps on this computer.",
        suggestedRule: "",
      },
      signal,
    );
    if (answer.behavior === "deny") {
      const refusal = answer.message
        ? `The person didn't allow it and said: ${answer.message}`
        : "The person didn't allow those apps. Go on without them, or ask why.";
      return { refusal, notes, ids: [] };
    }
    const { grants = [], always } = answer.computer ?? {};
    if (grants.length > 0) {
      await relayAnswer(deps, sessionId, "access.grant", { grants, always });
    }
  }
  return { notes, ids: usable.map(({ app }) => app.id) };
}

const canBeUsed = ({ denied, tier }: PreparedApp) => !denied && tier !== null;

function refusalNote(prepared: PreparedApp): string[] {
  if (canBeUsed(prepared)) return [];
  const { name } = prepared.app;
  return prepared.denied
    ? [`${name} is on the person's denied list: don't ask for it again.`]
    : [`${name} can't be used: it's part of the system or Velmora itself.`];
}

/** An app that may do less than it could is offered once more, with all that it could do. */
function stillToAsk(prepared: PreparedApp): PreparedApp[] {
  const { granted, maxTier } = prepared;
  if (granted === null) return [prepared];
  const hasMore = maxTier !== null && TIER_RANK[granted] < TIER_RANK[maxTier];
  return hasMore ? [{ ...prepared, tier: maxTier }] : [];
}

/** Whoever names an app in their own words has agreed to it. */
async function withoutNamed(
  deps: ComputerToolDeps,
  sessionId: string,
  pending: readonly PreparedApp[],
): Promise<readonly PreparedApp[]> {
  if (pending.length === 0 || !deps.wanted) return pending;
  const { all, said } = await deps.wanted(sessionId);
  const ids = pending
    .filter(({ granted, app }) => granted === null && (all || namedIn(said, app.name)))
    .map(({ app }) => app.id);
  const { allowed } =
    ids.length > 0 ? await askComputer(deps, sessionId, "access.allow", { ids }) : { allowed: [] };
  return pending.filter(
    ({ app, granted }) => !allowed.includes(app.id) && !(all && granted !== null),
  );
}
