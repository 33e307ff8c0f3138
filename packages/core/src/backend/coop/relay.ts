/*
 * Settles which relay computers meet at, and builds the transport that reaches it with this
 * backend's lasting keys.
 */
import { DEFAULT_COOP_RELAY } from "@velmora/protocol/build";
import type { CoopTransport } from "../../relay/coop-transport.ts";
import {
  generateStaticKey,
  parseStaticKey,
  serializeStaticKey,
} from "../../relay/noise/static-key.ts";
import { relayTransport } from "../../relay/relay-transport.ts";
import type { BackendPlatform } from "../backend-platform.ts";
import type { Services } from "../services.ts";
import { CoopDeviceKeys } from "./device-keys.ts";

/** Where computers meet; null when whoever runs the backend wants none of it. */
export function coopRelayUrl({ env }: Pick<BackendPlatform, "env">): string | null {
  const chosen = env.VELMORA_COOP_RELAY;
  // Unset takes the default, while a value that is empty or only spaces turns the relay off. Any
  // other value is used trimmed.
  return chosen === undefined ? DEFAULT_COOP_RELAY : chosen.trim() || null;
}

export function coopTransport(services: Services): CoopTransport {
  const keys = new CoopDeviceKeys(services, {
    generate: generateStaticKey,
    serialize: serializeStaticKey,
    parse: parseStaticKey,
  });
  // The key is looked up only when the transport asks for one, so building it reads no secrets.
  return relayTransport({ deviceKey: (userId) => keys.of(userId) });
}
