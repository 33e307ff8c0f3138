import type { ModelsChoice } from "@velmora/protocol/coop";
import type { SessionSummary } from "@velmora/protocol/domain";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import { appError, type CallResult } from "@velmora/protocol/rpc/jsonrpc";
import type { ModelSource } from "../../agent/ports.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import type { Area } from "../area.ts";

/** What people share from one computer to another: sessions, their own models and connectors. */
export interface JoinedSessionServices {
  readonly coopGateway: CoopGateway;
  /** The models of the registry, and those that guests bring from their own computers. */
  readonly withPeerModels: (registry: ModelSource) => ModelSource;
  /**
   * The connectors that the guest with this key lends; none while their computer isn't connected.
   * @param storeImage keeps what a tool shows and answers its hash
   */
  readonly lentTools: (keyId: string, storeImage: StoreImage) => Promise<AgentTool[]>;
}

type StoreImage = (bytes: Uint8Array, mime: string) => Promise<string>;

/** Sessions on other computers that people of this backend joined: their mirrors. */
export interface CoopGateway {
  join(
    userId: string,
    invite: string,
    models: ModelsChoice,
  ): Promise<CallResult<AppContract, "coop.join">>;
  owns(userId: string, sessionId: string): boolean;
  list(userId: string): SessionSummary[];
  /** Passes a call on to the session's host. */
  call(
    userId: string,
    procedure: string,
    input: unknown,
    isWatchedElsewhere: boolean,
  ): Promise<unknown>;
  /** Whether a host whose session the person joined is there now. */
  connectedFor(userId: string): boolean;
  /** Brings a session's file here; false when nobody may or can send it. Null asks for anybody. */
  fetchBlob(userId: string | null, sha256: string): Promise<boolean>;
  shutdown(): void;
}

export const joinedSessions: Area = {
  build: (): JoinedSessionServices => ({
    coopGateway: {
      join: async () => {
        throw appError("unsupported", "This Velmora can’t join sessions on other computers.");
      },
      owns: () => false,
      list: () => [],
      call: async () => {
        throw new Error("Nobody here joined a session on another computer.");
      },
      connectedFor: () => false,
      fetchBlob: async () => false,
      shutdown: () => {},
    },
    withPeerModels: (registry) => registry,
    lentTools: async () => [],
  }),
};
