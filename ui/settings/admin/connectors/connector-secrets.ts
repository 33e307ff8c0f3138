import type { contract } from "@velmora/protocol/rpc/contract";
import type { CallInput } from "@velmora/protocol/rpc/jsonrpc";

type SecretInput = CallInput<typeof contract, "secrets.set">;

const LONGEST_ID = 64;

/** "GitHub" and "API_KEY" become "github-api-key". */
export function slugJoin(...parts: string[]): string {
  return parts
    .join("-")
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "")
    .slice(0, LONGEST_ID);
}

export const referenceTo = (id: string) => `\${secret:${id}}`;

/**
 * The values of one connector that go to the secret store instead of the settings. Names that differ
 * can give the same id, so an id is only taken again when nothing else refers to it: otherwise the
 * token of one service would be sent to another.
 */
export class ConnectorSecrets {
  /** What has to be stored before the connector is. */
  readonly inputs: SecretInput[] = [];
  readonly #server: string;
  readonly #taken: Set<string>;

  /** @param usedElsewhere ids that other settings refer to */
  constructor(server: string, usedElsewhere: Iterable<string> = []) {
    this.#server = server;
    this.#taken = new Set(usedElsewhere);
  }

  /** The secrets that a text of the connector refers to already stay as they are. */
  spare(text: string): void {
    for (const [, id = ""] of text.matchAll(/\$\{secret:([^}]*)\}/g)) this.#taken.add(id);
  }

  /** Keeps a value and returns what stands for it. The word before a token stays readable. */
  store(name: string, value: string): string {
    const [, scheme = "", token = ""] =
      /^((?:Bearer|Basic|Token)\s+)(\S.*)$/is.exec(value.trim()) ?? [];
    const reference = this.add({
      id: slugJoin("mcp", this.#server, name),
      label: `${name} for ${this.#server}`,
      kind: /key/i.test(name) ? "api_key" : "token",
      value: token || value.trim(),
    });
    return scheme ? `${scheme.trim()} ${reference}` : reference;
  }

  add(secret: SecretInput): string {
    const id = this.#freeId(secret.id);
    this.#taken.add(id);
    this.inputs.push({ ...secret, id });
    return referenceTo(id);
  }

  #freeId(wanted: string): string {
    let id = wanted;
    for (let count = 2; this.#taken.has(id); count += 1) {
      const suffix = `-${count}`;
      id = wanted.slice(0, LONGEST_ID - suffix.length) + suffix;
    }
    return id;
  }
}
