import { isPersonalSecret, isReservedSecret } from "@velmora/protocol/secret-ids";
import type { SecretSummary } from "@velmora/protocol/workspaces";
import type { Database } from "../store/database.ts";
import { goesWithAccount, personalSecretOf } from "./personal-secrets.ts";

/** Protects the values; only the process that runs the backend knows how. */
export interface SecretCipher {
  encrypt(plaintext: string): Promise<string>;
  /** Fails for a text that it can't read. */
  decrypt(ciphertext: string): Promise<string>;
}

export interface NewSecret {
  /** Replaces the secret that has this id. Without one, a free id is made from the label. */
  readonly id?: string | undefined;
  readonly label: string;
  readonly kind: SecretSummary["kind"];
  readonly value: string;
}

export class SecretUnreadableError extends Error {
  override readonly name = "SecretUnreadableError";
  readonly code = "secret_unreadable";
  readonly label: string;

  constructor(label: string, cause: unknown) {
    super(
      `The saved ${label} can't be read: it was saved with an encryption key this installation no longer has. Enter it again (in the terminal app: /provider).`,
      { cause },
    );
    this.label = label;
  }
}

/** Keeps keys, tokens and sign-ins encrypted. A list of them tells no more than how they end. */
export class SecretStore {
  readonly #database: Database;
  readonly #cipher: SecretCipher;
  readonly #now: () => number;

  constructor(database: Database, cipher: SecretCipher, now: () => number = Date.now) {
    this.#database = database;
    this.#cipher = cipher;
    this.#now = now;
  }

  /** Every secret but those of shared sessions, which nobody manages by hand. */
  list(usedBy: (id: string) => string[]): SecretSummary[] {
    const rows = this.#database.all<Omit<SecretSummary, "masked" | "usedBy"> & { tail: string }>(
      `SELECT id, label, kind, tail, created_at AS createdAt, rotated_at AS rotatedAt,
        last_used_at AS lastUsedAt FROM secrets WHERE id NOT GLOB 'coop-*'`,
    );
    return rows.map(({ tail, ...row }) => ({
      ...row,
      masked: `••••${tail}`,
      usedBy: usedBy(row.id),
    }));
  }

  async get(id: string): Promise<string | undefined> {
    const row = this.#database.get<{ label: string; ciphertext: string }>(
      "UPDATE secrets SET last_used_at = ? WHERE id = ? RETURNING label, ciphertext",
      this.#now(),
      id,
    );
    if (!row) return undefined;
    try {
      return await this.#cipher.decrypt(row.ciphertext);
    } catch (error) {
      throw new SecretUnreadableError(row.label || id, error);
    }
  }

  /** For what a person set up: it may only name that person's own secrets. */
  async forUser(userId: string, id: string): Promise<string | undefined> {
    return personalSecretOf(id, userId) ? this.get(id) : undefined;
  }

  /** For references in the system's settings, whoever wrote them. */
  async forSettings(id: string): Promise<string | undefined> {
    return isPersonalSecret(id) || isCoopSecret(id) ? undefined : this.get(id);
  }

  /** All that can be read, for comparing texts with them. That is no use of a secret. */
  async readableValues(): Promise<string[]> {
    const rows = this.#database.all<{ ciphertext: string }>("SELECT ciphertext FROM secrets");
    const read = await Promise.allSettled(
      rows.map(({ ciphertext }) => this.#cipher.decrypt(ciphertext)),
    );
    return read.flatMap((one) => (one.status === "fulfilled" ? one.value : []));
  }

  has(id: string): boolean {
    return this.tail(id) !== undefined;
  }

  /** The end of the value for people to recognise it by; empty for one that is too short for that. */
  tail(id: string): string | undefined {
    return this.#database.get<{ tail: string }>("SELECT tail FROM secrets WHERE id = ?", id)?.tail;
  }

  async set({ id: given, label, kind, value }: NewSecret): Promise<string> {
    const ciphertext = await this.#cipher.encrypt(value);
    // Chosen only now: while the cipher worked, somebody else could have taken a free id.
    const id = given ?? this.#freeId(label);
    this.#database.run(
      `INSERT INTO secrets (id, label, kind, ciphertext, tail, created_at)
        VALUES (?1, ?2, ?3, ?4, ?5, ?6)
        ON CONFLICT (id) DO UPDATE SET
          label = ?2, kind = ?3, ciphertext = ?4, tail = ?5, rotated_at = ?6`,
      id,
      label,
      kind,
      ciphertext,
      tailOf(id, value),
      this.#now(),
    );
    return id;
  }

  /** Saves a secret that a change refers to, and puts the old one back when the change is refused. */
  async setFor<Result>(
    secret: NewSecret & { readonly id: string },
    change: () => Promise<Result>,
  ): Promise<Result> {
    const before = this.#database.get<StoredSecret>(
      `SELECT ${STORED.join(", ")} FROM secrets WHERE id = ?`,
      secret.id,
    );
    await this.set(secret);
    try {
      return await change();
    } catch (error) {
      this.delete(secret.id);
      if (before) {
        const marks = STORED.map(() => "?").join(", ");
        const values = STORED.map((column) => before[column]);
        this.#database.run(
          `INSERT INTO secrets (${STORED.join(", ")}) VALUES (${marks})`,
          ...values,
        );
      }
      throw error;
    }
  }

  delete(id: string): void {
    this.#database.run("DELETE FROM secrets WHERE id = ?", id);
  }

  /** For an account that is being deleted. */
  deleteAllOf(userId: string): void {
    for (const { id } of this.#database.all<{ id: string }>("SELECT id FROM secrets")) {
      if (goesWithAccount(id, userId)) this.delete(id);
    }
  }

  #freeId(label: string): string {
    const wanted = idFrom(label);
    let id = wanted;
    for (let count = 2; this.has(id); count++) id = `${wanted}-${count}`;
    return id;
  }
}

const STORED = [
  ...(["id", "label", "kind", "ciphertext", "tail"] as const),
  ...(["expires_at", "created_at", "rotated_at", "last_used_at"] as const),
];
type StoredSecret = Readonly<Record<(typeof STORED)[number], string | number | null>>;

const LONGEST_ID = 48;

const isCoopSecret = (id: string) => id.startsWith("coop-");

function idFrom(label: string): string {
  const dashed = label.toLowerCase().replace(/[^a-z0-9]+/g, "-");
  const id = dashed.replace(/^-|-$/g, "").slice(0, LONGEST_ID) || "secret";
  // Such an id would keep the secret from the settings that it was made for, or replace another's.
  return isReservedSecret(id) ? `secret-${id}`.slice(0, LONGEST_ID) : id;
}

/** Four characters of a short value, or of a password that a person thought up, would give it away. */
function tailOf(id: string, value: string): string {
  return value.length < 12 || id.startsWith("ssh-user-") ? "" : value.slice(-4);
}
