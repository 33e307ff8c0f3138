import type {
  AuthSessionSummary,
  ClientKind,
  UserRole,
  UserSummary,
} from "@velmora/protocol/accounts";
import type { Credentials, NewAccount, SignedIn } from "@velmora/protocol/rpc/contract/accounts";
import type { AuditDraft, RecordActivity } from "../audit/audit-draft.ts";
import { cutText } from "../cut-text.ts";
import type { Database } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import { type Fields, RecordTable } from "../store/record-table.ts";
import { AccountError } from "./account-error.ts";
import type { ClientInfo } from "./client-info.ts";
import { FailureLimit } from "./failure-limit.ts";
import { networkOf } from "./network-of.ts";
import { DUMMY_HASH, hashPassword, verifyPassword } from "./password-hash.ts";
import { PasswordTries } from "./password-tries.ts";
import { RecentTimes } from "./recent-times.ts";
import { hashToken, newToken } from "./token.ts";
import { toUserSummary, type UserRow, userFields } from "./user-row.ts";
import { usernameFrom } from "./username-from.ts";

export interface AccountServiceDeps {
  readonly database: Database;
  /** Absent where no activity log is kept. */
  readonly record?: RecordActivity | undefined;
  readonly now?: () => number;
}

/** Whom a token belongs to, and how they signed in. */
export interface AuthInfo {
  readonly user: UserSummary;
  /** The sign-in's id. */
  readonly sessionId: string;
  /** Only such a sign-in counts on a connection of the local-network share. */
  readonly fromNetwork: boolean;
  readonly clientKind: ClientKind;
}

export type SignInMethod = "setup" | "password" | "invite" | "passkey" | "oidc" | "terminal";

export interface NewUser {
  readonly username: string;
  readonly name: string;
  readonly role: UserRole;
  /** Empty for an account without a password. */
  readonly passwordHash: string;
  readonly mustChangePassword?: boolean;
}

interface SignInRow {
  readonly id: string;
  readonly tokenHash: string;
  readonly userId: string;
  readonly clientKind: ClientKind;
  readonly deviceId: string | null;
  readonly userAgent: string;
  readonly ip: string;
  readonly createdAt: number;
  readonly lastSeenAt: number;
  readonly expiresAt: number;
}

const signInFields: Fields<SignInRow> = {
  id: "value",
  tokenHash: "value",
  userId: "value",
  clientKind: "value",
  deviceId: "value",
  userAgent: "value",
  ip: "value",
  createdAt: "value",
  lastSeenAt: "value",
  expiresAt: "value",
};

const SESSION_TTL_MS = 30 * 24 * 60 * 60_000;
const TOUCH_INTERVAL_MS = 60_000;
const LONGEST_USER_AGENT = 300;

/** Tables whose rows had no owner before the first account. */
const ONCE_OWNERLESS = ["sessions", "projects", "files", "usage_events"] as const;

/** People's accounts and sign-ins: turns a token into a person, or refuses it. */
export class AccountService {
  readonly #database: Database;
  readonly #users: RecordTable<UserRow>;
  readonly #signIns: RecordTable<SignInRow>;
  readonly #record: RecordActivity;
  readonly #now: () => number;
  /** By network, and those of signed-in people by account. */
  readonly #passwordTries = new PasswordTries();
  readonly #wrongPasswords: FailureLimit;
  readonly #renewed: RecentTimes;

  constructor({ database, record = () => {}, now = Date.now }: AccountServiceDeps) {
    this.#database = database;
    this.#users = new RecordTable(database, "users", userFields);
    this.#signIns = new RecordTable(database, "auth_sessions", signInFields);
    this.#record = record;
    this.#now = now;
    this.#wrongPasswords = new FailureLimit(record, now);
    this.#renewed = new RecentTimes(TOUCH_INTERVAL_MS, now);
  }

  // The first account, and the owner of a desktop app's own backend

  setupRequired(): boolean {
    return this.#database.get("SELECT 1 FROM users LIMIT 1") === undefined;
  }

  async setup({ username, name, password }: NewAccount, client: ClientInfo): Promise<SignedIn> {
    // Before the hash too, which would cost everybody's sign-ins time.
    this.#refuseSecondSetup();
    const passwordHash = await hashPassword(password);
    return this.#database.transaction(() => {
      this.#refuseSecondSetup();
      const user = this.insertUser({ username, name, role: "admin", passwordHash });
      for (const table of ONCE_OWNERLESS) {
        this.#database.run(`UPDATE ${table} SET user_id = ? WHERE user_id IS NULL`, user.id);
      }
      this.note(client, user, {
        kind: "account.created",
        target: username,
        summary: `${username} created the first account, an admin`,
        detail: { role: "admin", via: "setup" },
      });
      return this.startSession(user.id, client, "setup");
    });
  }

  /** Nobody knows the password: the owner's windows sign in without one. */
  setupLocal(name: string, client: ClientInfo): Promise<SignedIn> {
    return this.setup({ username: usernameFrom(name), name, password: newToken() }, client);
  }

  signInOwner(client: ClientInfo): SignedIn {
    return this.startSession(this.#owner().id, client);
  }

  owner(): UserSummary {
    return toUserSummary(this.#owner());
  }

  /** Sets the password with which devices on the local network sign in as the owner. */
  async setOwnerPassword(password: string): Promise<void> {
    const passwordHash = await hashPassword(password);
    this.#setPassword(this.#owner().id, passwordHash);
    this.revokeNetwork();
  }

  revokeNetwork(): void {
    this.#database.run("DELETE FROM auth_sessions WHERE ip != ''");
  }

  networkSignIns(): number {
    return this.#signIns.all("WHERE ip != '' AND expires_at >= ?", this.#now()).length;
  }

  // Signing in

  /**
   * The tries from one network run one after another: each sees the failures before it, and however
   * many there are, others can sign in meanwhile. A name without an account takes as long as a wrong
   * password.
   */
  login(credentials: Credentials, client: ClientInfo): Promise<SignedIn> {
    return this.#passwordTries.run(networkOf(client.ip), () =>
      this.#tryPassword(credentials, client),
    );
  }

  async #tryPassword({ username, password }: Credentials, client: ClientInfo): Promise<SignedIn> {
    const key = `${username}|${networkOf(client.ip)}`;
    this.#wrongPasswords.refuseBlocked(key, client, username);
    const hash = this.#find(username)?.passwordHash;
    const matches = await verifyPassword(password, hash || DUMMY_HASH);
    // Read again: an admin may have replaced the password while it was verified.
    const user = this.#find(username);
    if (!user || !matches || user.passwordHash !== hash) {
      this.#wrongPasswords.failed(key);
      this.note(client, user ?? { id: null, username }, {
        kind: "signin.failed",
        target: username,
        summary: `Failed sign-in as ${username}`,
        detail: { reason: user ? "wrong password" : "unknown username" },
      });
      throw new AccountError("invalid_credentials", "Wrong username or password.");
    }

    this.#wrongPasswords.succeeded(key);
    this.#refuseInactive(user, client, {
      summary: `${username} gave the right password but cannot sign in`,
    });
    return this.startSession(user.id, client, "password");
  }

  /** For a person who was identified by other means than a password. */
  signInAs(userId: string, client: ClientInfo, method: "passkey" | "oidc" = "passkey"): SignedIn {
    this.assertActive(userId, client, method);
    return this.startSession(userId, client, method);
  }

  /** Refuses a disabled or pending account, which the activity log then tells. */
  assertActive(userId: string, client: ClientInfo, method: SignInMethod): void {
    const user = this.row(userId);
    const summary = `${user.username} cannot sign in with ${method}`;
    this.#refuseInactive(user, client, { summary, method });
  }

  /** Makes a sign-in without asking whether the account may have one; with a method, it is logged. */
  startSession(userId: string, client: ClientInfo, method?: SignInMethod): SignedIn {
    const token = newToken();
    const now = this.#now();
    this.#signIns.insert({
      id: newId(),
      tokenHash: hashToken(token),
      userId,
      clientKind: client.clientKind,
      deviceId: client.deviceId ?? null,
      userAgent: cutText(client.userAgent ?? "", LONGEST_USER_AGENT),
      ip: client.ip ?? "",
      createdAt: now,
      lastSeenAt: now,
      expiresAt: now + SESSION_TTL_MS,
    });
    this.#users.update(userId, { lastActiveAt: now });
    const user = this.row(userId);
    if (method) {
      this.note(client, user, {
        kind: "signin.success",
        target: user.username,
        summary: `${user.username} signed in`,
        detail: { method, client: client.clientKind },
      });
    }
    return { token, user: toUserSummary(user) };
  }

  /** Null for every token that lets nobody in. Each use renews the sign-in. */
  authenticate(token: string): AuthInfo | null {
    const signIn = this.#signIns.all("WHERE token_hash = ?", hashToken(token))[0];
    const now = this.#now();
    if (!signIn || signIn.expiresAt < now) return null;
    const user = this.row(signIn.userId);
    if (refusalOf(user)) return null;

    if (this.#renewed.count(signIn.id) === 0) {
      this.#renewed.add(signIn.id);
      this.#signIns.update(signIn.id, { lastSeenAt: now, expiresAt: now + SESSION_TTL_MS });
      this.#users.update(user.id, { lastActiveAt: now });
    }
    return {
      user: toUserSummary(user),
      sessionId: signIn.id,
      fromNetwork: signIn.ip !== "",
      clientKind: signIn.clientKind,
    };
  }

  // A person's sign-ins

  isSignedIn(id: string): boolean {
    return this.#signIns.get(id) !== undefined;
  }

  listSessions(userId: string, currentId: string | null): AuthSessionSummary[] {
    return this.#signIns
      .all("WHERE user_id = ? AND expires_at > ? ORDER BY last_seen_at DESC", userId, this.#now())
      .map(({ id, clientKind, userAgent, ip, createdAt, lastSeenAt }) => {
        const current = id === currentId;
        return { id, clientKind, userAgent, ip, createdAt, lastSeenAt, current };
      });
  }

  logout(id: string): void {
    this.#database.run("DELETE FROM auth_sessions WHERE id = ?", id);
  }

  revokeSession(userId: string, id: string): void {
    this.#database.run("DELETE FROM auth_sessions WHERE id = ? AND user_id = ?", id, userId);
  }

  revokeAll(userId: string, keepId = ""): void {
    this.#database.run("DELETE FROM auth_sessions WHERE user_id = ? AND id != ?", userId, keepId);
  }

  /** Forgets sign-ins and unused invites that have expired. */
  prune(): void {
    const now = this.#now();
    this.#database.run("DELETE FROM auth_sessions WHERE expires_at < ?", now);
    this.#database.run("DELETE FROM invites WHERE used_at IS NULL AND expires_at < ?", now);
  }

  // Accounts

  get(userId: string): UserSummary {
    return toUserSummary(this.row(userId));
  }

  list(): UserSummary[] {
    return this.#users.all("ORDER BY created_at").map(toUserSummary);
  }

  row(userId: string): UserRow {
    const row = this.#users.get(userId);
    if (!row) throw new AccountError("not_found", "No such user.");
    return row;
  }

  /** A null avatar removes the photo. */
  update(
    userId: string,
    { name, avatar }: { name?: string | undefined; avatar?: string | null | undefined },
  ): UserSummary {
    this.#users.update(userId, {
      ...(name === undefined ? {} : { name }),
      ...(avatar === undefined ? {} : { avatarBlob: avatar }),
      updatedAt: this.#now(),
    });
    return this.get(userId);
  }

  /**
   * Ends every sign-in but the caller's own, `keepId`. An account without a password takes any
   * current one.
   */
  changePassword(userId: string, current: string, next: string, keepId: string): Promise<void> {
    return this.#passwordTries.run(userId, () =>
      this.#replacePassword(userId, current, next, keepId),
    );
  }

  async #replacePassword(
    userId: string,
    current: string,
    next: string,
    keepId: string,
  ): Promise<void> {
    // A stranger who was signed out must not keep the person waiting with what they had asked for.
    if (!this.isSignedIn(keepId)) {
      throw new AccountError("expired", "That sign-in expired. Try again.");
    }
    const { passwordHash, username } = this.row(userId);
    const refusal = new AccountError("invalid_credentials", "The current password is wrong.");
    // Whoever sits at an open window may not guess for ever either.
    const key = `change|${userId}`;
    this.#wrongPasswords.refuseBlocked(key, { clientKind: "web" }, username);
    if (passwordHash && !(await verifyPassword(current, passwordHash))) {
      this.#wrongPasswords.failed(key);
      throw refusal;
    }
    this.#wrongPasswords.succeeded(key);
    const nextHash = await hashPassword(next);
    // An admin's reset in the meantime counts: the password that was given is no longer the current.
    if (this.row(userId).passwordHash !== passwordHash) throw refusal;
    this.#setPassword(userId, nextHash);
    this.revokeAll(userId, keepId);
  }

  /** Makes an account for a person whom an identity provider knows, never joining an existing one. */
  createForIdentity(person: Pick<NewUser, "username" | "name" | "role">): UserSummary {
    let { username } = person;
    for (let count = 2; this.#find(username); count++) {
      username = `${person.username.slice(0, 28)}${count}`;
    }
    const user = this.insertUser({ ...person, username, passwordHash: "" });
    this.note(null, user, {
      kind: "account.created",
      target: username,
      summary: `${username} was created by single sign-on`,
      detail: { role: person.role, via: "single sign-on" },
    });
    return toUserSummary(user);
  }

  insertUser({ username, name, role, passwordHash, mustChangePassword }: NewUser): UserRow {
    if (this.#find(username)) {
      throw new AccountError("exists", `The username “${username}” is taken.`);
    }
    const id = newId();
    const now = this.#now();
    this.#users.insert({
      id,
      username,
      name,
      role,
      passwordHash,
      mustChangePassword: mustChangePassword ? 1 : 0,
      safeguards: "inherit",
      createdAt: now,
      updatedAt: now,
    });
    return this.row(id);
  }

  /** Writes to the activity log what a person did. Without a client, no address is noted. */
  note(
    client: ClientInfo | null,
    person: { readonly id: string | null; readonly username: string | null },
    draft: AuditDraft,
  ): void {
    this.#record({ actorId: person.id, actor: person.username, ip: client?.ip || null }, draft);
  }

  #find(username: string): UserRow | undefined {
    return this.#users.all("WHERE username = ?", username)[0];
  }

  #refuseSecondSetup(): void {
    if (this.setupRequired()) return;
    const message = "This server already has an admin. Sign in instead.";
    throw new AccountError("setup_done", message);
  }

  #setPassword(userId: string, passwordHash: string): void {
    this.#users.update(userId, {
      passwordHash,
      mustChangePassword: 0,
      updatedAt: this.#now(),
    });
  }

  #owner(): UserRow {
    const [owner] = this.#users.all(
      "WHERE role = 'admin' AND disabled_at IS NULL ORDER BY created_at LIMIT 1",
    );
    if (owner) return owner;
    const message = "This computer has no account yet. Set up Velmora first.";
    throw new AccountError("not_found", message);
  }

  #refuseInactive(
    user: UserRow,
    client: ClientInfo,
    { summary, method }: { summary: string; method?: SignInMethod },
  ): void {
    const refusal = refusalOf(user);
    if (!refusal) return;
    this.note(client, user, {
      kind: "signin.failed",
      target: user.username,
      summary,
      detail: { reason: refusal.reason, method },
    });
    throw refusal.error;
  }
}

function refusalOf({ disabledAt, role }: UserRow) {
  if (disabledAt !== null) {
    const message = "This account is disabled. Ask an admin to re-enable it.";
    return { reason: "account disabled", error: new AccountError("disabled", message) };
  }
  if (role === "pending") {
    const message = "Your account is waiting for an admin to approve it.";
    return { reason: "waiting for approval", error: new AccountError("pending", message) };
  }
  return null;
}
