import type { AppContract } from "@velmora/protocol/rpc/contract";
import { contract } from "@velmora/protocol/rpc/contract";
import type { EventName, EventPayload } from "@velmora/protocol/rpc/jsonrpc";
import { checkedClient } from "@velmora/testkit/checked-client";
import { transportPair } from "@velmora/testkit/transport-pair";
import { onTestFinished } from "vitest";
import type { BackendPlatform } from "../backend-platform.ts";
import { guardHandlers } from "../clients/access-guard.ts";
import { type ClientOptions, connectClient } from "../clients/connect-client.ts";
import { allHandlers } from "../create-backend.ts";
import { trialServices } from "../trial-services.ts";

/** For tests: a backend that people's windows call, until the test ends. */
export async function trialBackend(platform: Partial<BackendPlatform> = {}) {
  const { services, errors, signUp, end } = await trialServices(platform);
  onTestFinished(end);
  const handlers = guardHandlers(allHandlers(services), services);

  const window = (token?: string, options: Partial<ClientOptions> = {}) => {
    const { client, server } = transportPair();
    const made = { client: { clientKind: "desktop" }, token, ...options } as const;
    const close = connectClient(services, handlers, server, made);
    const { call, on } = checkedClient(contract, client);
    return {
      ...{ call, close },
      /** What the window is told of this kind from now on. */
      hear: <Name extends EventName<AppContract>>(name: Name) => {
        const heard: EventPayload<AppContract, Name>[] = [];
        on(name, (payload) => heard.push(payload));
        return heard;
      },
    };
  };
  return {
    services,
    errors,
    signUp,
    window,
    person: async (name: string) => window(await signUp(name)),
  };
}
