import type { Contract } from "./contract-frame.ts";
import {
  CANCEL_METHOD,
  type CallInput,
  type CallResult,
  type EventName,
  type EventPayload,
  isNotification,
  isRecord,
  isResponse,
  type MessageTransport,
  type ProcedureName,
  RpcError,
  RpcErrorCode,
  type RpcNotification,
  type RpcResponse,
} from "./jsonrpc.ts";

const CONNECTION_CLOSED = "Connection closed";

/** Whether a call failed without an answer: it may have been carried out all the same. */
export const isConnectionClosed = (error: unknown) =>
  error instanceof RpcError && error.message === CONNECTION_CLOSED;

export interface RpcClientInterface<C extends Contract> {
  /**
   * Rejects with an `RpcError`. A call waits without limit: a caller that wants one passes a
   * signal that fires after a timeout.
   */
  call<Name extends ProcedureName<C>>(
    method: Name,
    input: CallInput<C, Name>,
    options?: { readonly signal?: AbortSignal | undefined },
  ): Promise<CallResult<C, Name>>;
  /** Returns the function that removes the handler. */
  on<Name extends EventName<C>>(
    event: Name,
    handler: (payload: EventPayload<C, Name>) => void,
  ): () => void;
  close(): void;
}

// `never`: what arrives is trusted to have the contract's shape, whichever the caller expects.
interface WaitingCall {
  resolve(result: never): void;
  reject(error: RpcError): void;
}

interface Subscription {
  readonly handler: (payload: never) => void;
}

/**
 * Calls the procedures of a contract over one transport. The contract only gives the types:
 * nothing is checked while the program runs. When the transport closes, the waiting calls fail
 * and the client stays usable, for a transport that connects again.
 */
export function createRpcClient<C extends Contract>(
  _contract: C,
  transport: MessageTransport,
): RpcClientInterface<C> {
  let lastId = 0;
  const waiting = new Map<unknown, WaitingCall>();
  const subscriptions = new Map<string, Set<Subscription>>();

  const call = (method: string, input: unknown, signal?: AbortSignal) => {
    const id = ++lastId;
    if (signal?.aborted) return Promise.reject(cancelled());
    const { promise, resolve, reject } = Promise.withResolvers<never>();
    const abort = () => {
      waiting.delete(id);
      transport.send({ jsonrpc: "2.0", method: CANCEL_METHOD, params: { id } });
      reject(cancelled());
    };
    // A signal that lives through many calls must not keep them all.
    const settled = () => signal?.removeEventListener("abort", abort);
    waiting.set(id, {
      resolve: (result) => {
        settled();
        resolve(result);
      },
      reject: (error) => {
        settled();
        reject(error);
      },
    });
    signal?.addEventListener("abort", abort, { once: true });
    transport.send({ jsonrpc: "2.0", id, method, params: input });
    return promise;
  };

  const responded = (response: RpcResponse) => {
    const asked = waiting.get(response.id);
    if (!asked) return;
    waiting.delete(response.id);
    if ("error" in response && response.error != null) asked.reject(receivedError(response.error));
    else asked.resolve(("result" in response ? response.result : undefined) as never);
  };

  const notified = ({ method, params }: RpcNotification) => {
    const registered = subscriptions.get(method);
    if (!registered) return;
    // A copy: a handler that subscribes anew while it runs waits for the next event.
    for (const subscription of [...registered])
      if (registered.has(subscription)) subscription.handler(params as never);
  };

  const disconnected = () => {
    const lost = [...waiting.values()];
    waiting.clear();
    for (const { reject } of lost) reject(new RpcError(RpcErrorCode.Internal, CONNECTION_CLOSED));
  };

  const stopMessages = transport.onMessage((message) => {
    if (isResponse(message)) responded(message);
    else if (isNotification(message)) notified(message);
  });
  const stopClose = transport.onClose?.(disconnected);

  return {
    call: (method, input, options) => call(method, input, options?.signal),
    on: (event, handler) => {
      const subscription = { handler };
      const registered = subscriptions.get(event) ?? new Set<Subscription>();
      subscriptions.set(event, registered.add(subscription));
      return () => registered.delete(subscription);
    },
    close: () => {
      stopMessages();
      stopClose?.();
      disconnected();
    },
  };
}

function cancelled(): RpcError {
  return new RpcError(RpcErrorCode.Cancelled, "Cancelled");
}

/** The other side may be anybody's: an error of the wrong shape must not throw here. */
function receivedError(error: unknown): RpcError {
  const { code, message, data } = isRecord(error) ? error : {};
  return new RpcError(
    typeof code === "number" ? code : RpcErrorCode.Internal,
    typeof message === "string" ? message : "Internal error",
    data,
  );
}
