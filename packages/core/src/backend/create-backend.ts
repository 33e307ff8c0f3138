import type { MessageTransport } from "@velmora/protocol/rpc/jsonrpc";
import { guardHandlers } from "./access-guard.ts";
import { areas } from "./areas.ts";
import type { BackendPlatform } from "./backend-platform.ts";
import { type ClientOptions, connectClient } from "./connect-client.ts";
import { dispose } from "./dispose.ts";
import type { BackendHandlers } from "./handler-family.ts";
import { type Services, serviceRecord } from "./services.ts";
import { start } from "./start.ts";

export interface Backend {
  /** Serves a client until the returned function is called. */
  connect(transport: MessageTransport, options: ClientOptions): () => void;
  dispose(): Promise<void>;
}

export async function createBackend(platform: BackendPlatform): Promise<Backend> {
  const { services, add } = serviceRecord(platform);
  for (const area of areas) add(await area.build(services));
  await start(services);
  const handlers = guardHandlers(allHandlers(services), services);
  return {
    connect: (transport, options) => connectClient(services, handlers, transport, options),
    dispose: () => dispose(services),
  };
}

export function allHandlers(services: Services): Partial<BackendHandlers> {
  const families = areas.flatMap(({ handlers = [] }) => handlers);
  return Object.assign({}, ...families.map((family) => family(services)));
}
