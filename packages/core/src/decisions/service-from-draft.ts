import type { DecisionServiceConfig, DecisionServiceDraft } from "@velmora/protocol/decisions";
import { rootUrl } from "../providers/http/api-url.ts";

const LONGEST_ID = 40;

/** The service that an admin describes, with the key reference that it has so far. */
export function serviceFromDraft(
  { name, type, baseUrl, models, preset }: DecisionServiceDraft,
  /** What the draft changes; a new service gets an id of its own. */
  before: DecisionServiceConfig | undefined,
  others: readonly DecisionServiceConfig[],
): DecisionServiceConfig {
  return {
    id: before?.id ?? freeId(name, others),
    name,
    type,
    baseUrl: rootUrl(baseUrl, ""),
    ...(before?.apiKey && { apiKey: before.apiKey }),
    ...(models?.length && { models }),
    ...(preset && { preset }),
    enabled: before?.enabled ?? true,
  };
}

function freeId(name: string, others: readonly DecisionServiceConfig[]): string {
  const dashed = name.toLowerCase().replace(/[^a-z0-9]+/g, "-");
  const base = (dashed.replace(/^-|-$/g, "") || "service").slice(0, LONGEST_ID);
  const isTaken = (id: string) => others.some((service) => service.id === id);
  let id = base;
  for (let count = 2; isTaken(id); count += 1) id = `${base}-${count}`;
  return id;
}
