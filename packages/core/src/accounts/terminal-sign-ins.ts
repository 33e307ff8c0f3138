/*
 * Holds sign-in requests in memory from their start until a poll collects the answer. A request is
 * reached in two ways: the person finds it by its code, the client by its poll token, of which
 * only the hash is kept. A terminal's request starts undecided and waits for an answer, while one
 * for a phone is approved from the start; both end in the same poll, which removes the request and
 * turns an approval into a session. Each lookup first drops what has expired, and the limits are
 * counted per address or person over a sliding window.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import {
  formatInviteCode,
  normalizeTerminalCode,
  PAIR_REQUEST_TTL_MS,
  type PairStart,
  TERMINAL_CODE_LENGTH,
  type TerminalSignInPoll,
  type TerminalSignInRequest,
  type TerminalSignInStart,
} from "@velmora/protocol/ws-auth";
import { cutText } from "../cut-text.ts";
import { AccountError } from "./account-error.ts";
import type { AccountService, AuthInfo } from "./account-service.ts";
import type { ClientInfo } from "./client-info.ts";
import { newCode } from "./new-code.ts";
import { RecentTimes } from "./recent-times.ts";
import { hashToken, newToken } from "./token.ts";

export interface TerminalSignInsDeps {
  readonly accounts: Pick<AccountService, "assertActive" | "isSignedIn" | "startSession" | "note">;
  readonly now?: () => number;
}

/** The signed-in person who approves, and the sign-in in which they do. */
type Approver = Pick<AuthInfo, "sessionId"> & {
  readonly user: Pick<UserSummary, "id" | "username">;
};

interface TerminalRequest {
  readonly code: string;
  readonly pollHash: string;
  readonly deviceName: string;
  readonly platform: string;
  readonly ip: string;
  readonly createdAt: number;
  readonly expiresAt: number;
  /**
   * Null while nobody has answered. An answer without an approver is a denial, so the two nulls
   * must be kept apart. This is the only field that changes after the request was made.
   */
  decision: { readonly approvedBy: Approver | null } | null;
  /** Who showed the QR code; absent for a terminal's own request. */
  readonly pairedBy?: string;
}

const TERMINAL_REQUEST_TTL_MS = 10 * 60_000;
const TERMINAL_POLL_SECONDS = 2;
const WINDOW_MS = 15 * 60_000;
/**
 * Undecided requests that one address may have at a time; an answer or the expiry frees a place.
 */
const OPEN_PER_ADDRESS = 5;
/**
 * Starts that one address has in the window, whatever became of the requests.
 */
const STARTS_PER_WINDOW = 20;
/**
 * Counted per person, not per address, as it is a signed-in person who shows the QR code.
 */
const PAIRS_PER_WINDOW = 10;
const WRONG_CODES = 8;

/**
 * Signs in clients that can't show a sign-in page: a terminal shows a code, which the person approves
 * in a browser; a phone scans a QR code at a window where the person is signed in. Either way the
 * client polls, and the first poll after the approval gets the sign-in. A restart forgets them all.
 */
export class TerminalSignIns {
  readonly #accounts: TerminalSignInsDeps["accounts"];
  readonly #now: () => number;
  /** By code. */
  readonly #requests = new Map<string, TerminalRequest>();
  /**
   * Holds two kinds of keys: the bare address for a terminal's start, and "pair:" with the user's
   * id for a QR code.
   */
  readonly #starts: RecentTimes;
  readonly #wrongCodes: RecentTimes;

  constructor({ accounts, now = Date.now }: TerminalSignInsDeps) {
    this.#accounts = accounts;
    this.#now = now;
    this.#starts = new RecentTimes(WINDOW_MS, now);
    this.#wrongCodes = new RecentTimes(WINDOW_MS, now);
  }

  start(
    { deviceName, platform }: { readonly deviceName: string; readonly platform: string },
    client: ClientInfo,
    origin: string,
  ): TerminalSignInStart {
    // Clients without a known address share one key, and so one limit.
    const ip = client.ip ?? "";
    const undecided = this.#open().filter((open) => open.ip === ip && !open.decision);
    if (this.#starts.count(ip) >= STARTS_PER_WINDOW || undecided.length >= OPEN_PER_ADDRESS) {
      const message = "Too many sign-in requests from this address. Try again in a few minutes.";
      throw new AccountError("rate_limited", message);
    }
    // Counted only after both limits were passed, so a refused start doesn't make the wait longer.
    this.#starts.add(ip);

    const { request, pollToken } = this.#add(client, TERMINAL_REQUEST_TTL_MS, {
      deviceName: cutText(deviceName, 120),
      platform: cutText(platform, 40),
      decision: null,
    });
    // The bare code is the key in the map; the formatted one is for people, and is turned back
    // when they type it.
    const code = formatInviteCode(request.code);
    const verifyUrl = `${origin.replace(/\/$/, "")}/#/link`;
    return {
      code,
      pollToken,
      verifyUrl,
      verifyUrlComplete: `${verifyUrl}?code=${code}`,
      expiresAt: request.expiresAt,
      interval: TERMINAL_POLL_SECONDS,
    };
  }

  /** For the QR code that signs the person's phone in. It replaces the one shown before. */
  startApproved(approver: Approver, client: ClientInfo, addresses: readonly string[]): PairStart {
    const { user } = approver;
    const key = `pair:${user.id}`;
    if (this.#starts.count(key) >= PAIRS_PER_WINDOW) {
      const message = "Too many codes were shown. Try again in a few minutes.";
      throw new AccountError("rate_limited", message);
    }
    this.#starts.add(key);
    // Deleting inside the loop is fine, since #open() returns an array of its own. The old code
    // has to go before the new request is added, or it would be deleted with it.
    for (const open of this.#open()) {
      if (open.pairedBy === user.id) this.#requests.delete(open.code);
    }

    // Already decided, so the first poll gets the session without anybody typing a code. The
    // approver is stored with their session, which that poll checks again.
    const { request, pollToken } = this.#add(client, PAIR_REQUEST_TTL_MS, {
      deviceName: "Phone, by QR code",
      platform: "mobile",
      decision: { approvedBy: approver },
      pairedBy: user.id,
    });
    this.#accounts.note(client, user, {
      kind: "signin.pair_shown",
      target: user.username,
      summary: `${user.username} showed a QR code to sign in a phone`,
      detail: { from: client.ip || undefined },
    });
    return { pollToken, addresses: [...addresses], expiresAt: request.expiresAt };
  }

  /** `onPaired` hears whose QR code was redeemed. */
  poll(
    pollToken: string,
    client: ClientInfo,
    onPaired: (userId: string) => void,
  ): TerminalSignInPoll {
    // The token itself isn't kept, so hashes are compared.
    const pollHash = hashToken(pollToken);
    const request = this.#open().find((open) => open.pollHash === pollHash);
    // Unknown, expired, replaced and already collected requests all get this answer; a client
    // can't tell them apart.
    if (!request) return { state: "expired" };
    if (!request.decision) return { state: "pending" };

    // Gone before the sign-in is made, so that it leads to one at most.
    this.#requests.delete(request.code);
    const { approvedBy } = request.decision;
    if (approvedBy === null) return { state: "denied" };
    const { user, sessionId } = approvedBy;
    // The request is gone by now, so if this or a later step fails, the client has to start over
    // with a new one.
    this.#accounts.assertActive(user.id, client, "terminal");
    // Whoever was signed out meanwhile must not get back in with what they approved before.
    if (!this.#accounts.isSignedIn(sessionId)) return { state: "expired" };
    // A phone or an extension keeps its own kind. Whatever else polls, "web" included, is listed
    // as a terminal.
    const keepsKind = client.clientKind === "mobile" || client.clientKind === "extension";
    const clientKind = keepsKind ? client.clientKind : "cli";
    const signedIn = this.#accounts.startSession(user.id, { ...client, clientKind }, "terminal");
    // Only requests made for a QR code carry this, and the call comes after the session exists, so
    // a failed sign-in isn't reported as paired.
    if (request.pairedBy) onPaired(request.pairedBy);
    return { state: "approved", ...signedIn };
  }

  /**
   * Lets the person see what they are about to approve. The request stays as it is, but a wrong
   * code counts toward the block just as it does when deciding.
   */
  describe(typedCode: string, approver: Approver, client: ClientInfo): TerminalSignInRequest {
    const request = this.#find(typedCode, approver, client);
    const { deviceName, platform, ip, createdAt, expiresAt } = request;
    const code = formatInviteCode(request.code);
    return { code, deviceName, platform, ip, createdAt, expiresAt };
  }

  decide(typedCode: string, approve: boolean, approver: Approver, client: ClientInfo): void {
    const request = this.#find(typedCode, approver, client);
    // An answered request stays findable until it is polled or expires, so a second answer has to
    // be refused here. Requests for a QR code are answered from the start and end up here too.
    if (request.decision) {
      throw new AccountError("expired", "This sign-in request was already answered.");
    }
    // Changes the object that the map holds, so the next poll sees the answer. The whole approver
    // is kept, because the poll needs the session and not just the user.
    request.decision = { approvedBy: approve ? approver : null };
    const { user } = approver;
    const { deviceName, platform, ip } = request;
    this.#accounts.note(client, user, {
      kind: approve ? "signin.terminal_approved" : "signin.terminal_denied",
      target: deviceName,
      summary: approve
        ? `${user.username} signed in a terminal on ${deviceName}`
        : `${user.username} denied a terminal sign-in from ${deviceName}`,
      detail: { from: ip, platform },
    });
  }

  /**
   * Finds a request by its typed code and counts the misses, under the person and under their
   * address. Either count reaching eight blocks the try. A right code doesn't reset them; they
   * only run out with the window.
   */
  #find(typedCode: string, { user }: Approver, client: ClientInfo): TerminalRequest {
    const keys = [`user:${user.id}`, `ip:${client.ip ?? ""}`];
    // Comes before the lookup, so that during a block even a right code is refused, and the
    // refused try isn't counted.
    if (keys.some((key) => this.#wrongCodes.count(key) >= WRONG_CODES)) {
      const message = "Too many wrong codes. Try again in a few minutes.";
      throw new AccountError("rate_limited", message);
    }
    const code = normalizeTerminalCode(typedCode);
    const request = this.#open().find((open) => open.code === code);
    if (request) return request;
    for (const key of keys) this.#wrongCodes.add(key);
    const message =
      "No terminal is waiting with this code. It may have expired: start the sign-in in the terminal again.";
    throw new AccountError("not_found", message);
  }

  #add(
    client: ClientInfo,
    lifetimeMs: number,
    about: Pick<TerminalRequest, "deviceName" | "platform" | "decision" | "pairedBy">,
  ): { request: TerminalRequest; pollToken: string } {
    let code = newCode(TERMINAL_CODE_LENGTH);
    // The code is the map's key, so a duplicate would overwrite somebody else's request.
    while (this.#requests.has(code)) code = newCode(TERMINAL_CODE_LENGTH);
    // Leaves only with the return value: the request below gets its hash, so a lost token can't be
    // looked up again.
    const pollToken = newToken();
    const createdAt = this.#now();
    const request: TerminalRequest = {
      ...about,
      code,
      pollHash: hashToken(pollToken),
      ip: client.ip ?? "",
      createdAt,
      expiresAt: createdAt + lifetimeMs,
    };
    this.#requests.set(code, request);
    return { request, pollToken };
  }

  /** The requests that haven't expired; the others are forgotten. */
  #open(): TerminalRequest[] {
    // No timer cleans up; expired requests stay in the map until the next call that comes through
    // here. A request ends at the exact moment of its expiry: one made at 1,000,000 for ten
    // minutes is still open at 1,599,999 and gone at 1,600,000.
    const now = this.#now();
    for (const { code, expiresAt } of this.#requests.values()) {
      // A Map allows deleting the current entry while it is being walked through.
      if (expiresAt <= now) this.#requests.delete(code);
    }
    return [...this.#requests.values()];
  }
}
