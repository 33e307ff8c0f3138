import { Refusal } from "../refusal.ts";
import type { Contract } from "./contract-frame.ts";
import { FIRST_FAULT } from "./first-fault.ts";
import {
  appError,
  CANCEL_METHOD,
  type CallResult,
  type EventName,
  type EventPayload,
  type HandlerInput,
  isNotification,
  isRecord,
  isRequest,
  type MessageTransport,
  type ProcedureName,
  RpcError,
  type RpcErrorBody,
  RpcErrorCode,
  type RpcId,
  type RpcRequest,
} from "./jsonrpc.ts";

/** The server's context, with the signal that fires when the call is cancelled or its caller gone. */
export type RpcCallContext<Context extends object> = Context & { readonly signal: AbortSignal };

export type RpcHandler<
  C extends Contract,
  Name extends ProcedureName<C>,
  Context extends object = object,
> = (
  input: HandlerInput<C, Name>,
  context: RpcCallContext<Context>,
) => CallResult<C, Name> | Promise<CallResult<C, Name>>;

/** One handler for each procedure: a map declared with this type can't miss one. */
export type RpcHandlers<C extends Contract, Context extends object = object> = {
  readonly [Name in ProcedureName<C>]: RpcHandler<C, Name, Context>;
};

export interface RpcServerOptions<C extends Contract, Context extends object> {
  readonly contract: C;
  /** A procedure without a handler is answered like an unknown one. */
  readonly handlers: Partial<RpcHandlers<C, Context>>;
  readonly transport: MessageTransport;
  readonly context: Context;
  /** Told of each failure whose text the caller must not see. */
  readonly onUnexpectedError?: (method: string, error: unknown) => void;
}

export interface RpcServerHandle<C extends Contract> {
  emit<Name extends EventName<C>>(event: Name, payload: EventPayload<C, Name>): void;
  close(): void;
}

/**
 * Serves a contract over one transport. Requests run side by side, each from the moment it
 * arrives. Only their parameters are checked: results and events go out as they are, so that a
 * streamed piece of text costs no schema work.
 */
export function serveRpc<C extends Contract, Context extends object>({
  contract,
  handlers,
  transport,
  context,
  onUnexpectedError = () => {},
}: RpcServerOptions<C, Context>): RpcServerHandle<C> {
  // A set and not a map by id: a caller that uses an id twice must not hide a call from `abortAll`.
  const running = new Set<{ readonly id: RpcId; readonly abort: AbortController }>();

  const answer = async ({ id, method, params }: RpcRequest) => {
    const call = { id, abort: new AbortController() };
    const { signal } = call.abort;
    running.add(call);
    try {
      const run = preparedCall(contract, handlers, method, params);
      const result = await run({ ...context, signal });
      transport.send({ jsonrpc: "2.0", id, result: result ?? null });
    } catch (error) {
      const expected = error instanceof RpcError || error instanceof Refusal || signal.aborted;
      if (!expected) onUnexpectedError(method, error);
      transport.send({ jsonrpc: "2.0", id, error: errorBody(error, signal) });
    } finally {
      running.delete(call);
    }
  };

  const cancel = (params: unknown) => {
    if (!isRecord(params) || params.id === undefined) return;
    for (const call of running) if (call.id === params.id) call.abort.abort();
  };

  const abortAll = () => {
    for (const call of running) call.abort.abort();
    running.clear();
  };

  const stopMessages = transport.onMessage((message) => {
    if (isRequest(message)) void answer(message);
    else if (isNotification(message) && message.method === CANCEL_METHOD) cancel(message.params);
  });
  const stopClose = transport.onClose?.(abortAll);

  return {
    emit: (event, payload) => transport.send({ jsonrpc: "2.0", method: event, params: payload }),
    close: () => {
      abortAll();
      stopMessages();
      stopClose?.();
    },
  };
}

/** The handler with its checked input, or the error that the caller gets in its place. */
function preparedCall<C extends Contract, Context extends object>(
  contract: C,
  handlers: Partial<RpcHandlers<C, Context>>,
  method: string,
  params: unknown,
): (context: RpcCallContext<Context>) => unknown {
  const procedure = own(contract.procedures, method);
  const handler = own(handlers, method);
  if (!procedure || !handler)
    throw new RpcError(RpcErrorCode.MethodNotFound, `Unknown method ${method}`);
  const input = procedure.input.safeParse(params ?? {}, FIRST_FAULT);
  if (!input.success)
    throw new RpcError(RpcErrorCode.InvalidParams, "Invalid params", {
      issues: input.error.issues,
    });
  // The procedure's own schema made the input: it has the type that its handler expects.
  return (context) => handler(input.data as never, context);
}

/** The record's own entry: a method named like an inherited member, "constructor", has none. */
function own<Entry>(record: Readonly<Record<string, Entry>>, name: string): Entry | undefined {
  return Object.hasOwn(record, name) ? record[name] : undefined;
}

function errorBody(error: unknown, signal: AbortSignal): RpcErrorBody {
  if (error instanceof Refusal) {
    const { code, message, data } = error;
    return errorBody(appError(code, message, data), signal);
  }
  if (error instanceof RpcError) {
    const { code, message, data } = error;
    return data === undefined ? { code, message } : { code, message, data };
  }
  if (signal.aborted) return { code: RpcErrorCode.Cancelled, message: "Cancelled" };
  return { code: RpcErrorCode.Internal, message: "Internal error" };
}
