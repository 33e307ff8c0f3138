/*
 * Keeps one `SharedLink` for each provider id, loads it from the secret store on first use and
 * writes changes of its record back there. The map holds promises, so callers who ask at the same
 * moment share one load and one link. Writes and deletions go through a queue keyed by provider,
 * and adding or removing a provider also closes its current link, so that the next `get` reads
 * afresh.
 */
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { parseJson } from "../../loose-values.ts";
import type { SecretStore } from "../../secrets/secret-store.ts";
import { ReceivedShare } from "./received-share.ts";
import { SharedLink, type SharedLinkDeps } from "./shared-link.ts";

export interface SharedLinksDeps extends Omit<SharedLinkDeps, "save"> {
  readonly secrets: Pick<SecretStore, "get" | "set" | "delete">;
  readonly warn: (message: string, error: unknown) => void;
}

/** The providers that others lend to this backend: what is kept of each, and the link to its sharer. */
export class SharedLinks {
  readonly #deps: SharedLinksDeps;
  /**
   * Also remembers the null of a provider without a record, which `add` has to clear before the
   * new record can be found.
   */
  readonly #links = new Map<string, Promise<SharedLink | null>>();
  /** Nothing may be written after it was deleted. */
  readonly #writes = new KeyedQueue<string>();

  constructor(deps: SharedLinksDeps) {
    this.#deps = deps;
  }

  /** Null for a provider of which nothing is stored. Fails while that can't be read. */
  get(providerId: string): Promise<SharedLink | null> {
    const known = this.#links.get(providerId);
    if (known) return known;
    const link = this.#load(providerId);
    this.#links.set(providerId, link);
    // A failed read isn't remembered, so the next call tries again. The comparison spares an entry
    // that has replaced this one meanwhile.
    link.catch(() => {
      if (this.#links.get(providerId) === link) this.#links.delete(providerId);
    });
    return link;
  }

  async add(providerId: string, record: ReceivedShare): Promise<void> {
    // Stored before the old link is forgotten: the other way round, a `get` in between could load
    // the old record and keep it.
    await this.#store(providerId, record);
    this.#forget(providerId);
  }

  async remove(providerId: string): Promise<void> {
    this.#forget(providerId);
    await this.#writes.run(providerId, async () => this.#deps.secrets.delete(secretId(providerId)));
  }

  close(): void {
    for (const providerId of [...this.#links.keys()]) this.#forget(providerId);
  }

  #forget(providerId: string): void {
    // A link that is still loading is closed once it is there; a failed load leaves nothing to
    // close.
    this.#links.get(providerId)?.then(
      (link) => link?.close(),
      () => {},
    );
    this.#links.delete(providerId);
  }

  async #load(providerId: string): Promise<SharedLink | null> {
    const { secrets, warn } = this.#deps;
    const stored = await secrets.get(secretId(providerId));
    // A stored value that doesn't fit the schema counts as no record, while a failing read
    // rejects.
    const { data: record } = ReceivedShare.safeParse(parseJson(stored ?? ""));
    if (!record) return null;
    // The link doesn't wait for the write, and a failure ends in a warning, which keeps the
    // promise that `save` never fails.
    const save = (changed: ReceivedShare) => {
      this.#store(providerId, changed).catch((error) =>
        warn("keeping the details of a shared provider failed", error),
      );
    };
    return new SharedLink(record, { ...this.#deps, save });
  }

  async #store(providerId: string, record: ReceivedShare): Promise<void> {
    await this.#writes.run(providerId, () =>
      this.#deps.secrets.set({
        id: secretId(providerId),
        label: `Shared provider: ${record.share.provider}`,
        kind: "token",
        value: JSON.stringify(record),
      }),
    );
  }
}

const secretId = (providerId: string) => `shared-provider-${providerId}`;
