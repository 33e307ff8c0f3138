import { CoopContract, type CoopHello, type CoopWelcome } from "@velmora/protocol/coop-contract";
import { appError, type EventPayload } from "@velmora/protocol/rpc/jsonrpc";
import { PeerContract } from "@velmora/protocol/rpc/peer-contract";
import { createRpcClient } from "@velmora/protocol/rpc/rpc-client";
import { type RpcServerHandle, serveRpc } from "@velmora/protocol/rpc/serve-rpc";
import { Listeners } from "../../listeners.ts";
import type { GuestPort } from "../../relay/coop-transport.ts";
import { type Lane, lanes } from "../lanes/lanes.ts";
import { type Caller, strictClient } from "../lanes/strict-client.ts";
import type { PeerHandlers } from "../peer-lane/peer-handlers.ts";
import { NOT_IN_TIME } from "./join-failure.ts";

type HostEvent<Name extends keyof typeof CoopContract.events> = EventPayload<
  typeof CoopContract,
  Name
>;

/** What a joined session hears of its host. */
export interface HostListener {
  runEvent(event: HostEvent<"session.event">): void;
  childEvent(event: HostEvent<"child.event">): void;
  admitted(event: HostEvent<"admitted">): void;
  gone(event: HostEvent<"gone">): void;
  changed(event: HostEvent<"session.changed">): void;
  /** Nothing reaches the host for now. */
  away(): void;
  /** The host can be reached again. What was sent or asked in the gap may be lost. */
  back(): void;
  /** The channel ended. Unless this side closed it, nobody gets to the host this way any more. */
  closed(byUs: boolean): void;
}

export interface HostLinkOptions {
  readonly channel: GuestPort;
  readonly listener: HostListener;
  /** What the host may ask of this computer. */
  readonly peerHandlers: PeerHandlers;
  readonly log: (message: string, error: unknown) => void;
}

const GREETING_TIMEOUT_MS = 30_000;
/** Longer than a host takes for anything, such as copying a folder for a track. */
const CALL_TIMEOUT_MS = 120_000;

/**
 * The connection to the host of a joined session. It comes back by itself after a gap, but nothing
 * that was under way then is ever finished, so each gap ends all calls in both directions.
 */
export class HostLink {
  readonly client: Caller<typeof CoopContract>;
  readonly #channel: GuestPort;
  readonly #gaps = new Listeners<void>();
  #serving: PeerServing;

  constructor({ channel, listener, peerHandlers, log }: HostLinkOptions) {
    this.#channel = channel;
    const { coop, peer } = lanes(channel);
    const onClose = (handler: () => void) => this.#gaps.add(handler);
    const client = inTime(
      strictClient(CoopContract, createRpcClient(CoopContract, { ...coop, onClose })),
    );
    this.client = client;
    client.on("session.event", (event) => listener.runEvent(event));
    client.on("child.event", (event) => listener.childEvent(event));
    client.on("admitted", (event) => {
      channel.letIn();
      listener.admitted(event);
    });
    client.on("gone", (event) => listener.gone(event));
    client.on("session.changed", (event) => listener.changed(event));

    const serve = () => servePeer(peer, peerHandlers, log);
    this.#serving = serve();
    const interrupted = () => {
      this.#serving.abandon();
      this.#gaps.tell();
    };
    channel.onHost((present) => {
      // A host that is there again can't be reached before the channel is up.
      if (present) return;
      interrupted();
      listener.away();
    });
    channel.onReconnected(() => {
      interrupted();
      this.#serving = serve();
      listener.back();
    });
    channel.onClose((reason) => {
      interrupted();
      listener.closed(reason === "closed");
    });
  }

  get hostKey(): string {
    return this.#channel.remoteKey;
  }

  get fingerprint(): readonly string[] {
    return this.#channel.fingerprint;
  }

  async greet(hello: CoopHello, cancelled?: AbortSignal): Promise<CoopWelcome> {
    const limit = AbortSignal.timeout(GREETING_TIMEOUT_MS);
    const signal = cancelled ? AbortSignal.any([limit, cancelled]) : limit;
    const welcome = await this.client.call("coop.hello", hello, { signal });
    if (welcome.admitted) this.#channel.letIn();
    return welcome;
  }

  /** The host gets nothing more of this computer, but can still be asked. */
  stopServing(): void {
    this.#serving.end();
  }

  /** From the next handshake on. */
  useSecret(secret: string): void {
    this.#channel.setSecret(secret);
  }

  close(): void {
    this.#serving.end();
    this.#gaps.tell();
    this.#channel.close();
  }
}

/** A host that is there but never answers keeps nobody waiting. */
function inTime(client: Caller<typeof CoopContract>): Caller<typeof CoopContract> {
  return {
    on: client.on,
    call: async (method, input, options) => {
      if (options?.signal) return client.call(method, input, options);
      const signal = AbortSignal.timeout(CALL_TIMEOUT_MS);
      try {
        return await client.call(method, input, { signal });
      } catch (error) {
        throw signal.aborted ? appError("timeout", NOT_IN_TIME) : error;
      }
    },
  };
}

interface PeerServing {
  /** Ends what runs, and tells the host so. */
  end(): void;
  /** The same without a word: after a gap, a late answer's number may be that of another call. */
  abandon(): void;
}

function servePeer(lane: Lane, handlers: PeerHandlers, log: HostLinkOptions["log"]): PeerServing {
  let isHeard = true;
  const server: RpcServerHandle<typeof PeerContract> = serveRpc({
    contract: PeerContract,
    handlers,
    transport: {
      onMessage: lane.onMessage,
      send: (message) => {
        if (isHeard) lane.send(message);
      },
    },
    context: {
      streamed: (streamId: string, event: unknown) =>
        server.emit("model.event", { streamId, event }),
    },
    onUnexpectedError: (method, error) => log(`co-op peer call ${method} failed`, error),
  });
  return {
    end: () => server.close(),
    abandon: () => {
      isHeard = false;
      server.close();
    },
  };
}
