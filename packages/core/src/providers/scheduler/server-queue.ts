import type { QueuePriority, ServerLimits } from "../model-adapter.ts";

/** Added to the arrival time, so that nobody waits forever behind more important requests. */
export const HEAD_START_MS: Readonly<Record<QueuePriority, number>> = {
  urgent: -60_000,
  foreground: 0,
  subagent: 15_000,
  background: 60_000,
};

/** How far behind the head a request may stand and still go first because its model is loaded. */
const AFFINITY_MS = 30_000;

const MOST_WARM_MODELS = 8;

export interface QueueTicket {
  /** What it runs. Jobs that load no language model have names of their own. */
  readonly model: string;
  /** Its place: when it came, moved by its priority's head start. */
  readonly at: number;
  /** Decides between equal places. */
  readonly seq: number;
  readonly owner?: string | undefined;
  readonly exclusive?: boolean | undefined;
  readonly onWait?: ((ahead: number | null) => void) | undefined;
  /** The number last told to `onWait`. */
  ahead: number | null;
  readonly start: () => void;
}

/** What one model server runs, and who waits for it. */
export class ServerQueue {
  /** Asked at each admission, so that changed settings hold at once. */
  limits: () => ServerLimits;
  readonly running = new Map<string, number>();
  /** One entry for each running request; undefined for one without an owner. */
  readonly owners: (string | undefined)[] = [];
  /** The models that the server probably still holds in memory, the newest first. */
  warm: string[] = [];
  exclusive = 0;
  readonly waiting = new Set<QueueTicket>();
  readonly agents = { active: 0, waiting: new Set<QueueTicket>() };

  constructor(limits: () => ServerLimits) {
    this.limits = limits;
  }

  get runningCount(): number {
    return this.owners.length;
  }

  /** Starts whatever may start now, and tells the others how many are ahead of them. */
  admit(): void {
    const { parallel, modelsAtOnce } = this.limits();
    const models = Math.max(1, modelsAtOnce);
    while (this.runningCount < Math.max(1, parallel)) {
      const ticket = pick(this, byArrival(this.waiting), models);
      if (!ticket) break;
      this.waiting.delete(ticket);
      this.#started(ticket, models);
      ticket.start();
    }
    announce(byArrival(this.waiting), this.owners);
  }

  ended(ticket: QueueTicket): void {
    const left = (this.running.get(ticket.model) ?? 1) - 1;
    if (left > 0) this.running.set(ticket.model, left);
    else this.running.delete(ticket.model);
    this.owners.splice(this.owners.indexOf(ticket.owner), 1);
    if (ticket.exclusive) this.exclusive -= 1;
    this.admit();
  }

  /** Sub-agents have a gate of their own: their requests still wait with everybody's. */
  admitAgents(): void {
    const { parallel } = this.limits();
    for (const ticket of byArrival(this.agents.waiting)) {
      if (this.agents.active >= Math.max(1, parallel)) break;
      this.agents.waiting.delete(ticket);
      this.agents.active += 1;
      ticket.start();
    }
    const active = new Array<undefined>(this.agents.active).fill(undefined);
    announce(byArrival(this.agents.waiting), active);
  }

  agentEnded(): void {
    this.agents.active -= 1;
    this.admitAgents();
  }

  #started(ticket: QueueTicket, modelsAtOnce: number): void {
    const { model, owner, exclusive } = ticket;
    this.running.set(model, (this.running.get(model) ?? 0) + 1);
    this.owners.push(owner);
    if (exclusive) this.exclusive += 1;
    const room = Number.isFinite(modelsAtOnce) ? modelsAtOnce : MOST_WARM_MODELS;
    this.warm = [model, ...this.warm.filter((other) => other !== model)].slice(0, room);
  }
}

function byArrival(tickets: Iterable<QueueTicket>): QueueTicket[] {
  return [...tickets].sort((a, b) => a.at - b.at || a.seq - b.seq);
}

/**
 * The ticket that starts next: the first one close behind the head whose model is loaded, so that
 * a server doesn't swap models back and forth, else the head. Nobody else passes a head that has to
 * wait, or a large job would never get its turn.
 * @param arrived in the order of their places
 */
function pick(
  server: Pick<ServerQueue, "running" | "warm" | "exclusive">,
  arrived: readonly QueueTicket[],
  modelsAtOnce: number,
): QueueTicket | undefined {
  const [head] = arrived;
  if (!head || server.exclusive > 0) return undefined;
  const fits = ({ model, exclusive }: QueueTicket) =>
    exclusive
      ? server.running.size === 0
      : server.running.has(model) || server.running.size < modelsAtOnce;
  const warm = arrived.find(
    (ticket) =>
      ticket.at <= head.at + AFFINITY_MS && server.warm.includes(ticket.model) && fits(ticket),
  );
  return warm ?? (fits(head) ? head : undefined);
}

/**
 * Tells the waiting tickets how many requests of others are ahead of them.
 * @param running the owners of what runs now
 */
function announce(arrived: readonly QueueTicket[], running: readonly (string | undefined)[]): void {
  const before = [...running];
  for (const ticket of arrived) {
    const { owner } = ticket;
    const count = before.filter((other) => owner === undefined || other !== owner).length;
    tell(ticket, count === 0 && owner !== undefined ? null : count);
    before.push(owner);
  }
}

/** Only news is told: a ticket that never heard a number isn't told that its wait is over. */
export function tell(ticket: QueueTicket, ahead: number | null): void {
  if (ticket.ahead === ahead) return;
  ticket.ahead = ahead;
  ticket.onWait?.(ahead);
}
