import { isTemporary, TEMPORARY_MAX_IDLE_MS } from "../../sessions/temporary.ts";
import type { Connection, PhoneLaunch } from "../clients/connection.ts";
import type { Services } from "../services.ts";
import { removeConversation } from "./remove-conversations.ts";

const SWEEP_INTERVAL_MS = 60 * 60_000;
/** Long enough for a window to load again, or to find its connection back. */
export const TEMPORARY_GRACE_MS = 60_000;

interface Held {
  readonly launchId: string;
  readonly sessionIds: ReadonlySet<string>;
}

/** Removes temporary chats once nobody has them open. */
export class TemporaryChats {
  readonly #services: Services;
  readonly #timers = new Set<NodeJS.Timeout>();
  /** What a phone had open when it lost its connection stays until its app starts afresh. */
  readonly #heldForPhones = new Map<string, Held>();

  constructor(services: Services) {
    this.#services = services;
  }

  /** Awaited before anybody connects; chats from before the start get a minute to be opened again. */
  async start(now = Date.now()): Promise<void> {
    const { sessions, coop } = this.#services;
    const idle = await sessions.temporaryIdleSince(now - TEMPORARY_MAX_IDLE_MS);
    // To end a shared one takes its keys, which nobody can read before the shell is listened to.
    await this.removeUnused(idle.map(({ id }) => id).filter((id) => !coop.isShared(id)));
    this.#afterGrace(() => this.#sweep(now));
    const interval = setInterval(() => {
      this.#sweep(Date.now() - TEMPORARY_MAX_IDLE_MS).catch((error) =>
        this.#services.platform.logger.error("temporary chat sweep failed", error),
      );
    }, SWEEP_INTERVAL_MS);
    this.#timers.add(interval.unref());
  }

  dispose(): void {
    for (const timer of this.#timers) clearTimeout(timer);
    this.#timers.clear();
  }

  /** The connection is no longer among the open ones. */
  connectionClosed({ subscriptions, launch }: Connection): void {
    const ids = [...subscriptions];
    if (ids.length === 0) return;
    if (launch) {
      this.#hold(launch, ids).catch((error) =>
        this.#services.platform.logger.error("holding temporary chats failed", error),
      );
    } else {
      this.#afterGrace(() => this.removeUnused(ids));
    }
  }

  /** A phone's app has started: what an earlier start of it had open isn't coming back. */
  async launched({ key, id }: PhoneLaunch): Promise<void> {
    const held = this.#heldForPhones.get(key);
    if (!held || held.launchId === id) return;
    this.#heldForPhones.delete(key);
    await this.removeUnused(held.sessionIds);
  }

  /** Removes those of the sessions that are temporary chats which nobody has open. */
  async removeUnused(ids: Iterable<string>): Promise<void> {
    for (const id of ids) {
      const chat = await this.#temporaryChat(id);
      if (chat && !this.#isOpen(id)) await removeConversation(this.#services, chat);
    }
  }

  async #sweep(before: number): Promise<void> {
    const idle = await this.#services.sessions.temporaryIdleSince(before);
    await this.removeUnused(idle.map(({ id }) => id));
  }

  async #hold({ key, id }: PhoneLaunch, sessionIds: readonly string[]): Promise<void> {
    const chats = await Promise.all(sessionIds.map((one) => this.#temporaryChat(one)));
    const held = this.#heldForPhones.get(key);
    const before = held?.launchId === id ? held.sessionIds : [];
    const all = new Set([...before, ...chats.flatMap((chat) => chat?.id ?? [])]);
    if (all.size > 0) this.#heldForPhones.set(key, { launchId: id, sessionIds: all });
  }

  async #temporaryChat(id: string) {
    const session = await this.#services.sessions.getRow(id);
    const isOne = session && isTemporary(session) && session.parentSessionId === null;
    return isOne ? session : undefined;
  }

  #isOpen(id: string): boolean {
    return [...this.#services.connections].some(({ subscriptions }) => subscriptions.has(id));
  }

  #afterGrace(work: () => Promise<void>): void {
    const timer = setTimeout(() => {
      this.#timers.delete(timer);
      work().catch((error) =>
        this.#services.platform.logger.error("temporary chat cleanup failed", error),
      );
    }, TEMPORARY_GRACE_MS);
    this.#timers.add(timer.unref());
  }
}
