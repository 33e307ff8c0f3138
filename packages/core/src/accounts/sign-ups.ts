import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import type { NewAccount, SignedIn } from "@velmora/protocol/rpc/contract/accounts";
import type { SignupPolicy } from "@velmora/protocol/settings";
import {
  formatInviteCode,
  INVITE_CODE_LENGTH,
  type InviteSummary,
  normalizeInviteCode,
} from "@velmora/protocol/ws-auth";
import type { RecordActivity } from "../audit/audit-draft.ts";
import type { Database } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import { type Fields, RecordTable } from "../store/record-table.ts";
import { AccountError } from "./account-error.ts";
import type { AccountService } from "./account-service.ts";
import type { ClientInfo } from "./client-info.ts";
import { FailureLimit } from "./failure-limit.ts";
import { networkOf } from "./network-of.ts";
import { newCode } from "./new-code.ts";
import { hashPassword } from "./password-hash.ts";
import { RecentTimes } from "./recent-times.ts";
import { hashToken } from "./token.ts";

export interface SignUpsDeps {
  readonly database: Database;
  readonly accounts: Pick<AccountService, "insertUser" | "startSession" | "note">;
  /** The policy in force; asked at every sign-up. */
  readonly policy: () => SignupPolicy;
  readonly record?: RecordActivity | undefined;
  readonly now?: () => number;
}

interface InviteRow {
  readonly id: string;
  readonly tokenHash: string;
  /** The end of the code; null for invites from before there were codes. */
  readonly codeHint: string | null;
  readonly role: InviteSummary["role"];
  readonly createdBy: string | null;
  readonly createdAt: number;
  readonly expiresAt: number;
  readonly usedAt: number | null;
  readonly usedBy: string | null;
}

const inviteFields: Fields<InviteRow> = {
  id: "value",
  tokenHash: "value",
  codeHint: "value",
  role: "value",
  createdBy: "value",
  createdAt: "value",
  expiresAt: "value",
  usedAt: "value",
  usedBy: "value",
};

const DAY_MS = 24 * 60 * 60_000;
const INVITE_TTL_MS = 7 * DAY_MS;
/** Accounts that one network may ask for in a day, while nobody has invited it. */
const MAX_SIGN_UPS = 10;

/** How people get an account by themselves: with an invite, or by asking for one where that is open. */
export class SignUps {
  readonly #accounts: SignUpsDeps["accounts"];
  readonly #policy: () => SignupPolicy;
  readonly #now: () => number;
  readonly #database: Database;
  readonly #invites: RecordTable<InviteRow>;
  readonly #wrongCodes: FailureLimit;
  readonly #asked = new KeyedQueue<string>();
  readonly #signedUp: RecentTimes;

  constructor({ database, accounts, policy, record = () => {}, now = Date.now }: SignUpsDeps) {
    this.#accounts = accounts;
    this.#policy = policy;
    this.#now = now;
    this.#database = database;
    this.#invites = new RecordTable(database, "invites", inviteFields);
    this.#wrongCodes = new FailureLimit(record, now);
    this.#signedUp = new RecentTimes(DAY_MS, now);
  }

  /** Makes an account that waits for an admin's approval. */
  async signup({ username, name, password }: NewAccount, client: ClientInfo): Promise<void> {
    if (this.#policy() !== "open") {
      const message = "Sign-up is by invitation. Ask an admin for an invite code.";
      throw new AccountError("signup_closed", message);
    }
    // One after another: anybody may ask, and whoever asks often keeps only themselves waiting.
    const network = networkOf(client.ip);
    await this.#asked.run(network, async () => {
      if (this.#signedUp.count(network) >= MAX_SIGN_UPS) {
        const message = "Too many accounts were asked for from your network. Try again tomorrow.";
        throw new AccountError("rate_limited", message);
      }
      const passwordHash = await hashPassword(password);
      const user = this.#accounts.insertUser({ username, name, role: "pending", passwordHash });
      this.#signedUp.add(network);
      this.#accounts.note(null, user, {
        kind: "account.created",
        target: username,
        summary: `${username} signed up and waits for approval`,
        detail: { role: "pending", via: "open sign-up" },
      });
    });
  }

  /** Refuses an invite that isn't open, and leaves an open one so. */
  checkInvite(entered: string, client: ClientInfo): void {
    this.#openInvite(entered, client);
  }

  async acceptInvite(
    { invite: entered, username, name, password }: NewAccount & { readonly invite: string },
    client: ClientInfo,
  ): Promise<SignedIn> {
    this.#openInvite(entered, client);
    const passwordHash = await hashPassword(password);
    return this.#database.transaction(() => {
      // Looked up again: somebody else may have used it while the password was hashed.
      const { id, role } = this.#openInvite(entered, client);
      const user = this.#accounts.insertUser({ username, name, role, passwordHash });
      this.#invites.update(id, { usedAt: this.#now(), usedBy: user.id });
      this.#accounts.note(client, user, {
        kind: "account.created",
        target: username,
        summary: `${username} created an account with an invite`,
        detail: { role, via: "invite" },
      });
      this.#accounts.note(client, user, {
        kind: "invite.used",
        target: id,
        summary: `${username} used an invite`,
        detail: { role },
      });
      return this.#accounts.startSession(user.id, client, "invite");
    });
  }

  /** Used and expired ones too, the newest first. */
  listInvites(): InviteSummary[] {
    return this.#invites.all("ORDER BY created_at DESC, rowid DESC").map(toInviteSummary);
  }

  /** The answer is the only place where the code is ever shown. */
  createInvite(
    role: InviteSummary["role"],
    createdBy: string,
  ): { invite: InviteSummary; code: string } {
    const code = newCode(INVITE_CODE_LENGTH);
    const now = this.#now();
    const invite: InviteRow = {
      id: newId(),
      tokenHash: hashToken(code),
      codeHint: code.slice(-4),
      role,
      createdBy,
      createdAt: now,
      expiresAt: now + INVITE_TTL_MS,
      usedAt: null,
      usedBy: null,
    };
    this.#invites.insert(invite);
    return { invite: toInviteSummary(invite), code: formatInviteCode(code) };
  }

  revokeInvite(id: string): void {
    this.#database.run("DELETE FROM invites WHERE id = ?", id);
  }

  #openInvite(entered: string, client: ClientInfo): InviteRow {
    const key = networkOf(client.ip);
    this.#wrongCodes.refuseBlocked(key, client, null);
    // What isn't a code may be the token of an invite from before there were codes.
    const token = normalizeInviteCode(entered) ?? entered;
    const invite = this.#invites.all("WHERE token_hash = ?", hashToken(token))[0];
    if (invite && invite.usedAt === null && invite.expiresAt >= this.#now()) return invite;

    this.#wrongCodes.failed(key);
    this.#accounts.note(
      client,
      { id: null, username: null },
      {
        kind: "signin.failed",
        summary: "Wrong, used or expired invite code",
        detail: { reason: "invite code" },
      },
    );
    const message = "This invite code is wrong, already used or expired.";
    throw new AccountError("invalid_invite", message);
  }
}

function toInviteSummary(row: InviteRow): InviteSummary {
  const { id, role, codeHint: hint, createdAt, expiresAt, usedAt, usedBy } = row;
  return { id, role, hint, createdAt, expiresAt, usedAt, usedBy };
}
