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

interface BackgroundAgent {
  /** Settles once the parent has been told of its end. */
  readonly done: Promise<void>;
  readonly stop: AbortController;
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
  /** By parent session, then by the sub-agent's own. */
  readonly #background = new Map<string, Map<string, BackgroundAgent>>();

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

  /** Keeps a sub-agent that works in the background in reach of its parent's Stop. */
  worksInBackground(parentId: string, childId: string, agent: BackgroundAgent): void {
    const agents = this.#background.get(parentId) ?? new Map<string, BackgroundAgent>();
    this.#background.set(parentId, agents.set(childId, agent));
    const forget = () => {
      agents.delete(childId);
      if (agents.size === 0) this.#background.delete(parentId);
    };
    // Whoever started the agent hears of its failure; here it would end the process.
    agent.done.then(forget, forget);
  }

  isInBackground(parentId: string, childId: string): boolean {
    return this.#background.get(parentId)?.has(childId) === true;
  }

  /** Stops all that works for a session in the background, or one child; settles when it has ended. */
  async stopBackground(parentId: string, childId?: string): Promise<void> {
    const agents = [...(this.#background.get(parentId) ?? [])].flatMap(([id, agent]) =>
      childId === undefined || childId === id ? agent : [],
    );
    for (const { stop } of agents) stop.abort();
    await Promise.allSettled(agents.map(({ done }) => done));
  }

  /** Stops one sub-agent, whoever its parent is. */
  stopAgent(childId: string): void {
    for (const agents of this.#background.values()) agents.get(childId)?.stop.abort();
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
    return firstUsableModel(this.#deps.models, [this.#helperModel(small, current), small], userId);
  };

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

  #helperModel(wanted: string, current: string | null): string {
    return current ? this.#deps.models.avoidSwap(wanted, current) : wanted;
  }
}
