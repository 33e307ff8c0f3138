import { isCoopMirror } from "@velmora/protocol/coop";
import type { RunEvent, SessionSnapshot } from "@velmora/protocol/domain";
import type { contract } from "@velmora/protocol/rpc/contract";
import type { RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import { createStore, type StoreApi } from "zustand/vanilla";
import { applySessionEvent } from "./apply-session-event.ts";
import {
  initialSessionState,
  type SessionState,
  sessionStateFromSnapshot,
} from "./session-state.ts";

export type SessionStore = StoreApi<SessionState>;

/** How long the store of a conversation that nobody shows is kept, for people who come right back. */
export const sessionReleaseMs = 30_000;
/** The backend deletes a temporary chat once no window has it open. */
export const temporaryReleaseMs = 1000;

const loadFailure = "Could not load this conversation";

export interface SessionStoreRegistryOptions {
  readonly rpc: () => Pick<RpcClientInterface<typeof contract>, "call" | "on">;
  readonly onReconnect: (listener: () => void) => void;
  readonly releaseMs?: number;
}

interface NumberedEvent {
  readonly seq: number;
  readonly event: RunEvent;
}

interface Entry {
  readonly store: SessionStore;
  /** How many views use it. */
  refs: number;
  /** Set while the conversation loads: what happened meanwhile, to be applied to the snapshot. */
  buffer: NumberedEvent[] | null;
  loading: Promise<void> | null;
  /** Something happened since the load began that its snapshot may not hold. */
  loadAgain: boolean;
  release: ReturnType<typeof setTimeout> | undefined;
}

/**
 * Keeps one store for each conversation that is open in this window, however many views show it. It
 * alone follows the numbers of events and decides when a conversation is loaded again.
 */
export class SessionStoreRegistry {
  readonly #options: SessionStoreRegistryOptions;
  readonly #entries = new Map<string, Entry>();
  #isListening = false;

  constructor(options: SessionStoreRegistryOptions) {
    this.#options = options;
  }

  store(sessionId: string): SessionStore {
    return this.#entry(sessionId).store;
  }

  retain(sessionId: string): void {
    const entry = this.#entry(sessionId);
    clearTimeout(entry.release);
    entry.refs++;
  }

  release(sessionId: string): void {
    const entry = this.#entries.get(sessionId);
    if (!entry) return;
    entry.refs--;
    if (entry.refs > 0) return;
    const isTemporary = Boolean(entry.store.getState().session?.temporary);
    this.#scheduleRelease(sessionId, entry, isTemporary ? temporaryReleaseMs : this.#releaseMs);
  }

  async reload(sessionId: string): Promise<void> {
    const entry = this.#entries.get(sessionId);
    if (entry) await this.#load(sessionId, entry);
  }

  /** What the window missed, behind a lock for instance, is only in new snapshots. */
  reloadAll(): void {
    for (const [sessionId, entry] of this.#entries) void this.#load(sessionId, entry);
  }

  /**
   * Forgets every conversation, without telling the backend: the person has left, and the next one
   * must neither see them nor sign out by a call that is refused.
   */
  clear(): void {
    for (const entry of this.#entries.values()) clearTimeout(entry.release);
    this.#entries.clear();
  }

  markHostAway(sessionId: string): void {
    const store = this.#entries.get(sessionId)?.store;
    if (store && !store.getState().hostAway) store.setState({ hostAway: true });
  }

  /** The text stands above the message box until it is dismissed with null. */
  showCoopNotice(sessionId: string, coopNotice: string | null): void {
    this.#entries.get(sessionId)?.store.setState({ coopNotice });
  }

  isShared(sessionId: string): boolean {
    const session = this.#entries.get(sessionId)?.store.getState().session;
    return isCoopMirror(sessionId) || Boolean(session?.coop);
  }

  /** Shows a branch at once that a call has answered with, before its event arrives. */
  resetFromSnapshot(sessionId: string, snapshot: SessionSnapshot): void {
    const store = this.#entries.get(sessionId)?.store;
    if (!store) return;
    store.setState(sessionStateFromSnapshot(snapshot, Object.values(store.getState().artifacts)));
  }

  get #releaseMs(): number {
    return this.#options.releaseMs ?? sessionReleaseMs;
  }

  #entry(sessionId: string): Entry {
    const open = this.#entries.get(sessionId);
    if (open) return open;
    this.#listen();
    const entry: Entry = {
      store: createStore(() => initialSessionState),
      refs: 0,
      buffer: null,
      loading: null,
      loadAgain: false,
      release: undefined,
    };
    this.#entries.set(sessionId, entry);
    void this.#load(sessionId, entry);
    this.#scheduleRelease(sessionId, entry, this.#releaseMs);
    return entry;
  }

  /** Once for the life of the page, and not before a conversation is opened. */
  #listen(): void {
    if (this.#isListening) return;
    this.#isListening = true;
    const rpc = this.#options.rpc();
    rpc.on("session.event", ({ sessionId, seq, event }) => {
      const entry = this.#entries.get(sessionId);
      if (entry) this.#receive(sessionId, entry, { seq, event });
    });
    rpc.on("sessions.changed", (session) => {
      this.#entries.get(session.id)?.store.setState({ session });
    });
    rpc.on("sessions.removed", ({ id }) => {
      const error = isCoopMirror(id)
        ? "Co-op ended. If the host kept you a copy, it’s in your sidebar."
        : "This conversation was deleted.";
      this.#entries.get(id)?.store.setState({ status: "error", error });
    });
    this.#options.onReconnect(() => this.reloadAll());
  }

  #receive(sessionId: string, entry: Entry, numbered: NumberedEvent): void {
    const { store, buffer } = entry;
    const { seq, event } = numbered;
    if (event.type === "resync") {
      void this.#load(sessionId, entry);
    } else if (buffer) {
      buffer.push(numbered);
    } else if (isEphemeralSessionEvent(sessionId, event)) {
      store.setState((state) => applySessionEvent(state, event));
    } else if (needsSessionReload(store.getState(), event)) {
      void this.#load(sessionId, entry);
    } else if (seq > store.getState().seq) {
      store.setState((state) => ({ ...applySessionEvent(state, event), seq }));
    }
  }

  /** One load at a time: a request during one makes it start over with a newer snapshot. */
  #load(sessionId: string, entry: Entry): Promise<void> {
    entry.loadAgain = true;
    entry.loading ??= this.#loadUntilCurrent(sessionId, entry).finally(() => {
      entry.loading = null;
    });
    return entry.loading;
  }

  async #loadUntilCurrent(sessionId: string, entry: Entry): Promise<void> {
    while (entry.loadAgain) {
      entry.loadAgain = false;
      // What came before this snapshot is asked for is part of it.
      const buffer: NumberedEvent[] = [];
      entry.buffer = buffer;
      try {
        const rpc = this.#options.rpc();
        const snapshot = await rpc.call("sessions.subscribe", { id: sessionId });
        const artifacts = await rpc.call("artifacts.list", { sessionId });
        if (entry.loadAgain) continue;
        const state = replay(sessionId, sessionStateFromSnapshot(snapshot, artifacts), buffer);
        if (state) entry.store.setState(state, true);
        else entry.loadAgain = true;
      } catch (error) {
        if (entry.loadAgain) continue;
        const message = error instanceof Error && error.message ? error.message : loadFailure;
        entry.store.setState({ status: "error", error: message });
      }
    }
    entry.buffer = null;
  }

  #scheduleRelease(sessionId: string, entry: Entry, delay: number): void {
    clearTimeout(entry.release);
    entry.release = setTimeout(() => {
      if (this.#entries.get(sessionId) !== entry || entry.refs > 0) return;
      this.#entries.delete(sessionId);
      const isTemporary = Boolean(entry.store.getState().session?.temporary);
      const procedure = isTemporary ? "sessions.leave" : "sessions.unsubscribe";
      // The store is gone in any case; a backend that is away has forgotten the subscription too.
      this.#options
        .rpc()
        .call(procedure, { id: sessionId })
        .catch(() => {});
    }, delay);
  }
}

/** The snapshot's state with what happened since; null when only another snapshot can tell. */
function replay(
  sessionId: string,
  loaded: SessionState,
  events: readonly NumberedEvent[],
): SessionState | null {
  let state = loaded;
  for (const { seq, event } of events) {
    if (isEphemeralSessionEvent(sessionId, event)) {
      state = applySessionEvent(state, event);
    } else if (seq > state.seq) {
      if (needsSessionReload(state, event)) return null;
      state = { ...applySessionEvent(state, event), seq };
    }
  }
  return state;
}

/** Events that this computer makes itself about its link to a host; they have no place in the count. */
export function isEphemeralSessionEvent(sessionId: string, event: RunEvent): boolean {
  if (event.type === "presence") return isCoopMirror(sessionId) && !event.participants.length;
  return event.type === "host_away" || event.type === "resync";
}

export function needsSessionReload(state: SessionState, event: RunEvent): boolean {
  if (event.type === "message") return isUnknownBranchMessage(state, event);
  return event.type === "compacted" || event.type === "branch" || event.type === "resync";
}

/** A message whose place isn't on the branch that this window knows. */
function isUnknownBranchMessage(
  { messages }: SessionState,
  { message }: Extract<RunEvent, { type: "message" }>,
): boolean {
  if (!message.parentId || !messages.length) return false;
  return !messages.some(({ id }) => id === message.id || id === message.parentId);
}
