/*
 * Changes accounts on an admin's behalf and carries out what follows from that: open invites,
 * sign-ins and secrets end together with the right to them. Account fields are written straight to
 * the `users` table, while lookups, inserts and the ending of sign-ins go through the account
 * service. A change that could leave no active admin is checked before anything is written.
 */
import { randomBytes } from "node:crypto";
import type { SafeguardsOverride, UserRole, UserSummary } from "@velmora/protocol/accounts";
import type { UserLimits } from "@velmora/protocol/limits";
import type { SecretStore } from "../secrets/secret-store.ts";
import type { Database } from "../store/database.ts";
import { RecordTable } from "../store/record-table.ts";
import { AccountError } from "./account-error.ts";
import type { AccountService } from "./account-service.ts";
import { hashPassword } from "./password-hash.ts";
import { toUserSummary, type UserRow, userFields } from "./user-row.ts";

export interface AccountAdminDeps {
  readonly database: Database;
  readonly accounts: Pick<AccountService, "get" | "row" | "insertUser" | "revokeAll">;
  readonly secrets: Pick<SecretStore, "deleteAllOf">;
  readonly now?: () => number;
}

/**
 * A field that is missing or undefined stays as it is.
 */
export interface AccountPatch {
  readonly name?: string | undefined;
  readonly role?: UserRole | undefined;
  readonly disabled?: boolean | undefined;
  readonly safeguards?: SafeguardsOverride | undefined;
  /** Replace the person's own limits as a whole. */
  readonly limits?: UserLimits | undefined;
}

/** What admins do to other people's accounts. One active admin always remains. */
export class AccountAdmin {
  readonly #database: Database;
  readonly #users: RecordTable<UserRow>;
  readonly #accounts: AccountAdminDeps["accounts"];
  readonly #secrets: AccountAdminDeps["secrets"];
  readonly #now: () => number;

  constructor({ database, accounts, secrets, now = Date.now }: AccountAdminDeps) {
    this.#database = database;
    this.#users = new RecordTable(database, "users", userFields);
    this.#accounts = accounts;
    this.#secrets = secrets;
    this.#now = now;
  }

  /** The person has to replace the temporary password at the first sign-in. */
  async create(
    account: Pick<UserRow, "username" | "name" | "role">,
  ): Promise<{ user: UserSummary; temporaryPassword: string }> {
    const temporaryPassword = newTemporaryPassword();
    // Just the hash is stored, so the returned password can't be looked up later. A taken username
    // is refused by insertUser, after the hashing.
    const passwordHash = await hashPassword(temporaryPassword);
    const user = this.#accounts.insertUser({ ...account, passwordHash, mustChangePassword: true });
    return { user: toUserSummary(user), temporaryPassword };
  }

  adminUpdate(userId: string, patch: AccountPatch): UserSummary {
    const { name, role, disabled, safeguards, limits } = patch;
    // Also true for someone who never was an admin; #refuseLastAdmin then returns without
    // counting.
    const isDemoted = role !== undefined && role !== "admin";
    if (isDemoted || disabled) this.#refuseLastAdmin(userId);

    const now = this.#now();
    // `disabled: false` writes null and so enables the account again, while true stores the time.
    this.#users.update(userId, {
      ...(name === undefined ? {} : { name }),
      ...(role === undefined ? {} : { role }),
      ...(disabled === undefined ? {} : { disabledAt: disabled ? now : null }),
      ...(safeguards === undefined ? {} : { safeguards }),
      ...(limits === undefined ? {} : { limits: storedLimits(limits) }),
      updatedAt: now,
    });
    if (isDemoted || disabled) this.#endInvites(userId);
    // A demotion to user keeps the sign-ins: authenticate reads the account's row at each call, so
    // the new role counts at once.
    if (disabled || role === "pending") this.#accounts.revokeAll(userId);
    return this.#accounts.get(userId);
  }

  async resetPassword(userId: string): Promise<string> {
    const temporaryPassword = newTemporaryPassword();
    // The slow hashing comes first. The lookup, the update and the end of the sign-ins then follow
    // without a pause in which another call could run. Someone deleted during the hashing gives
    // `not_found`.
    const passwordHash = await hashPassword(temporaryPassword);
    const { id } = this.#accounts.row(userId);
    // The new hash also stops a login or a change of password that is under way, as both compare
    // the stored hash again after verifying.
    this.#users.update(id, { passwordHash, mustChangePassword: 1, updatedAt: this.#now() });
    this.#accounts.revokeAll(id);
    return temporaryPassword;
  }

  /** Everything that the person owns goes too, with the secrets that they stored. */
  remove(userId: string): void {
    // This also refuses an unknown id with `not_found`, before the transaction starts.
    this.#refuseLastAdmin(userId);
    // If one step throws, the others are undone too, so no secrets are left behind by a deleted
    // account.
    this.#database.transaction(() => {
      this.#endInvites(userId);
      this.#database.run("DELETE FROM users WHERE id = ?", userId);
      this.#secrets.deleteAllOf(userId);
    });
  }

  /** Otherwise the person could come back with one, as an admin. */
  #endInvites(userId: string): void {
    // Invites that were used stay in the table.
    this.#database.run("DELETE FROM invites WHERE created_by = ? AND used_at IS NULL", userId);
  }

  #refuseLastAdmin(userId: string): void {
    // Someone who isn't an admin can be changed freely, as the number of admins stays the same.
    if (this.#accounts.row(userId).role !== "admin") return;
    const others = this.#users.all(
      "WHERE role = 'admin' AND disabled_at IS NULL AND id != ?",
      userId,
    );
    if (others.length > 0) return;
    const message = "This is the only admin. Make someone else an admin first.";
    throw new AccountError("last_admin", message);
  }
}

/** Null leaves the person on the system's limits, which a limit of null lifts. */
function storedLimits(limits: UserLimits): string | null {
  // `{ exempt: false }` gives null, whereas `{ tokensPerDay: null }` is stored as JSON. A limit of
  // 0 counts as set too.
  const isSet = Object.values(limits).some((value) => value !== undefined && value !== false);
  return isSet ? JSON.stringify(limits) : null;
}

/** Made to be read out and typed once. */
function newTemporaryPassword(): string {
  // Ten bytes are 80 bits, which base64url writes as 14 symbols of six bits, without padding. Its
  // own `-` and `_` become `x`, so that a hyphen just separates the groups of 5, 5 and 4.
  const symbols = randomBytes(10).toString("base64url").replace(/[-_]/g, "x");
  return [symbols.slice(0, 5), symbols.slice(5, 10), symbols.slice(10)].join("-");
}
