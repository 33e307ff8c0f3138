import type { DecisionServiceConfig, DecisionStatus } from "@velmora/protocol/decisions";
import type { Clock } from "../clock.ts";
import type { HttpFetch } from "../http/follow-redirects.ts";
import { messageOf } from "../message-of.ts";
import { type DecisionAccess, type GetJson, jsonReader } from "./decision-access.ts";
import type { DecisionOwner, DecisionOwners, DecisionTarget } from "./decision-target.ts";
import { listService, listTextProvider } from "./list-targets.ts";
import { textOffer } from "./text-offer.ts";

const FRESH_MS = 5 * 60_000;
/** How long an owner may take to tell its models. */
export const LISTING_MS = 6_000;

export interface DecisionOffersDeps {
  readonly owners: () => DecisionOwners;
  readonly fetch: HttpFetch;
  readonly credentials: (owner: DecisionOwner) => Promise<DecisionAccess>;
  readonly clock: Pick<Clock, "now" | "timeout">;
  /** The offer is another one than before. */
  readonly changed: () => void;
}

export interface DecisionOffer {
  readonly targets: readonly DecisionTarget[];
  /** Decision services that gave no list. */
  readonly problems: NonNullable<DecisionStatus["problems"]>;
}

interface OwnerList {
  readonly targets: readonly DecisionTarget[];
  readonly problem?: DecisionOffer["problems"][number];
}

const NOTHING: DecisionOffer = { targets: [], problems: [] };

/** Knows which decision models there are. Its lists are made anew behind those who ask for them. */
export class DecisionOffers {
  readonly #deps: DecisionOffersDeps;
  /** A list counts only for the settings that it was made under. */
  #listed: { readonly key: string; readonly at: number; readonly offer: DecisionOffer } | undefined;
  #listing: { readonly key: string; readonly offer: Promise<DecisionOffer> } | undefined;
  #isStale = false;
  /** What each owner offered when it last answered. */
  readonly #lastGood = new Map<string, readonly DecisionTarget[]>();

  constructor(deps: DecisionOffersDeps) {
    this.#deps = deps;
  }

  /** The list in hand, if there is one for the settings as they are. */
  get current(): DecisionOffer | undefined {
    return this.#listed?.key === this.#key() ? this.#listed.offer : undefined;
  }

  /** The next who asks makes a new list begin. */
  outdate(): void {
    this.#isStale = true;
  }

  /** Waits only where there is no list in hand. Never fails. */
  async get(): Promise<DecisionOffer> {
    const { current } = this;
    const age = this.#deps.clock.now() - (this.#listed?.at ?? 0);
    if (current && !this.#isStale && age < FRESH_MS) return current;
    const listing = this.#list();
    return current ?? listing;
  }

  #list(): Promise<DecisionOffer> {
    const key = this.#key();
    if (this.#listing?.key === key) return this.#listing.offer;
    this.#isStale = false;
    const offer = this.#askAll().then((made) => {
      if (this.#listing?.offer === offer) this.#listing = undefined;
      if (key === this.#key()) this.#keep(key, made);
      return made;
    });
    this.#listing = { key, offer };
    return offer;
  }

  #keep(key: string, offer: DecisionOffer): void {
    const before = this.#listed?.offer ?? NOTHING;
    this.#listed = { key, at: this.#deps.clock.now(), offer };
    if (signature(offer) !== signature(before)) this.#deps.changed();
  }

  async #askAll(): Promise<DecisionOffer> {
    const { text, services } = this.#owners();
    const lists = await Promise.all([
      // They come first: they were added for nothing else.
      ...services.map((one) => this.#ask("service", one, (getJson) => listService(one, getJson))),
      ...text.map((one) => this.#ask("text", one, (getJson) => listTextProvider(one, getJson))),
    ]);
    return {
      targets: lists.flatMap(({ targets }) => targets),
      problems: lists.flatMap(({ problem }) => problem ?? []),
    };
  }

  async #ask(
    kind: DecisionOwner["kind"],
    { id, name, baseUrl }: Pick<DecisionServiceConfig, "id" | "name" | "baseUrl">,
    list: (getJson: GetJson) => Promise<DecisionTarget[]>,
  ): Promise<OwnerList> {
    const { fetch, credentials, clock } = this.#deps;
    const key = `${kind}|${id}|${baseUrl}`;
    try {
      const access = await credentials({ kind, id });
      const targets = await list(jsonReader(fetch, access, clock.timeout(LISTING_MS)));
      this.#lastGood.set(key, targets);
      return { targets };
    } catch (error) {
      const targets = this.#lastGood.get(key) ?? [];
      // A model server that is switched off is no news to admins.
      if (kind === "text") return { targets };
      return { targets, problem: { provider: name, error: messageOf(error) } };
    }
  }

  #owners(): DecisionOwners {
    const { text, services } = this.#deps.owners();
    return {
      text: text.filter((provider) => provider.enabled && textOffer(provider, false)),
      services: services.filter(({ enabled }) => enabled),
    };
  }

  #key(): string {
    const { text, services } = this.#owners();
    return JSON.stringify([
      text.map(({ id, type, baseUrl, name }) => [id, type, baseUrl, name]),
      services.map(({ id, type, baseUrl, models, name }) => [id, type, baseUrl, models, name]),
    ]);
  }
}

const signature = ({ targets, problems }: DecisionOffer) =>
  JSON.stringify([targets.map(({ source }) => source.id), problems]);
