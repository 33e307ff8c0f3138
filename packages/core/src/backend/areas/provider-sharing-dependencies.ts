/*
 * Supplies the host of shared providers with storage, relay access, models, prices and a lasting
 * key. Shares and key live as texts in the secret store; load and save keep a common list of
 * records they couldn't read, so that saving writes those back too. Models and prices are looked
 * up on demand, so shares follow the current settings.
 */
import { APP } from "@velmora/protocol/app";
import { systemClock } from "../../clock.ts";
import type { ShareHostDeps } from "../../coop/sharing/share-host.ts";
import type { LentProvider } from "../../coop/sharing/share-offer.ts";
import { ShareRecord } from "../../coop/sharing/share-record.ts";
import { openShareRoom } from "../../coop/sharing/share-relay.ts";
import { arr, parseJson } from "../../loose-values.ts";
import { listPrice } from "../../providers/known-models/token-prices.ts";
import {
  generateStaticKey,
  parseStaticKey,
  serializeStaticKey,
} from "../../relay/noise/static-key.ts";
import type { KeyPair } from "../../relay/noise/x25519.ts";
import { createRoom, deleteRoom } from "../../relay/relay-rooms.ts";
import type { BackendPlatform } from "../backend-platform.ts";
import { coopRelayUrl } from "../coop/relay.ts";
import type { Services } from "../services.ts";

const SHARES = { id: "provider-shares", label: "Shared providers", kind: "token" } as const;
const KEY = { id: "share-device-key", label: "Sharing key", kind: "token" } as const;

/** How this backend calls itself to a sharer. */
export const sharingName = ({ surface }: BackendPlatform) => ({
  name: surface === "web" ? "Velmora server" : "Velmora",
  version: APP.version,
});

/**
 * Each call makes its own list of unknown records and its own key cache, so one host should keep
 * using one result.
 */
export function shareHostDependencies(services: Services): ShareHostDeps {
  const { platform, settings, secrets, providers, accounts } = services;
  /** Records of a form that this version doesn't know are kept for the one that wrote them. */
  let unknown: readonly unknown[] = [];
  return {
    // Has to succeed before the first save: until then the list of unknown records is empty, and a
    // save would write the stored text without them.
    load: async () => {
      const records = arr(parseJson((await secrets.get(SHARES.id)) ?? ""));
      unknown = records.filter((record) => !ShareRecord.safeParse(record).success);
      // A record that fails the schema has no data and adds an empty list, so one unreadable
      // record doesn't stop the rest from loading.
      return records.flatMap((record) => ShareRecord.safeParse(record).data ?? []);
    },
    save: async (shares) => {
      // Unknown records go behind the known ones, untouched, so their order may change but not
      // their content.
      await secrets.set({ ...SHARES, value: JSON.stringify([...shares, ...unknown]) });
    },
    relayUrl: () => coopRelayUrl(platform),
    createRoom,
    deleteRoom,
    openRoom: openShareRoom,
    staticKey: keptKey(async () => {
      const text = await secrets.get(KEY.id);
      if (text) return parseStaticKey(text);
      const key = generateStaticKey();
      // Stored before it is handed out. If storing fails, the caller gets the error and not a key
      // that would be lost at the next start.
      await secrets.set({ ...KEY, value: serializeStaticKey(key) });
      return key;
    }),
    provider: (id) => settings.effective.providers.find((provider) => provider.id === id),
    models: async (providerId) =>
      (await providers.listModels()).filter((model) => model.providerId === providerId),
    adapter: async ({ ref }) => (await providers.resolve(ref)).adapter,
    // A price set for exactly this model wins over the list price for its provider type.
    price: ({ ref, modelId }, type) => settings.effective.pricing[ref] ?? listPrice(type, modelId),
    // A failed lookup counts as unknown, so trouble with a plan's service doesn't fail the caller.
    planUsedPercent: (provider) => planUsedPercent(services, provider).catch(() => null),
    lendBlobs: (blobs) => services.lentBlobs.lend(blobs),
    sharerName: () =>
      platform.surface === "web" ? "Velmora server" : accounts.list()[0]?.name || "Someone",
    clock: systemClock,
    log: (message) => platform.logger.info(message),
  };
}

/** All who ask get the same key, however early they come. */
function keptKey(load: () => Promise<KeyPair>): () => Promise<KeyPair> {
  let key: Promise<KeyPair> | null = null;
  return () => {
    // The promise itself is kept, not its result. Two callers at the first start would otherwise
    // each generate a key, and the one stored last would replace the other.
    key ??= load().catch((error) => {
      // The next one tries again.
      key = null;
      // Thrown on so that everyone waiting on this attempt learns of the failure; only later
      // callers start a new one.
      throw error;
    });
    return key;
  };
}

/**
 * Null means that the share of the plan used isn't known or that the type has no such plan here.
 */
async function planUsedPercent(
  { chatGpt, providers }: Services,
  { id, type }: LentProvider,
): Promise<number | null> {
  if (type === "mistral-vibe") return (await providers.planUsage(id))?.usedPercent ?? null;
  if (type !== "chatgpt") return null;
  const { primary, secondary } = (await chatGpt.status()).limits ?? {};
  // Missing limits add nothing, but a usedPercent of 0 is kept, since ?? passes over only null and
  // undefined.
  const used = [primary, secondary].flatMap((limit) => limit?.usedPercent ?? []);
  // The tighter limit counts: 40 and 75 give 75. Without the length check, Math.max of nothing
  // would give -Infinity.
  return used.length > 0 ? Math.max(...used) : null;
}
