import { ULTRACODE_MAX_SUBAGENTS } from "@velmora/protocol/effort";
import type { PromptTier } from "@velmora/protocol/models";
import type { SettingsSchema } from "@velmora/protocol/settings";
import { firstUsableModel } from "../../providers/usable-model.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { SessionMemory } from "../chat/session-memory.ts";
import type { ExtensionCatalog, ModelSource, ResolvedModel } from "../ports.ts";

/** The most requests of one turn of a child session. */
const CHILD_STEPS: Readonly<Record<PromptTier, number>> = { full: 200, compact: 150 };

export function stepCap(session: Pick<SessionRow, "parentSessionId">, tier: PromptTier) {
  return session.parentSessionId === null ? undefined : CHILD_STEPS[tier];
}

/** Counts the sub-agents that one Ultracode request has started. */
export interface SubagentBudget {
  subagents: number;
}

/** The most sub-agents that may work for one session in the background. */
const MAX_BACKGROUND = 8;

const BUDGET_SPENT = `This request has used its sub-agent budget: it has started ${ULTRACODE_MAX_SUBAGENTS} sub-agents, the most one request may start, so no more will start. Finish the work with what you have.`;

const BACKGROUND_BUSY = `This conversation already has ${MAX_BACKGROUND} sub-agents working in the background, the most it may have at once, so this one didn't start. Wait for the running ones: each one's result arrives as a note when it ends. Then start it again, or do the work yourself.`;

/** What a sub-agent uses up of its parent's. Each part is given back once at most. */
export interface AgentPlace {
  /** It never came to work, so it doesn't count for the request. */
  readonly returnBudget: () => void;
  readonly leaveBackground: () => void;
}

export interface SubAgentsDeps {
  readonly settings: () => SettingsSchema;
  readonly models: ModelSource;
  readonly extensions: (session: SessionRow) => Promise<ExtensionCatalog>;
}

/** Knows the sub-agents that work for each session, what they may use up, and how they are stopped. */
export class SubAgents implements SessionMemory {
  readonly #deps: SubAgentsDeps;
  /** Of the running turn. */
  readonly #budgets = new Map<string, SubagentBudget>();
  /** Of the latest Ultracode turn: turns that its sub-agents' ends start go on with it. */
  readonly #lastBudgets = new Map<string, SubagentBudget>();
  /** By parent session: places are taken before there is a session for the sub-agent. */
  readonly #places = new Map<string, number>();
  /** The ends of those in the background, by parent session, then by the sub-agent's own. */
  readonly #background = new Map<string, Map<string, Promise<void>>>();
  /** Stops each sub-agent that works. */
  readonly #stops = new Map<string, AbortController>();

  constructor(deps: SubAgentsDeps) {
    this.#deps = deps;
  }

  beginBudget(sessionId: string, isWakeTurn: boolean): void {
    const last = isWakeTurn ? this.#lastBudgets.get(sessionId) : undefined;
    const budget = last ?? { subagents: 0 };
    this.#budgets.set(sessionId, budget);
    this.#lastBudgets.set(sessionId, budget);
  }

  budgetOf(sessionId: string): SubagentBudget | undefined {
    return this.#budgets.get(sessionId);
  }

  /**
   * Takes the places of a sub-agent that is about to start, or answers why none may. At once, since
   * the calls of one reply run side by side.
   */
  takePlace(parentId: string, inBackground: boolean): AgentPlace | string {
    const budget = this.#budgets.get(parentId);
    if (budget && budget.subagents >= ULTRACODE_MAX_SUBAGENTS) return BUDGET_SPENT;
    if (!budget && inBackground && this.#isFull(parentId)) return BACKGROUND_BUSY;
    if (budget) budget.subagents++;
    return {
      returnBudget: once(() => {
        if (budget) budget.subagents--;
      }),
      leaveBackground: inBackground ? this.#takeBackgroundPlace(parentId) : () => {},
    };
  }

  /** The same for a co-op track, which belongs to no request. */
  takeTrackPlace(parentId: string): AgentPlace | string {
    if (this.#isFull(parentId)) return BACKGROUND_BUSY;
    return { returnBudget: () => {}, leaveBackground: this.#takeBackgroundPlace(parentId) };
  }

  /** The sub-agent begins its work; answers what stops it. */
  begin(childId: string): AbortController {
    const stop = new AbortController();
    this.#stops.set(childId, stop);
    return stop;
  }

  ended(childId: string): void {
    this.#stops.delete(childId);
  }

  isWorking(childId: string): boolean {
    return this.#stops.has(childId);
  }

  /**
   * Keeps a sub-agent that works in the background in reach of its parent's Stop.
   * @param done settles once the parent has been told of its end; never fails
   */
  worksInBackground(parentId: string, childId: string, done: Promise<void>): void {
    const agents = this.#background.get(parentId) ?? new Map<string, Promise<void>>();
    this.#background.set(parentId, agents.set(childId, done));
    done.then(() => {
      agents.delete(childId);
      if (agents.size === 0) this.#background.delete(parentId);
    });
  }

  isInBackground(parentId: string, childId: string): boolean {
    return this.#background.get(parentId)?.has(childId) === true;
  }

  /** Stops all that works for a session in the background, or one child; settles when it has ended. */
  async stopBackground(parentId: string, childId?: string): Promise<void> {
    const agents = [...(this.#background.get(parentId) ?? [])].filter(
      ([id]) => childId === undefined || childId === id,
    );
    for (const [id] of agents) this.stopAgent(id);
    await Promise.all(agents.map(([, done]) => done));
  }

  /** Stops one sub-agent, whoever its parent is. */
  stopAgent(childId: string): void {
    this.#stops.get(childId)?.abort();
  }

  parents(): string[] {
    return [...this.#background.keys()];
  }

  /** The model for side work next to the current one, or null when none is set. */
  readonly smallModel = async (
    current: string | null,
    userId: string | null,
  ): Promise<ResolvedModel | null> => {
    const small = this.#deps.settings().models.defaults.small;
    if (!small) return null;
    return firstUsableModel(this.#deps.models, [this.besideModel(small, current), small], userId);
  };

  /** The wanted model, unless a server would have to unload the current one for it. */
  besideModel(wanted: string, current: string | null): string {
    return current ? this.#deps.models.avoidSwap(wanted, current) : wanted;
  }

  /** The defined agent that a sub-agent's session runs. */
  async definedAgent(session: SessionRow) {
    const { agent } = session.overrides;
    if (session.parentSessionId === null || !agent) return undefined;
    const { agents } = await this.#deps.extensions(session);
    return agents.find(({ name }) => name === agent);
  }

  runEnded(sessionId: string): void {
    this.#budgets.delete(sessionId);
  }

  letGo(sessionId: string): void {
    this.#budgets.delete(sessionId);
  }

  discard(sessionId: string): void {
    this.#lastBudgets.delete(sessionId);
  }

  #isFull(parentId: string): boolean {
    return (this.#places.get(parentId) ?? 0) >= MAX_BACKGROUND;
  }

  #takeBackgroundPlace(parentId: string): () => void {
    this.#places.set(parentId, (this.#places.get(parentId) ?? 0) + 1);
    return once(() => {
      const left = (this.#places.get(parentId) ?? 0) - 1;
      if (left > 0) this.#places.set(parentId, left);
      else this.#places.delete(parentId);
    });
  }
}

function once(change: () => void): () => void {
  let isDone = false;
  return () => {
    if (!isDone) change();
    isDone = true;
  };
}
