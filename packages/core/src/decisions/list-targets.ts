/*
 * Asks servers which decision models they have and turns the names into targets. For a text
 * provider, textOffer decides how its server is to be asked; the names found are then freed of
 * duplicates and ranked. A server on the local network is probed in steps, from formats that state
 * what a model can do down to a bare list judged by name. For a decision service, typed names come
 * first, then its own list, then its preset.
 */
import { DECISION_SERVICE_PRESETS, type DecisionServiceConfig } from "@velmora/protocol/decisions";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { arr, isRecord, rec, str, strings } from "../loose-values.ts";
import { rootUrl } from "../providers/http/api-url.ts";
import { lmStudioModels } from "../providers/openai-compatible/lm-studio.ts";
import type { GetJson } from "./decision-access.ts";
import {
  type DecisionTarget,
  type OfferedModel,
  serviceTarget,
  textTarget,
} from "./decision-target.ts";
import { type TextOffer, textOffer } from "./text-offer.ts";

/** What the public API serves; its list doesn't tell decision models apart. */
const OPENAI_MODELS = ["gpt-6-luna"];

/** By these names decision models are known where nothing else tells them apart. */
const DECISION_NAME = /\b(?:jev|openjev|nimble|tev\d|clef|laya|julia-\d|kev|decider|decision)/i;

/** The best first. */
const PREFERRED = [/^nimble\b/i, /^clef-flash\b/i, /^clef\b/i, /^tev1(?::latest)?$/i, /^tev1\b/i];

/** Ollama tells some versions' capabilities only model by model. */
const MOST_SHOWN = 60;

/** The decision models that a provider of text models offers now, the best first. */
export async function listTextProvider(
  provider: ProviderConfig,
  getJson: GetJson,
): Promise<DecisionTarget[]> {
  const offer = textOffer(provider, false);
  if (!offer) return [];
  const models = await offeredModels(offer, rootUrl(provider.baseUrl, ""), getJson);
  // Set.add returns the set, which is truthy, so the filter below keeps the first entry of each
  // name. Sorting is stable: models of equal rank stay in the server's order.
  const names = new Set<string>();
  return models
    .filter(({ model }) => !names.has(model) && names.add(model))
    .toSorted((one, other) => rank(one.model) - rank(other.model))
    .map((model) => textTarget(provider, offer.local, model));
}

/** A service whose list can't be had offers what is known of its kind. */
export async function listService(
  service: DecisionServiceConfig,
  getJson: GetJson,
): Promise<DecisionTarget[]> {
  // Typed names replace the service's list altogether, and no request is made then.
  const models = service.models?.length ? service.models : await servedModels(service, getJson);
  return [...new Set(models)].map((model) => serviceTarget(service, model));
}

async function servedModels(
  { baseUrl, preset }: DecisionServiceConfig,
  getJson: GetJson,
): Promise<readonly string[]> {
  // A failed request counts as an empty list, so both lead to the preset's models. An unknown
  // preset gives none.
  const served = await getJson(rootUrl(baseUrl, "/v1/models")).then(ids, () => []);
  if (served.length > 0) return served;
  return DECISION_SERVICE_PRESETS.find(({ key }) => key === preset)?.models ?? [];
}

/**
 * Failures of the remote lists go through to the caller; an empty result means that the server did
 * answer.
 */
async function offeredModels(
  offer: TextOffer,
  root: string,
  getJson: GetJson,
): Promise<OfferedModel[]> {
  const { dialect, ollama } = offer;
  const offered = (names: readonly string[]) => names.map((model) => ({ model, dialect, ollama }));
  switch (offer.listing) {
    case "fixed":
      return offered(OPENAI_MODELS);
    case "ollama":
      // Null, for a server that isn't Ollama, becomes an empty list here. localDecisionModels
      // needs the difference to go on probing.
      return offered((await ollamaDecisionModels(root, getJson)) ?? []);
    case "local":
      return localDecisionModels(root, getJson);
    case "openrouter":
      return offered(ids(await getJson(`${root}/v1/models?output_modalities=decisions`)));
    case "requesty":
      return offered(ids(await getJson(`${root}/v1/models/decision`)));
    case "none":
      return [];
  }
}

/** Null when the server isn't Ollama. */
async function ollamaDecisionModels(root: string, getJson: GetJson): Promise<string[] | null> {
  const { models } = rec(await getJson(`${root}/api/tags`));
  if (!Array.isArray(models)) return null;
  const entries = models.map(rec);
  // One entry without capabilities is enough to apply the limit, and then the entries past the
  // first 60 aren't looked at, even if they tell theirs.
  const tellsAll = entries.every(({ capabilities }) => Array.isArray(capabilities));
  const found: string[] = [];
  for (const entry of tellsAll ? entries : entries.slice(0, MOST_SHOWN)) {
    const name = str(entry.name) ?? str(entry.model);
    if (name === undefined) continue;
    // Only an entry that doesn't tell its capabilities costs a request. If that fails, the model
    // counts as having none and the others are still read.
    const { capabilities } = Array.isArray(entry.capabilities)
      ? entry
      : rec(await getJson(`${root}/api/show`, { model: name }).catch(() => null));
    if (strings(capabilities).includes("decision")) found.push(name);
  }
  return found;
}

/** A server on the local network may be any program: its answers tell which. */
async function localDecisionModels(root: string, getJson: GetJson): Promise<OfferedModel[]> {
  // Set by any answer to any of the probes below, including those within ollamaDecisionModels. It
  // separates a server without decision models from one that is silent.
  let answered = false;
  const ask: GetJson = async (url, body) => {
    const answer = await getJson(url, body).catch(() => undefined);
    if (answer !== undefined) answered = true;
    return answer;
  };

  // LM Studio and Ollama come first because they state what a model can do. Once one is recognised
  // its result is final, even when empty, and names are not guessed at.
  const lmStudio = lmStudioModels(await ask(`${root}/api/v1/models`));
  if (lmStudio) {
    return lmStudio
      .filter(({ type }) => type === "decision")
      .map(({ key, loaded }) => ({
        model: key,
        dialect: "openai-decisions",
        ollama: false,
        load: loaded.length > 0 ? undefined : `${root}/api/v1/models/load`,
      }));
  }
  const ollama = await ollamaDecisionModels(root, ask);
  if (ollama) return ollama.map((model) => ({ model, dialect: "systemone", ollama: true }));

  // The last resort, a guess by name: "tev1:latest" passes and "tevye" doesn't. The format is
  // unknown as well, hence "auto".
  const names = ids(await ask(`${root}/v1/models`)).filter((name) => DECISION_NAME.test(name));
  // Thrown only after the last probe, since until then another address might still answer.
  if (!answered) throw new Error(`${root} didn’t answer`);
  return names.map((model) => ({ model, dialect: "auto", ollama: false }));
}

/** The names in a list of models, in whichever of the usual forms it comes. */
function ids(answer: unknown): string[] {
  const { data, models } = rec(answer);
  // The first of these that is an array is used, so a bare array works as well as one under "data"
  // or "models".
  const list = [data, models, answer].find(Array.isArray);
  return arr(list).flatMap((item) => {
    // An empty array makes flatMap drop the item, so entries without a usable name vanish.
    if (!isRecord(item)) return str(item) ?? [];
    return [item.id, item.name, item.model].map(str).find(Boolean) ?? [];
  });
}

function rank(model: string): number {
  // Whatever precedes the last slash is ignored: "org/Nimble-small" is ranked as "Nimble-small"
  // and gets 0. "tev1:latest" gets 3, and a name that no pattern fits gets 5, behind all the
  // others.
  const name = model.slice(model.lastIndexOf("/") + 1);
  const place = PREFERRED.findIndex((pattern) => pattern.test(name));
  return place === -1 ? PREFERRED.length : place;
}
