import type { ModelSource } from "../../agent/ports.ts";
import { CoopGateway } from "../../coop/gateway/coop-gateway.ts";
import { lentTools, type StoreImage } from "../../coop/peer-lane/lent-tools.ts";
import { withPeerModels } from "../../coop/peer-lane/with-peer-models.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import type { Area } from "../area.ts";
import { gatewayDependencies } from "./gateway-dependencies.ts";

/** What people share from one computer to another: sessions, their own models and connectors. */
export interface JoinedSessionServices {
  /** Sessions on other computers that people of this backend joined. */
  readonly coopGateway: CoopGateway;
  /** The models of the registry, and those that guests bring from their own computers. */
  readonly withPeerModels: (registry: ModelSource) => ModelSource;
  /**
   * The connectors that the guest with this key lends; none while their computer isn't connected.
   * @param storeImage keeps what a tool shows and answers its hash
   */
  readonly lentTools: (keyId: string, storeImage: StoreImage) => Promise<AgentTool[]>;
}

export const joinedSessions: Area = {
  build: (services): JoinedSessionServices => ({
    coopGateway: new CoopGateway(gatewayDependencies(services)),
    withPeerModels: (registry) =>
      withPeerModels(registry, {
        peerOf: (keyId) => services.coopHost.peerOf(keyId),
        peerName: (keyId) => services.coopHost.peerName(keyId),
      }),
    lentTools: async (keyId, storeImage) => {
      const guest = services.coopHost.peerOf(keyId);
      return guest ? lentTools(guest, keyId, storeImage) : [];
    },
  }),
};
