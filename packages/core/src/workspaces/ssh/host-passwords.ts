import type { SshAnswers } from "@velmora/protocol/device-start";
import { parseJson, rec, str } from "../../loose-values.ts";

interface Given {
  readonly password: string;
  readonly keeps: boolean;
  readonly wasSaved: boolean;
}

/** The questions that name nobody, those for a key's passphrase among them. */
const UNNAMED = "";

/**
 * The passwords of one sign-in, each for the host that asked for it: the way to a host may lead
 * through others, which must not learn its password, nor it theirs.
 */
export class HostPasswords {
  readonly #own: string;
  readonly #given = new Map<string, Given>();

  /** `saved` is what `text` gave, or the password alone: it answers the host itself. */
  constructor(host: string, saved: string | undefined) {
    this.#own = host;
    const hosts = Object.entries(rec(rec(parseJson(saved ?? "")).hosts));
    const all = hosts.length > 0 ? hosts : [UNNAMED, host].map((name) => [name, saved] as const);
    for (const [name, password] of all) {
      if (str(password)) this.#given.set(name, { password: `${password}`, ...SAVED });
    }
  }

  /** The host that a question is about, as it names itself. */
  hostOf(prompt: string): string {
    const name = /^(?:\(([^()\s]+)\) |(\S+)'s password)/i.exec(prompt);
    const host = name?.[1] ?? name?.[2] ?? UNNAMED;
    const isOwn = host === this.#own || host.replace(/^.*@/, "") === this.#own;
    return isOwn ? this.#own : host;
  }

  for(prompt: string): Given | undefined {
    return this.#given.get(this.hostOf(prompt));
  }

  answered(prompt: string, password: string, keeps: boolean): void {
    const host = this.hostOf(prompt);
    // A password that was saved alone stands for both.
    const other = host === UNNAMED ? this.#own : UNNAMED;
    const isPair = host === UNNAMED || host === this.#own;
    if (isPair && this.#given.get(other)?.wasSaved) this.#given.delete(other);
    this.#given.set(host, { password, keeps, wasSaved: false });
  }

  /** How many hosts on the way have asked. */
  get others(): number {
    return [...this.#given.keys()].filter((host) => host !== UNNAMED && host !== this.#own).length;
  }

  get answers(): Pick<SshAnswers, "password" | "hosts"> {
    const password = (this.#given.get(UNNAMED) ?? this.#given.get(this.#own))?.password;
    const named = [...this.#given].filter(([host]) => host !== UNNAMED);
    const hosts = named.map(([host, given]) => ({ host, password: given.password }));
    return { ...(password !== undefined && { password }), hosts };
  }

  /** What is to be saved; undefined for nothing. */
  get text(): string | undefined {
    const kept = [...this.#given].filter(([, { keeps }]) => keeps);
    const passwords = new Set(kept.map(([, { password }]) => password));
    const isOwn = kept.every(([host]) => host === UNNAMED || host === this.#own);
    if (isOwn && passwords.size <= 1) return [...passwords][0];
    const hosts = Object.fromEntries(kept.map(([host, { password }]) => [host, password]));
    return JSON.stringify({ hosts });
  }
}

const SAVED = { keeps: true, wasSaved: true };
