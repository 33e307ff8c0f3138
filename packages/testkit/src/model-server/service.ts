import { randomBytes } from "node:crypto";
import type { IncomingHttpHeaders } from "node:http";
import type { Exchange } from "./exchange.ts";
import type { JsonObject } from "./json.ts";
import type { Asked } from "./model-request.ts";
import type { CallStep, ErrorName, ReplyUsage, TextStep, ThinkingStep } from "./script.ts";

/** One outside service: the addresses it knows, and how it says no. */
export interface Service {
  /** By method and path, such as "GET /v1/models". */
  readonly routes: Record<string, Route>;
  /** The key of a request; a service that has this refuses requests without one. */
  readonly keyOf?: (exchange: Exchange) => string | undefined;
  /** Paths that need no key. */
  readonly open?: readonly string[];
  readonly errorBody: (error: ServiceError) => unknown;
}

export type Route = WireFormat | ((exchange: Exchange) => void | Promise<void>);

/** How a service speaks about its models' replies. */
export interface WireFormat {
  readonly contentType: string;
  /** Four unless said otherwise. */
  readonly charsPerToken?: number;
  /** Many servers speak it, each with habits of its own. */
  readonly isChatCompletions?: boolean;
  /** Further headers of a streamed answer. */
  readonly headers?: Record<string, string>;
  /** What the real service says to a body that it doesn't take. */
  refusal(body: JsonObject, headers: IncomingHttpHeaders): ServiceError | undefined;
  read(body: JsonObject): Asked;
  /** A writer for one reply. Every text that it returns is one event of the stream. */
  reply(body: JsonObject, usage: ReplyUsage | undefined): ReplyWriter;
  /** The service's own words for what can go wrong; the rest is worded for all alike. */
  readonly errors?: Partial<Record<ErrorName, Partial<ServiceError>>>;
}

export interface ReplyWriter {
  text(step: TextStep): string[];
  thinking(step: ThinkingStep): string[];
  call(step: CallStep): string[];
  end(reason: string): string[];
  error(error: ServiceError): string[];
  /** One event with this text as its data. */
  raw(data: string): string;
}

export interface ServiceError {
  status: number;
  type: string;
  message: string;
  headers?: Record<string, string>;
}

/** A model as the services list it, each in its own words. */
export interface ScriptedModel {
  id: string;
  name?: string;
  context?: number;
  output?: number;
  /** True unless said otherwise. */
  tools?: boolean;
  vision?: boolean;
  /** True, or the levels that it takes. */
  thinking?: boolean | string[];
  loaded?: boolean;
  /** Bytes of the weights. */
  size?: number;
  /** Laid over the service's own entry. */
  entry?: JsonObject;
  /** Laid over what Ollama shows of the model, and what only its verbose answer holds. */
  details?: JsonObject;
  verbose?: JsonObject;
}

export function invalid(message: string): ServiceError {
  return { status: 400, type: "invalid_request_error", message };
}

export function bearerOf({ headers }: Exchange): string | undefined {
  return /^Bearer (.+)$/.exec(headers.authorization ?? "")?.[1];
}

export function newCallId(): string {
  return `call_${randomBytes(12).toString("hex")}`;
}

/** Splits like a model's tokens: short pieces that never cut a character in two. */
export function inPieces(text: string, size = 6): string[] {
  const pieces: string[] = [];
  for (let start = 0; start < text.length; ) {
    let end = start + Math.max(1, size);
    if (isHighSurrogate(text.charCodeAt(end - 1))) end += 1;
    pieces.push(text.slice(start, end));
    start = end;
  }
  return pieces;
}

function isHighSurrogate(code: number): boolean {
  return code >= 0xd800 && code < 0xdc00;
}
