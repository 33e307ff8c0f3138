/*
 * Plays Ollama's native API for scripted models. The plain routes answer from the model list,
 * while a chat goes through a wire format: its body is checked, read into the few facts that rules
 * match on, and the steps of the chosen reply are turned into lines of JSON by a writer. One set
 * of loaded models is shared by the listing, the load and unload route and the chat, so each sees
 * what the others did. Names are compared with their tag filled in, which lets "tiny" and
 * "tiny:latest" mean the same model.
 */
import { createHash } from "node:crypto";
import { z } from "zod";
import { callsRefusal, Tool } from "./chat-completions.ts";
import { systemOne } from "./decisions.ts";
import type { Exchange } from "./exchange.ts";
import { asObject, asObjects, asText, type JsonObject } from "./json.ts";
import type { Asked } from "./model-request.ts";
import { schemaRefusal } from "./request-check.ts";
import type { CallStep, ReplyUsage } from "./script.ts";
import {
  inPieces,
  invalid,
  newCallId,
  type ReplyWriter,
  type ScriptedModel,
  type Service,
  type ServiceError,
  type WireFormat,
} from "./service.ts";
import type { ServiceOptions } from "./services.ts";

/** Ollama's own API: replies are lines of JSON, calls come whole, and it tells much about each model. */
export function ollama({ models }: ServiceOptions): Service {
  // A model starts out loaded unless it says `loaded: false`. The set holds names with their tag,
  // so whatever adds or deletes must go through `withTag` too.
  const loaded = new Set(
    models.filter((model) => model.loaded !== false).map(({ id }) => withTag(id)),
  );
  return {
    errorBody,
    routes: {
      "GET /api/version": (exchange) => exchange.json({ version: "0.21.0" }),
      "GET /api/tags": (exchange) => exchange.json({ models: models.map(tagOf) }),
      "GET /api/ps": (exchange) =>
        exchange.json({ models: [...loaded].map((name) => ({ name, model: name })) }),
      "POST /api/show": (exchange) => show(exchange, models),
      "POST /api/generate": (exchange) => unload(exchange, loaded),
      "POST /api/chat": chat(models, loaded),
      "POST /v1/systemone": (exchange) => systemOne(exchange, errorBody),
    },
  };
}

/**
 * "tiny" becomes "tiny:latest", while "tiny:7b" stays as it is. Both sides of a comparison need
 * this, since a script may write either form.
 */
function withTag(name: string): string {
  return name.includes(":") ? name : `${name}:latest`;
}

function errorBody({ message }: ServiceError): unknown {
  return { error: message };
}

/**
 * The digest is made from the id alone, so it stays the same from run to run and differs between
 * models. `entry` comes last and can replace any of these fields.
 */
function tagOf({ id, size = 4_000_000_000, entry }: ScriptedModel): JsonObject {
  const digest = createHash("sha256").update(id).digest("hex");
  return { name: id, model: id, modified_at: "2026-01-02T03:04:05Z", size, digest, ...entry };
}

function show(exchange: Exchange, models: ScriptedModel[]): void {
  const { model: name, verbose } = exchange.body;
  const model = models.find(({ id }) => withTag(id) === withTag(asText(name)));
  // Later spreads win: a script's `details` replace the made-up ones key by key at the top level,
  // so a `model_info` given there displaces the whole default. The `verbose` part is added only on
  // request.
  if (!model) exchange.json({ error: `model '${name}' not found` }, 404);
  else exchange.json({ ...detailsOf(model), ...model.details, ...(verbose ? model.verbose : {}) });
}

function detailsOf({ context, tools = true, vision, thinking }: ScriptedModel): JsonObject {
  // `thinking` may be a list of levels instead of a flag. A list counts as able, and its values
  // are then also given on their own.
  const able = { completion: true, tools, vision, thinking };
  return {
    capabilities: Object.entries(able).flatMap(([name, can]) => (can ? [name] : [])),
    ...(Array.isArray(thinking) && { thinking: { values: thinking } }),
    details: { format: "gguf", family: "llama", families: ["llama"], quantization_level: "Q4_K_M" },
    template: "{{ .Prompt }}",
    model_info: {
      "general.architecture": "llama",
      "llama.context_length": context ?? 131072,
      "llama.block_count": 32,
      "llama.embedding_length": 4096,
      "llama.attention.head_count": 32,
      "llama.attention.head_count_kv": 8,
    },
  };
}

/** A request without a prompt only loads or unloads a model. */
function unload(exchange: Exchange, loaded: Set<string>): void {
  const { body } = exchange;
  const model = withTag(asText(body.model));
  // Only the number 0 unloads. A missing `keep_alive` or any other value loads the model, even one
  // that is not in the script's list.
  if (body.keep_alive === 0) loaded.delete(model);
  else loaded.add(model);
  const reason = body.keep_alive === 0 ? "unload" : "load";
  exchange.json({ model, response: "", done: true, done_reason: reason });
}

/** Ollama itself would take a call without its result, but the chat templates of many models then fail. */
function chat(models: ScriptedModel[], loaded: Set<string>): WireFormat {
  return {
    contentType: "application/x-ndjson",
    // The schema goes first, so that the later checks can rely on the shape of the body. The first
    // problem found is the one answered.
    refusal: (body) => schemaRefusal(Body, body) ?? callsRefusal(body) ?? inability(body, models),
    read,
    reply: (body, usage) => {
      // A refused request gets no writer, so it leaves the set of loaded models unchanged.
      loaded.add(withTag(asText(body.model)));
      return writer(body, usage);
    },
    errors: {
      quota: { message: "you've reached your weekly usage limit" },
      "no-model": { message: "model not found" },
      "bad-grammar": {
        status: 500,
        message: "failed to initialize samplers: failed to parse grammar",
      },
      "too-long": { status: 400, message: "the input length exceeds the context length" },
      "bad-image": { status: 500, message: "Failed to load image or audio file" },
    },
  };
}

/**
 * Only bare base64 passes: the colon and comma of a data URL are outside its alphabet. The minimum
 * refuses an empty string.
 */
const Image = z.base64("illegal base64 data").min(1);
/**
 * `content` must be a string even beside calls, where Chat Completions would take null.
 */
const Content = { content: z.string(), images: z.array(Image).optional() };

/**
 * Unknown fields pass in the body and its messages, but not in `options`, which is strict: a
 * misspelt option is refused instead of going unnoticed. `arguments` must be an object, so JSON
 * text such as "{}" is refused. `stream` has to be given as true.
 */
const Body = z.object({
  model: z.string().min(1),
  stream: z.literal(true, "only streamed replies are scripted"),
  messages: z
    .array(
      z.object({
        role: z.enum(["system", "user", "assistant", "tool"]),
        ...Content,
        thinking: z.string().optional(),
        tool_name: z.string().optional(),
        tool_calls: z
          .array(
            z.object({
              id: z.string().optional(),
              function: z.object({
                name: z.string().min(1),
                arguments: z.record(z.string(), z.unknown()),
              }),
            }),
          )
          .optional(),
      }),
    )
    .min(1),
  options: z
    .strictObject({
      num_ctx: z.int().min(1),
      num_predict: z.int(),
      temperature: z.number().min(0),
    })
    .partial()
    .optional(),
  tools: z.array(Tool).optional(),
  think: z.union([z.boolean(), z.enum(["low", "medium", "high", "max"])]).optional(),
});

/**
 * A model that the script does not list is not judged here and passes.
 */
function inability(body: JsonObject, models: ScriptedModel[]): ServiceError | undefined {
  const model = models.find(({ id }) => withTag(id) === withTag(asText(body.model)));
  // Only an explicit `tools: false` refuses, and only when the request brings at least one tool.
  if (model?.tools === false && asObjects(body.tools).length > 0)
    return invalid(`${model.id} does not support tools`);
  // Here a missing `thinking` does count as unable. `think: false` still passes, as it asks for
  // nothing.
  if (model && !model.thinking && body.think)
    return invalid(`"${model.id}" does not support thinking`);
  return undefined;
}

/**
 * `last` is the content of the final message whatever its role, so after a call it is the tool's
 * result that rules match on. `images` looks through the whole history, so it stays true after a
 * picture sent earlier.
 */
function read(body: JsonObject): Asked {
  const messages = asObjects(body.messages);
  return {
    model: asText(body.model),
    system: messages
      .filter(({ role }) => role === "system")
      .map(({ content }) => asText(content))
      .join("\n\n"),
    last: asText(messages.at(-1)?.content),
    tools: asObjects(body.tools).map((tool) => asText(asObject(tool.function).name)),
    images: messages.some(({ images }) => Array.isArray(images) && images.length > 0),
  };
}

/**
 * Calls and refusals end as "stop" as well. A reason that is not in this table goes out under its
 * own name.
 */
const REASONS: Record<string, string> = { end: "stop", calls: "stop", refusal: "stop" };

function writer({ model }: JsonObject, usage: ReplyUsage | undefined): ReplyWriter {
  const line = (fields: JsonObject) =>
    `${JSON.stringify({ model, created_at: new Date().toISOString(), ...fields })}\n`;
  // The empty `content` stands before the spread, so a text part replaces it, while thinking and
  // calls keep it beside them.
  const message = (part: JsonObject) =>
    line({ message: { role: "assistant", content: "", ...part }, done: false });
  // Counts the calls of one reply. Each reply gets a new writer, so the places start at 0 again.
  let calls = 0;
  return {
    // Each piece becomes a line of its own: "Hmm" in pieces of 2 gives two messages.
    text: ({ text, pieces }) => inPieces(text, pieces).map((content) => message({ content })),
    thinking: ({ thinking, pieces }) =>
      inPieces(thinking, pieces).map((piece) => message({ thinking: piece })),
    call: (step) => [message({ tool_calls: [wholeCall(step, calls++)] })],
    end: (reason) => [
      line({
        message: { role: "assistant", content: "" },
        done: true,
        done_reason: REASONS[reason] ?? reason,
        ...(usage && countersOf(usage)),
      }),
    ],
    // An error line holds nothing but the error: neither a model nor `done`.
    error: (error) => [`${JSON.stringify(errorBody(error))}\n`],
    // The data goes out unchecked, so a script can also send a line that is not JSON.
    raw: (data) => `${data}\n`,
  };
}

/**
 * A missing `id` gets a new one, while null leaves the field out. `index: false` leaves out the
 * index. Any other value is ignored in favour of the call's place in the reply.
 */
function wholeCall({ call: name, args, id = newCallId(), index }: CallStep, place: number) {
  return {
    ...(id !== null && { id }),
    function: { ...(index !== false && { index: place }), name, arguments: args },
  };
}

/** Durations are nanoseconds: a thousand tokens are read and a hundred written each second. */
function countersOf({ input, output, cached }: ReplyUsage): JsonObject {
  // Cached tokens cost no reading time but stay in `prompt_eval_count`. With 100 in, 20 of them
  // cached, and 5 out, reading takes 80 ms and writing 50 ms, 130 ms in all. `cached` must not
  // exceed `input`, or the duration turns negative.
  const reading = (input - cached) * 1_000_000;
  const writing = output * 10_000_000;
  return {
    total_duration: reading + writing,
    prompt_eval_count: input,
    ...(cached > 0 && { prompt_eval_cached_count: cached }),
    prompt_eval_duration: reading,
    eval_count: output,
    eval_duration: writing,
  };
}
