/** JSON-RPC 2.0: its messages, the transport they travel over, and its errors. */
import type { z } from "zod";
import type { Contract } from "./contract-frame.ts";

export type RpcId = string | number | null;

export interface RpcRequest {
  readonly jsonrpc: "2.0";
  readonly id: RpcId;
  readonly method: string;
  readonly params?: unknown;
}

export interface RpcNotification {
  readonly jsonrpc: "2.0";
  readonly method: string;
  readonly params?: unknown;
}

export interface RpcErrorBody {
  readonly code: number;
  readonly message: string;
  readonly data?: unknown;
}

export type RpcResponse =
  | { readonly jsonrpc: "2.0"; readonly id: RpcId; readonly result: unknown }
  | { readonly jsonrpc: "2.0"; readonly id: RpcId; readonly error: RpcErrorBody };

export type RpcMessage = RpcRequest | RpcNotification | RpcResponse;

/** Carries messages both ways, those of one direction in the order in which they were sent. */
export interface MessageTransport {
  /** Delivers, queues or drops the message; never throws. */
  send(message: RpcMessage): void;
  /** Returns the function that removes the handler. */
  onMessage(handler: (message: unknown) => void): () => void;
  /** A transport that reconnects calls the handler once for each lost connection. */
  onClose?(handler: () => void): () => void;
}

/** A call asks the other side to cancel it with this notification. */
export const CANCEL_METHOD = "$/cancel";

export const RpcErrorCode = {
  ParseError: -32700,
  InvalidRequest: -32600,
  MethodNotFound: -32601,
  InvalidParams: -32602,
  Internal: -32603,
  Cancelled: -32800,
  Application: -32000,
} as const;

/** A failure that travels to the caller as it is, however many hops away the caller is. */
export class RpcError extends Error {
  override readonly name = "RpcError";
  readonly code: number;
  readonly data?: unknown;

  constructor(code: number, message: string, data?: unknown) {
    super(message);
    this.code = code;
    if (data !== undefined) this.data = data;
  }
}

/**
 * An error for people: `message` is a whole sentence, `code` the stable snake_case text that
 * clients tell cases apart by.
 */
export function appError(
  code: string,
  message: string,
  extra?: Readonly<Record<string, unknown>>,
): RpcError {
  return new RpcError(RpcErrorCode.Application, message, { code, ...extra });
}

export function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

// A method that isn't text fits no kind of message: as a property name it could throw.
export function isRequest(message: unknown): message is RpcRequest {
  return isRecord(message) && typeof message.method === "string" && message.id !== undefined;
}

export function isNotification(message: unknown): message is RpcNotification {
  return isRecord(message) && typeof message.method === "string" && message.id === undefined;
}

export function isResponse(message: unknown): message is RpcResponse {
  return isRecord(message) && !("method" in message) && "id" in message;
}

export type ProcedureName<C extends Contract> = keyof C["procedures"] & string;
export type EventName<C extends Contract> = keyof C["events"] & string;

/** What a caller sends: fields with a default may be left out. */
export type CallInput<C extends Contract, Name extends ProcedureName<C>> = z.input<
  C["procedures"][Name]["input"]
>;
/** What a handler receives: checked, with the defaults filled in. */
export type HandlerInput<C extends Contract, Name extends ProcedureName<C>> = z.output<
  C["procedures"][Name]["input"]
>;
export type CallResult<C extends Contract, Name extends ProcedureName<C>> = z.output<
  C["procedures"][Name]["output"]
>;
export type EventPayload<C extends Contract, Name extends EventName<C>> = z.output<
  C["events"][Name]
>;
