import type {
  DecisionServiceConfig,
  DecisionServiceType,
  DecisionSource,
} from "@velmora/protocol/decisions";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { rootUrl } from "../providers/http/api-url.ts";
import { isLocalServer } from "../providers/model-server.ts";
import { textOffer } from "./text-offer.ts";

/** With "auto", the server is asked in one format and then in the other. */
export type Dialect = DecisionServiceType | "auto";

/** A provider of text models, or a service that only makes decisions. */
export interface DecisionOwner {
  readonly kind: "text" | "service";
  readonly id: string;
}

/** Everything that it takes to ask one model. */
export interface DecisionTarget {
  readonly source: DecisionSource;
  readonly owner: DecisionOwner;
  /** The server's address without "/v1". */
  readonly root: string;
  /** As the server calls it. */
  readonly model: string;
  readonly dialect: Dialect;
  /** Ollama is told how long to keep the model in memory. */
  readonly ollama: boolean;
  /** Where the model has to be loaded before it answers. */
  readonly load?: string | undefined;
}

/** What one server tells about a model that it offers. */
export type OfferedModel = Pick<DecisionTarget, "model" | "dialect" | "ollama" | "load">;

/** Who may offer decision models, as the settings say now. */
export interface DecisionOwners {
  readonly text: readonly ProviderConfig[];
  readonly services: readonly DecisionServiceConfig[];
}

/** The model behind an id, whether or not its owner lists it; null when the owner is gone or off. */
export function targetFor(
  id: string,
  { text, services }: DecisionOwners,
  listed: readonly DecisionTarget[],
): DecisionTarget | null {
  const [, kind, ownerId, model] = /^(text|service):([^:]+):(.+)$/s.exec(id) ?? [];
  if (model === undefined) return null;
  if (kind === "service") {
    const service = services.find((each) => each.id === ownerId && each.enabled);
    return service ? serviceTarget(service, model) : null;
  }
  const provider = text.find((each) => each.id === ownerId && each.enabled);
  const offer = provider && textOffer(provider, true);
  if (!offer) return null;
  const known = listed.find(({ source }) => source.id === id);
  return textTarget(provider, offer.local, known ?? { ...offer, model });
}

export function textTarget(
  provider: ProviderConfig,
  local: boolean,
  { model, dialect, ollama, load }: OfferedModel,
): DecisionTarget {
  const owner = { kind: "text", id: provider.id } as const;
  return { ...targetOf(owner, provider, model, local), dialect, ollama, load };
}

export function serviceTarget(service: DecisionServiceConfig, model: string): DecisionTarget {
  const owner = { kind: "service", id: service.id } as const;
  const target = targetOf(owner, service, model, isLocalServer(service.baseUrl));
  return { ...target, dialect: service.type, ollama: false };
}

function targetOf(
  owner: DecisionOwner,
  { name, baseUrl }: { readonly name: string; readonly baseUrl: string },
  model: string,
  local: boolean,
) {
  const id = `${owner.kind}:${owner.id}:${model}`;
  const label = model.replace(/:latest$/, "");
  return { source: { id, label, provider: name, local }, owner, root: rootUrl(baseUrl, ""), model };
}
