/*
 * Puts text servers and media servers behind one interface, so that the same settings components
 * can drive either. Each family turns the shared shape, with its kind, name and address, into the
 * fields of its own remote calls and back. Adding runs through addLent, which lends the address,
 * tests the server and then saves it, all under one new id. Turning a server on or off has no call
 * of its own and goes through save.
 */
import { IMAGE_PROVIDER_PRESETS, imagePreset } from "@velmora/protocol/image-presets";
import { type PersonalImageProvider, PersonalImageProviderType } from "@velmora/protocol/images";
import {
  DEFAULT_BASE_URLS,
  newPersonalProviderId,
  PersonalProviderType,
  PROVIDER_LABELS,
  type ProviderStatus,
} from "@velmora/protocol/models";
import type { PersonalProvider } from "@velmora/protocol/personal-providers";
import { applyLendingChange } from "../../client/apply-lending-change.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";

/** A program that people run on their computers. */
export interface ServerKind {
  readonly id: string;
  readonly label: string;
  readonly baseUrl: string;
  readonly help?: string;
  readonly takesKey: boolean;
}

/** One that answers on this computer already. */
export interface FoundServer {
  /** Of its kind. */
  readonly kind: string;
  readonly label: string;
  readonly baseUrl: string;
}

/**
 * What the person or the search supplies. The kind has to be the id of one of the family's kinds,
 * since add derives the provider type from it.
 */
interface ServerEntry {
  readonly kind: string;
  readonly name: string;
  readonly baseUrl: string;
  readonly apiKey?: string;
}

/** A person's own servers of models: those of text, or those of pictures and sounds. */
export interface ServerFamily<Server> {
  /**
   * Callers invalidate this after a change. Keys that begin with it are refreshed too, as the one
   * for detection is.
   */
  readonly queryKey: readonly string[];
  readonly kinds: readonly ServerKind[];
  detect(): Promise<FoundServer[]>;
  add(entry: ServerEntry): Promise<Server>;
  /** How its kind is called. */
  kindLabel(server: Server): string;
  /**
   * Takes the whole server and not just its id, because the families save the full settings again
   * with the new value.
   */
  enable(server: Server, enabled: boolean): Promise<unknown>;
  refresh(id: string): Promise<unknown>;
  remove(id: string): Promise<unknown>;
}

/**
 * Trims first, since a space at the end would keep the pattern from reaching the slashes: "
 * host/v1// " becomes "host/v1".
 */
const withoutEndSlashes = (url: string) => url.trim().replace(/\/+$/, "");

/**
 * The server reaches a person's computer only where that lends it the address, so that comes first;
 * and it is taken back when nothing comes of it.
 */
async function addLent<Saved>(
  { id, name, baseUrl }: { id: string; name: string; baseUrl: string },
  test: () => Promise<{ status: ProviderStatus }>,
  save: () => Promise<Saved>,
): Promise<Saved> {
  // Stands outside the try: if lending itself fails, the error goes straight to the caller, with
  // no test, no save and nothing to take back.
  await applyLendingChange({ kind: "http", id, baseUrl, allowed: true });
  try {
    const { status } = await test();
    // A test can succeed as a call and still report a server that doesn't work. Throwing here
    // sends that case down the same path as a failed call, so the address is taken back.
    if (!status.ok) throw new Error(status.error || `${name} didn't answer.`);
    // The await is needed: without it a rejected save would leave the function past the catch, and
    // the address would stay lent for a server that was never saved.
    return await save();
  } catch (error) {
    // What failed first is what the person needs to know.
    await applyLendingChange({ kind: "http", id, allowed: false }).catch(() => {});
    throw error;
  }
}

export const TEXT_SERVERS: ServerFamily<PersonalProvider> = {
  queryKey: queryKeys.personalProviders,
  kinds: PersonalProviderType.options.map((type) => ({
    id: type,
    label: PROVIDER_LABELS[type],
    baseUrl: DEFAULT_BASE_URLS[type],
    takesKey: true,
  })),
  detect: async () => {
    const found = await rpcClient.call("personalProviders.detect", {});
    return found.map(({ type, label, baseUrl }) => ({ kind: type, label, baseUrl }));
  },
  add: ({ kind, baseUrl, ...entry }) => {
    // The one draft goes to lending, testing and saving, so the lent address and the saved server
    // share an id. Removal relies on that when it withdraws the lending by id. An unknown kind
    // makes parse throw here, before anything is lent.
    const draft = {
      ...entry,
      id: newPersonalProviderId(),
      type: PersonalProviderType.parse(kind),
      baseUrl: withoutEndSlashes(baseUrl),
    };
    return addLent(
      draft,
      () => rpcClient.call("personalProviders.test", draft),
      () => rpcClient.call("personalProviders.save", draft),
    );
  },
  kindLabel: ({ type }) => PROVIDER_LABELS[type] ?? type,
  enable: (server, enabled) => {
    const { id, type, name, baseUrl, parallelRequests, modelsAtOnce, vramGiB } = server;
    // Sent along with the new enabled value because save takes the settings as a whole; a field
    // added to the limits has to be added here too.
    const limits = { parallelRequests, modelsAtOnce, vramGiB };
    return rpcClient.call("personalProviders.save", {
      ...{ id, type, name, baseUrl, enabled },
      ...limits,
    });
  },
  refresh: (id) => rpcClient.call("personalProviders.refresh", { id }),
  remove: (id) => rpcClient.call("personalProviders.remove", { id }),
};

/**
 * Takes the presets of the "local" group and two others by exact id, "openai-compatible" and
 * "openai-compatible-speech". The pattern is anchored at both ends, so a longer id that merely
 * starts like these doesn't match.
 */
const offered = IMAGE_PROVIDER_PRESETS.filter(
  ({ id, group }) => group === "local" || /^openai-compatible(-speech)?$/.test(id),
);

export const MEDIA_SERVERS: ServerFamily<PersonalImageProvider> = {
  queryKey: queryKeys.personalImageProviders,
  kinds: offered.map(({ key, ...preset }) => ({ ...preset, takesKey: key !== "none" })),
  detect: async () => {
    const found = await rpcClient.call("personalImageProviders.detect", {});
    // Drops servers whose preset isn't offered, so each result has a kind that is also listed in
    // kinds.
    return found
      .filter(({ preset }) => offered.some(({ id }) => id === preset))
      .map(({ preset, label, baseUrl }) => ({ kind: preset, label, baseUrl }));
  },
  add: ({ kind, baseUrl, ...entry }) => {
    // Unlike a text server, a media server keeps both its preset and the type looked up from it. A
    // kind without a preset gives undefined, which parse is left to reject before anything is
    // lent.
    const draft = {
      ...entry,
      id: newPersonalProviderId(),
      type: PersonalImageProviderType.parse(imagePreset(kind)?.type),
      preset: kind,
      baseUrl: withoutEndSlashes(baseUrl),
    };
    return addLent(
      draft,
      () => rpcClient.call("personalImageProviders.test", draft),
      () => rpcClient.call("personalImageProviders.save", draft),
    );
  },
  kindLabel: ({ preset, type }) => imagePreset(preset)?.label ?? type,
  enable: (server, enabled) => {
    const { id, type, name, baseUrl, preset } = server;
    const { parallelRequests, freeAfterRun, models, workflows } = server;
    return rpcClient.call("personalImageProviders.save", {
      ...{ id, type, name, baseUrl, preset, enabled },
      ...{ parallelRequests, freeAfterRun, models, workflows },
    });
  },
  refresh: (id) => rpcClient.call("personalImageProviders.refresh", { id }),
  remove: (id) => rpcClient.call("personalImageProviders.remove", { id }),
};
