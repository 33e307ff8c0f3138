/*
 * Answers a session's host on the computer of a person who joined, with that person's models and
 * connectors. Each model or connector request first reads the current borrower and checks that the
 * session is open and that `Lending` permits it. Model requests then go through `runModel`, which
 * streams events back while the call stays open; connector calls use up a ticket for exactly that
 * tool and input. The map of running streams is shared by the handlers, so that `model.cancel` can
 * reach a stream that another call began.
 */
import { Message } from "@velmora/protocol/messages";
import { FIRST_FAULT } from "@velmora/protocol/rpc/first-fault";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { PeerChatRequest, PeerContract } from "@velmora/protocol/rpc/peer-contract";
import type { RpcHandlers } from "@velmora/protocol/rpc/serve-rpc";
import type { Mode } from "@velmora/protocol/settings";
import { z } from "zod";
import type { ModelSource, UsageEntry } from "../../agent/ports.ts";
import type { JsonSchema } from "../../providers/model-adapter.ts";
import { blobsOf } from "../lanes/blob-refs.ts";
import { fromPeerRequest } from "./from-peer-request.ts";
import type { Lending } from "./lending.ts";

/**
 * With three streams in the map, a fourth is refused until one of them ends.
 */
const MAX_STREAMS = 3;

/** What of this backend people lend to the hosts of sessions that they joined. */
export interface LendingDeps {
  readonly models: Pick<ModelSource, "resolve">;
  /** Why the person may not use a model now, or null. */
  readonly limit: (userId: string) => Promise<string | null>;
  /**
   * Called for each usage event of a stream, so one request may record several entries.
   */
  readonly recordUsage: (entry: UsageEntry) => void;
  /** The tools of the person's own connectors. */
  readonly connectorTools: (userId: string) => Promise<readonly LendableTool[]>;
}

export interface LendableTool {
  readonly name: string;
  readonly description: string;
  readonly inputSchema: JsonSchema;
  readonly readOnly: boolean;
  readonly call: (input: unknown, signal: AbortSignal) => Promise<LentResult>;
}

interface LentResult {
  readonly content: readonly unknown[];
  readonly isError?: boolean;
}

/** The joined session for whose host all of it is. */
export interface Borrower {
  readonly userId: string;
  readonly sessionId: string;
  readonly mode: Mode;
  readonly lending: Lending;
  /** The person was let in, and the session hasn't ended. */
  readonly isOpen: boolean;
}

export type PeerHandlers = RpcHandlers<typeof PeerContract, PeerContext>;

interface PeerContext {
  readonly streamed: (streamId: string, event: unknown) => void;
}

export interface PeerHandlersDeps extends LendingDeps {
  /**
   * A function rather than a value: it is asked anew on each request, so a session that has closed
   * or a changed choice counts from the next request on.
   */
  readonly borrower: () => Borrower;
  /** Brings a file of the session here; false when the model may not see it. */
  readonly bringBlob: (userId: string, sha256: string) => Promise<boolean>;
}

/** Answers the host of a joined session, and does nothing for it that the person didn't allow. */
export function peerHandlers(deps: PeerHandlersDeps): PeerHandlers {
  const running = new Map<string, AbortController>();

  // Throws unless the session is open and the person's lending covers this model, so callers may
  // use what it returns without checking again.
  const borrowerOf = (ref: string): Borrower => {
    const borrower = deps.borrower();
    if (!borrower.isOpen) throw appError("forbidden", "Not in that session.");
    if (!borrower.lending.mayRun(ref)) {
      throw appError("forbidden", "That isn’t a model they answer with.");
    }
    return borrower;
  };
  // Both connector handlers ask this, but answer a no differently: the list is empty, while a call
  // is refused.
  const lendsConnectors = ({ isOpen, lending }: Borrower) => isOpen && lending.connectors;

  return {
    "model.describe": async ({ ref }) => {
      const { userId } = borrowerOf(ref);
      return (await deps.models.resolve(ref, userId)).info;
    },
    "model.stream": async ({ streamId, request }, { signal, streamed }) => {
      const borrower = borrowerOf(request.model);
      // No `await` stands between this check and the `set` below, so two requests can't both take
      // the last place or the same id.
      if (running.size >= MAX_STREAMS || running.has(streamId)) {
        throw appError("rate_limited", "Their model is busy with other requests of this session.");
      }
      const stop = new AbortController();
      running.set(streamId, stop);
      try {
        // Ends the run when the host's call is aborted or when `model.cancel` names this stream.
        const run = { borrower, request, signal: AbortSignal.any([signal, stop.signal]) };
        await runModel(deps, run, (event) => streamed(streamId, event));
      } finally {
        // Frees the place after a refusal or an error too; otherwise three failed requests would
        // block the model for good.
        running.delete(streamId);
      }
      return { ok: true };
    },
    "model.cancel": ({ streamId }) => {
      // An id that is unknown or already finished is no error, since a cancel may cross with the
      // end of its stream.
      running.get(streamId)?.abort();
      return { ok: true };
    },

    "mcp.list": async () => {
      const borrower = deps.borrower();
      if (!lendsConnectors(borrower)) return [];
      const tools = await deps.connectorTools(borrower.userId);
      return tools.map(({ name, description, inputSchema, readOnly }) => ({
        name,
        description,
        inputSchema,
        readOnly,
      }));
    },
    "mcp.call": async ({ name, input }, { signal }) => {
      const borrower = deps.borrower();
      if (!lendsConnectors(borrower)) {
        throw appError("forbidden", "They don’t lend their connectors.");
      }
      // The ticket is spent before the tool is looked up or run. One allowance therefore covers
      // one attempt: a second call with the same name and input is refused unless the person
      // allowed it twice.
      if (!borrower.lending.tickets.spend(name, input)) {
        throw appError("forbidden", "They haven’t allowed this call.");
      }
      const tools = await deps.connectorTools(borrower.userId);
      const tool = tools.find((one) => one.name === name);
      if (!tool) throw appError("not_found", "That connector tool isn’t there anymore.");
      const { content, isError } = await tool.call(input, signal);
      return { content: [...content], ...(isError && { isError }) };
    },
  };
}

interface ModelRun {
  readonly borrower: Borrower;
  readonly request: PeerChatRequest;
  readonly signal: AbortSignal;
}

/**
 * Goes from the cheapest refusal to the costly work: the person's limit, the model, the form of
 * the messages, their files, and then the stream. A throw in any step before the stream means that
 * the model is never called.
 */
async function runModel(
  deps: PeerHandlersDeps,
  { borrower, request, signal }: ModelRun,
  send: (event: unknown) => void,
): Promise<void> {
  const { userId, sessionId, mode } = borrower;
  const refusal = await deps.limit(userId);
  if (refusal !== null) throw appError("limit_reached", refusal);
  const model = await deps.models.resolve(request.model, userId);
  // One message that doesn't fit the schema refuses the whole conversation.
  const { data: messages } = z.array(Message).safeParse(request.messages, FIRST_FAULT);
  if (!messages) throw appError("invalid_request", "That conversation can’t be read here.");
  // A file mentioned several times is brought once, as `blobsOf` returns a set. The model starts
  // after the last file is here, and a single refused one ends the request.
  for (const sha256 of blobsOf(messages)) {
    if (!(await deps.bringBlob(userId, sha256))) {
      throw appError("forbidden", "That file isn’t part of this session.");
    }
  }
  // The adapter gets its own model id in place of the name that the host used, and its type marks
  // the model's earlier thinking as its own.
  const asked = { modelId: model.info.modelId, type: model.adapter.type };
  const chat = fromPeerRequest(request, messages, asked, signal);
  for await (const event of model.adapter.stream(chat)) {
    if (event.type === "usage") {
      // Usage counts for the person who lends the model, and is recorded before the event goes to
      // the host.
      deps.recordUsage({ userId, sessionId, mode, model: model.info, usage: event.usage });
    }
    send(event);
    if (event.type === "finish") return;
  }
}
