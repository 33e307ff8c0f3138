/*
 * Turns a script's steps into what a client receives. For a model's route, playReply has the
 * format's writer make events from each step and sends them through one helper, which starts the
 * response at the first send; playRoute handles the steps of other routes, where there is no
 * writer. Both pass error faults to refuse while an HTTP status can still be sent, and leave
 * transport faults to playFault. The exchange holds the shared state: once it is over, nothing
 * more is played.
 */
import type { Exchange } from "./exchange.ts";
import type {
  ErrorFault,
  ErrorName,
  FaultStep,
  ReplyUsage,
  Step,
  StreamFault,
  UsageStep,
} from "./script.ts";
import type { ReplyWriter, ServiceError, WireFormat } from "./service.ts";

/**
 * The keys also decide which faults are errors, because isErrorFault looks them up here. A format
 * or a single step can replace these values.
 */
const ERRORS: Record<ErrorName, ServiceError> = {
  error: { status: 500, type: "server_error", message: "Something went wrong" },
  busy: { status: 503, type: "overloaded_error", message: "Overloaded" },
  quota: {
    status: 429,
    type: "insufficient_quota",
    message: "You exceeded your current quota, please check your plan and billing details.",
  },
  "bad-key": { status: 401, type: "authentication_error", message: "Incorrect API key provided" },
  "no-model": { status: 404, type: "not_found_error", message: "The model does not exist" },
  "too-long": {
    status: 400,
    type: "invalid_request_error",
    message: "This model's maximum context length is exceeded. Please reduce the length.",
  },
  "bad-image": {
    status: 400,
    type: "invalid_request_error",
    message: "The image could not be processed",
  },
  "bad-grammar": { status: 500, type: "server_error", message: "failed to parse grammar" },
  "no-template": {
    status: 500,
    type: "server_error",
    message: "tools param requires --jinja flag",
  },
  loading: { status: 503, type: "unavailable_error", message: "Loading model" },
};

export type ErrorBody = (error: ServiceError) => unknown;

/** Plays the steps of a model's reply in the format that the request came in. */
export async function playReply(
  steps: readonly Step[],
  exchange: Exchange,
  format: WireFormat,
  errorBody: ErrorBody,
): Promise<void> {
  // The writer gets its usage when it is made, so the tokens of all steps are counted before the
  // first one plays.
  const writer = format.reply(
    exchange.body,
    usageOf(steps, exchange.log.text.length, format.charsPerToken),
  );
  let reason = "end";

  // Headers go out with the first call, even for an empty list. Of 2500 events 50 go into each
  // write, which makes 50 writes; up to 1000 events are written one by one.
  const send = async (events: string[]) => {
    if (exchange.over) return;
    if (!exchange.started) exchange.start(format.contentType, format.headers);
    // Thousands of events leave in portions, so that a benchmark measures the reader and not this server.
    const portion = events.length > 1000 ? 50 : 1;
    for (let at = 0; at < events.length; at += portion)
      await exchange.write(events.slice(at, at + portion).join(""));
  };

  for (const step of steps) {
    if (exchange.over) return;
    if ("text" in step) await send(writer.text(step));
    else if ("thinking" in step) await send(writer.thinking(step));
    else if ("call" in step) {
      // A later end step replaces this reason, and a call after an end step sets it back.
      reason = "calls";
      await send(writer.call(step));
    } else if ("event" in step) await send([writer.raw(JSON.stringify(step.event))]);
    else if ("usage" in step) continue;
    else if ("end" in step) reason = step.end;
    else if ("wait" in step) await exchange.wait(step.wait);
    else if ("json" in step) exchange.json(step.json);
    else if (isErrorFault(step)) {
      const error = errorOf(step, format.errors);
      // Until the response starts, the error can have its own HTTP status and body. Afterwards the
      // status is already sent, so the error becomes an event in the stream and the writer's
      // normal ending is left out.
      if (!exchange.started) return refuse(exchange, error, errorBody, step);
      await send(writer.error(error));
      return exchange.end();
    } else if (await playFault(step, exchange, (events) => send(events), writer)) return;
  }
  // The loop looks at this only before a step, so the last step may have ended the exchange.
  if (exchange.over) return;
  await send(writer.end(reason));
  exchange.end();
}

/** Plays what a script says about a route that no model answers. True when that was the whole answer. */
export async function playRoute(
  steps: readonly Step[],
  exchange: Exchange,
  errorBody: ErrorBody,
): Promise<boolean> {
  for (const step of steps) {
    if ("wait" in step) await exchange.wait(step.wait);
    else if ("json" in step) exchange.json(step.json);
    else if (!("fault" in step)) throw new Error(`${JSON.stringify(step)} needs a model's route`);
    else if (isErrorFault(step)) refuse(exchange, errorOf(step), errorBody, step);
    else await playFault(step, exchange);
    // Steps after the one that answered aren't played. A script of waits or compression alone
    // never gets here with an answer, and the false below leaves answering to the caller.
    if (exchange.over) return true;
  }
  return false;
}

export function refuse(
  exchange: Exchange,
  error: ServiceError,
  errorBody: ErrorBody,
  { body, retryAfter, headers }: Partial<ErrorFault> = {},
): void {
  // Later spreads win: the step's headers replace retry-after, which replaces the error's own. A
  // retryAfter of 0 is still sent.
  const all = {
    ...error.headers,
    ...(retryAfter !== undefined && { "retry-after": String(retryAfter) }),
    ...headers,
  };
  if (body === undefined) exchange.json(errorBody(error), error.status, all);
  else {
    // An empty body is still a body and goes out as plain text. A content-type among the headers
    // replaces this guess.
    const contentType = body.startsWith("<") ? "text/html" : "text/plain";
    exchange.send(error.status, body, { "content-type": contentType, ...all });
  }
}

/** True when nothing can follow. */
async function playFault(
  step: Exclude<FaultStep, ErrorFault>,
  exchange: Exchange,
  send?: (events: string[]) => Promise<void>,
  writer?: ReplyWriter,
): Promise<boolean> {
  // True stops the caller's loop. On a route without a model there is no send or writer, so close
  // merely ends the exchange and the odd events do nothing.
  switch (step.fault) {
    case "redirect":
      exchange.send(step.status ?? 307, "", { location: step.to });
      return true;
    case "silence":
      await exchange.silence();
      return true;
    case "reset":
      exchange.reset();
      return true;
    case "close":
      // Sending nothing still starts the response, so the client sees a stream that opens and then
      // stops without its final event.
      await send?.([]);
      exchange.end();
      return true;
    case "one-byte":
      exchange.sendByteByByte();
      return false;
    case "gzip":
    case "deflate":
    case "br":
      exchange.compress(step.fault);
      return false;
    default:
      if (writer) await send?.([oddEvent(step.fault, writer)]);
      return false;
  }
}

/**
 * The first two pass through the writer to get the format's framing. The last is a server-sent
 * events comment, which a reader has to skip.
 */
function oddEvent(
  fault: Extract<StreamFault, "null-error" | "broken-json" | "comment">,
  writer: ReplyWriter,
): string {
  if (fault === "null-error") return writer.raw('{"error":null}');
  if (fault === "broken-json") return writer.raw('{"choices":[{"delta":');
  return ": keep-alive\n\n";
}

function isErrorFault(step: FaultStep): step is ErrorFault {
  return step.fault in ERRORS;
}

function errorOf(step: ErrorFault, own?: WireFormat["errors"]): ServiceError {
  // The step comes first, then the format, then ERRORS. A bare quota step gives 402 under
  // OpenRouter's overrides and 429 without any.
  const usual = { ...ERRORS[step.fault], ...own?.[step.fault] };
  return {
    status: step.status ?? usual.status,
    type: step.type ?? usual.type,
    message: step.message ?? usual.message,
  };
}

/** Four characters are a token, so that an estimate of the same kind can be checked against it. */
function usageOf(steps: readonly Step[], asked: number, charsPerToken = 4): ReplyUsage | undefined {
  // The last usage step wins, and a usage without a value turns the report off. Without such a
  // step the empty object leaves the counted numbers standing.
  let named: UsageStep["usage"] = {};
  let written = 0;
  for (const step of steps) {
    if ("usage" in step) named = step.usage;
    else if ("text" in step) written += step.text.length;
    else if ("thinking" in step) written += step.thinking.length;
    else if ("call" in step) written += step.call.length + JSON.stringify(step.args ?? "").length;
  }
  // Rounded up: a call of Read with {"a":1} is 4 + 7 = 11 characters and makes 3 tokens.
  const counted = {
    input: Math.ceil(asked / charsPerToken),
    output: Math.ceil(written / charsPerToken),
  };
  // Named fields replace counted ones singly, so a step that names only input keeps the estimated
  // output. Here written means tokens written to a cache, not the characters counted above.
  return named ? { ...counted, cached: 0, written: 0, reasoning: 0, ...named } : undefined;
}
