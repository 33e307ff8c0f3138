import type { Clock } from "../../clock.ts";
import type { RoomSecrets } from "../../relay/coop-transport.ts";

export const INVITE_TTL_MS = 24 * 60 * 60_000;
/** The invite's key goes a moment after the invite has lapsed. */
const LAPSE_MS = 1_000;

/** Where the keys of shared sessions are kept. */
export interface KeyStore {
  get(id: string): Promise<string | undefined>;
  set(id: string, value: string): Promise<void>;
  delete(id: string): void;
}

export interface RoomKeysDeps {
  readonly store: KeyStore;
  readonly clock: Pick<Clock, "now" | "sleep">;
  readonly newSecret: () => string;
}

export const hostTokenId = (sessionId: string) => `coop-host-${sessionId}`;
export const inviteId = (sessionId: string) => `coop-invite-${sessionId}`;
const memberId = (sessionId: string, participantId: string) =>
  `coop-member-${sessionId}-${participantId.replaceAll(/[^\w-]/g, "_")}`;

/**
 * The secrets with which guests get into one session's room: the invite's, which lapses, and one for
 * each guest who was let in, with which they alone come back.
 */
export class RoomKeys {
  /** Told of the secrets that count from now on. */
  onChange: (secrets: RoomSecrets) => void = () => {};
  readonly #sessionId: string;
  readonly #deps: RoomKeysDeps;
  #invite: { readonly secret: string; readonly until: number };
  readonly #members = new Map<string, string>();
  #lapse = new AbortController();

  constructor(
    sessionId: string,
    invite: { readonly secret: string; readonly until: number },
    deps: RoomKeysDeps,
  ) {
    this.#sessionId = sessionId;
    this.#deps = deps;
    this.#invite = invite;
    this.#awaitLapse();
  }

  get inviteUntil(): number {
    return this.#invite.until;
  }

  get inviteIsOpen(): boolean {
    return this.#invite.until > this.#deps.clock.now();
  }

  /** The secrets that let somebody in now. */
  get accepted(): RoomSecrets {
    const invite = this.inviteIsOpen ? this.#invite.secret : null;
    return { invite, members: [...this.#members.values()] };
  }

  /** Knows again those who were let in before the backend started. */
  async load(participantIds: readonly string[]): Promise<void> {
    for (const id of participantIds) {
      const secret = await this.#deps.store.get(memberId(this.#sessionId, id));
      if (secret) this.#members.set(id, secret);
    }
  }

  /** Makes a new invite, in whose place the old one lets nobody in any more. */
  async renewInvite(): Promise<string> {
    const { store, clock, newSecret } = this.#deps;
    const secret = newSecret();
    await store.set(inviteId(this.#sessionId), secret);
    this.#invite = { secret, until: clock.now() + INVITE_TTL_MS };
    this.#awaitLapse();
    this.onChange(this.accepted);
    return secret;
  }

  memberSecret(participantId: string): string | undefined {
    return this.#members.get(participantId);
  }

  async addMember(participantId: string): Promise<string> {
    const { store, newSecret } = this.#deps;
    const secret = newSecret();
    await store.set(memberId(this.#sessionId, participantId), secret);
    this.#members.set(participantId, secret);
    this.onChange(this.accepted);
    return secret;
  }

  dropMember(participantId: string): void {
    if (!this.#members.delete(participantId)) return;
    this.onChange(this.accepted);
    this.#forget(memberId(this.#sessionId, participantId));
  }

  /** Deletes all that is stored for the room. */
  forgetAll(): void {
    this.dispose();
    for (const id of this.#members.keys()) this.#forget(memberId(this.#sessionId, id));
    this.#forget(inviteId(this.#sessionId));
    this.#forget(hostTokenId(this.#sessionId));
  }

  dispose(): void {
    this.#lapse.abort();
  }

  #awaitLapse(): void {
    const { clock } = this.#deps;
    this.#lapse.abort();
    this.#lapse = new AbortController();
    const { signal } = this.#lapse;
    const left = this.#invite.until - clock.now();
    if (left <= 0) return;
    void clock.sleep(left + LAPSE_MS, signal).then(() => {
      if (!signal.aborted) this.onChange(this.accepted);
    });
  }

  #forget(id: string): void {
    try {
      this.#deps.store.delete(id);
    } catch {
      // It opens a room that nobody is in any more.
    }
  }
}
