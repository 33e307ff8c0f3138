/*
 * Answers calls for decisions and keeps the list of services that can make them. The list lives in
 * the global settings, while a key typed by an admin goes to the secrets and leaves a reference in
 * the list. Saving and removing write first, then announce the change and return the new status.
 */
import type { DecisionServiceConfig, DecisionServiceDraft } from "@velmora/protocol/decisions";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { serviceFromDraft } from "../../decisions/service-from-draft.ts";
import { isAdmin } from "../clients/connection.ts";
import { decisionErrors } from "../error-wrappers.ts";
import type { HandlerFamily } from "../handler-family.ts";
import { resolveRefs } from "../settings/resolve-refs.ts";
import { secretUsage } from "../settings/secret-usage.ts";
import { writeSettings } from "../settings/write-settings.ts";

/** Decision models, and the services that admins add for nothing else. */
export const decisionHandlers: HandlerFamily = (services) => {
  const { decisions, settings, secrets } = services;
  // Read anew on each call, because every write replaces the list.
  const saved = () => settings.effective.decisions.services;

  const find = (id: string): DecisionServiceConfig => {
    const service = saved().find((each) => each.id === id);
    if (!service) throw appError("not_found", "That decision service is gone.");
    return service;
  };
  // A draft without an id describes a new service. One with an id must still be in the list, or
  // find throws not_found.
  const described = (draft: DecisionServiceDraft) =>
    serviceFromDraft(draft, draft.id === undefined ? undefined : find(draft.id), saved());
  const write = (list: readonly DecisionServiceConfig[]) =>
    writeSettings(services, () => settings.set("global", ["decisions", "services"], list));
  const changed = () => {
    decisions.changed();
    return decisions.status(true);
  };

  return {
    "decisions.status": (_input, { connection }) => decisions.status(isAdmin(connection)),

    "decisions.decide": (input, { connection, signal }) =>
      decisionErrors(() =>
        decisions.decide(input, { admin: isAdmin(connection), priority: "foreground", signal }),
      ),

    "decisions.testService": async (draft) => {
      const service = described(draft);
      // A key typed into the draft wins; otherwise the saved reference is resolved to its value.
      // Nothing is stored by a test.
      const savedKey = service.apiKey && (await resolveRefs(services, service.apiKey));
      return decisions.testService(service, draft.apiKey || savedKey);
    },

    "decisions.saveService": async (draft) => {
      const service = described(draft);
      const { id, name } = service;
      if (draft.apiKey) service.apiKey = keyReference(id);
      const place = saved().findIndex((each) => each.id === id);
      // An unknown id is added at the end, a known one is replaced where it stands.
      const save = () => write(place === -1 ? [...saved(), service] : saved().with(place, service));
      if (draft.apiKey) {
        const secret = { id: keyId(id), label: `${name} key`, value: draft.apiKey };
        // The list is written through setFor, together with the key that it refers to. Without a
        // typed key the stored one stays untouched.
        await secrets.setFor({ ...secret, kind: "api_key" }, save);
      } else await save();
      return changed();
    },

    "decisions.removeService": async ({ id }) => {
      const { apiKey } = find(id);
      await write(saved().filter((service) => service.id !== id));
      // The closing colon matters: removing "my" must not clear a choice of
      // "service:my-service:s1".
      if (settings.effective.decisions.source?.startsWith(`service:${id}:`)) {
        await settings.reset("global", ["decisions", "source"]);
      }
      // Looked up after the write, or the removed service would itself count as a user of the key.
      const isUsed = secretUsage(settings.layerRaw("global")).has(keyId(id));
      if (apiKey === keyReference(id) && !isUsed) secrets.delete(keyId(id));
      return changed();
    },

    "decisions.resetComparison": () => {
      decisions.resetComparison();
      return decisions.status(true);
    },
  };
};

const keyId = (serviceId: string) => `decision-${serviceId}`;

/**
 * The escaped dollar sign stays as text: "one" gives ${secret:decision-one}.
 */
const keyReference = (serviceId: string) => `\${secret:${keyId(serviceId)}}`;
