import { mkdir, readFile, rename, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { codeOf } from "../../code-of.ts";
import { isRecord, parseJson } from "../../loose-values.ts";
import { SshError } from "../ssh/ssh-error.ts";

const DEFAULT_SLOTS = 256;
const MAX_SLOTS = 9999;
/** Account ids name folders. */
const SAFE_ID = /^[A-Za-z0-9_-]{1,64}$/;

/** Why an account gets no sandbox. The message is a sentence for people. */
export class SandboxAccountError extends SshError {}

export interface SandboxAccountsOptions {
  /** Remembers which account has which user. */
  readonly slotFile: string;
  /** Where the sandbox container reads it; null when it has no such folder. */
  readonly accountsDir: string | null;
  /** How many users the container has for accounts. */
  readonly slots?: number;
}

/** Gives each account a Unix user of its own in the sandbox container, and keeps it for good. */
export class SandboxAccounts {
  readonly #options: Required<SandboxAccountsOptions>;
  /** One request at a time: two accounts that come together must not get one user. */
  readonly #requests = new KeyedQueue<"slots">();
  /** The slot of each account, once the file was read. */
  #slots: Map<string, number> | null = null;
  /** The accounts that the container was told of since the start: its volume may be a new one. */
  readonly #told = new Set<string>();

  constructor(options: SandboxAccountsOptions) {
    this.#options = { slots: DEFAULT_SLOTS, ...options };
  }

  userFor(accountId: string): Promise<string> {
    return this.#requests.run("slots", () => this.#userFor(accountId));
  }

  async #userFor(accountId: string): Promise<string> {
    const { accountsDir, slots } = this.#options;
    if (!SAFE_ID.test(accountId)) {
      throw new SandboxAccountError(
        "This account has no sandbox: its id is not one a folder can be named for.",
      );
    }
    if (accountsDir === null) {
      throw new SandboxAccountError(
        "The sandbox has no way to learn which account is which: set VELMORA_SANDBOX_KEYS to the file in the volume it reads its keys from (the compose file does).",
      );
    }
    const slot = await this.#slotOf(accountId);
    if (slot >= slots) {
      throw new SandboxAccountError(
        `This account's sandbox user is number ${slot}, beyond VELMORA_SANDBOX_SLOTS (${slots}). Set it back to at least ${slot + 1} on both the server and the sandbox container.`,
      );
    }
    const user = sandboxUserName(slot);
    if (!this.#told.has(accountId)) {
      await writeAtomically(join(accountsDir, user), `${accountId}\n`);
      this.#told.add(accountId);
    }
    return user;
  }

  async #slotOf(accountId: string): Promise<number> {
    const { slotFile, slots } = this.#options;
    this.#slots ??= await readSlots(slotFile);
    const known = this.#slots.get(accountId);
    if (known !== undefined) return known;

    const slot = lowestFree(new Set(this.#slots.values()));
    if (slot >= slots) {
      throw new SandboxAccountError(
        `The sandbox has no free account left (all ${slots} are taken). An admin can raise VELMORA_SANDBOX_SLOTS on both the server and the sandbox container.`,
      );
    }
    const next = new Map(this.#slots).set(accountId, slot);
    const file = { version: 1, accounts: Object.fromEntries(next) };
    await writeAtomically(slotFile, `${JSON.stringify(file, null, 2)}\n`);
    this.#slots = next;
    return slot;
  }
}

/** How many users `VELMORA_SANDBOX_SLOTS` tells the container to have. */
export function sandboxSlots(value: string | undefined): number {
  const text = value?.trim() ?? "";
  if (text === "") return DEFAULT_SLOTS;
  const slots = Number(text);
  if (/^\d+$/.test(text) && slots >= 1 && slots <= MAX_SLOTS) return slots;
  throw new SandboxAccountError(
    `VELMORA_SANDBOX_SLOTS must be a whole number from 1 to ${MAX_SLOTS}, not "${value}".`,
  );
}

const sandboxUserName = (slot: number): string => `sbx${String(slot).padStart(3, "0")}`;

function lowestFree(taken: ReadonlySet<number>): number {
  let slot = 0;
  while (taken.has(slot)) slot++;
  return slot;
}

async function readSlots(file: string): Promise<Map<string, number>> {
  let text: string;
  try {
    text = await readFile(file, "utf8");
  } catch (error) {
    if (codeOf(error) === "ENOENT") return new Map();
    throw error;
  }
  const content = parseJson(text);
  if (content === undefined) throw unusable(file, "not JSON");
  if (!isRecord(content) || content.version !== 1 || !isRecord(content.accounts)) {
    throw unusable(file, "unknown format");
  }
  const slots = new Map<string, number>();
  const taken = new Set<unknown>();
  for (const [accountId, slot] of Object.entries(content.accounts)) {
    if (!SAFE_ID.test(accountId) || !isSlot(slot) || taken.has(slot)) {
      throw unusable(file, `account ${accountId} has slot ${slot}`);
    }
    taken.add(slot);
    slots.set(accountId, slot);
  }
  return slots;
}

const isSlot = (value: unknown): value is number =>
  typeof value === "number" && Number.isInteger(value) && value >= 0 && value < MAX_SLOTS;

const unusable = (file: string, reason: string) =>
  new SandboxAccountError(
    `${file} can't be used (${reason}). Fix or restore it; the sandbox keeps accounts apart with it.`,
  );

/** Nobody ever reads half of the file. */
async function writeAtomically(file: string, text: string): Promise<void> {
  await mkdir(dirname(file), { recursive: true, mode: 0o700 });
  const temporary = `${file}.${process.pid}.tmp`;
  await writeFile(temporary, text, { mode: 0o600 });
  await rename(temporary, file);
}
