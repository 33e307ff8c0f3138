import { inflateSync } from "node:zlib";
import { asObject, asObjects, asText, type JsonObject } from "./json.ts";
import {
  invalid,
  type ReplyWriter,
  type ScriptedModel,
  type ServiceError,
  type WireFormat,
} from "./service.ts";

/** Where a server of Chat Completions goes its own way. What isn't named here it does by the book. */
export interface Habit {
  /** What it says to a request that others take. */
  refusal?(body: JsonObject, model: ScriptedModel | undefined): ServiceError | undefined;
  /** How it words a refusal. */
  errorBody?(error: ServiceError): unknown;
  reply?(writer: ReplyWriter, body: JsonObject): ReplyWriter;
  contentType?: string;
  charsPerToken?: number;
}

/** Each has the name by which tests ask for it. */
export const HABITS = {
  /** DeepSeek and Kimi: whoever thought before a call must remember the thought. */
  "wants-reasoning": {
    refusal: ({ messages }) => {
      const place = asObjects(messages).findIndex(
        (message) => message.tool_calls && !message.reasoning_content,
      );
      return place < 0
        ? undefined
        : invalid(
            `thinking is enabled but reasoning_content is missing in assistant tool call message at index ${place}`,
          );
    },
  },
  /** Groq and Cerebras. */
  "refuses-reasoning": {
    refusal: ({ messages }) => {
      const place = asObjects(messages).findIndex((message) => "reasoning_content" in message);
      return place < 0
        ? undefined
        : invalid(`'messages.${place}' : property 'reasoning_content' is unsupported`);
    },
  },
  /** Gemini behind Google's compatible address: calls are signed, all at index 0, and errors are lists. */
  "signed-calls": {
    refusal: ({ messages }) => {
      const unsigned = asObjects(messages)
        .map(({ tool_calls }) => asObject(asObjects(tool_calls)[0]))
        .find((call) => call.id && !signatureOf(call));
      return (
        unsigned &&
        invalid("Function call is missing a thought_signature in functionCall parts. Call: Sing")
      );
    },
    errorBody: ({ status, message }) => [
      { error: { code: status, message, status: "INVALID_ARGUMENT" } },
    ],
    reply: (writer) =>
      withCalls(writer, (call) => ({
        ...call,
        index: 0,
        ...(call.id !== undefined && {
          extra_content: { google: { thought_signature: `signed ${call.id}` } },
        }),
      })),
  },
  /** vLLM counts what may be written as part of the window. */
  "counts-output": {
    charsPerToken: 2.6,
    refusal: (body, model) => {
      const window = model?.context ?? 8192;
      const input = Math.ceil(JSON.stringify(body).length / 2.6);
      const output = Number(body.max_tokens ?? 0);
      return input + output <= window
        ? undefined
        : invalid(
            `This model's maximum context length is ${window} tokens. However, you requested ${input + output} tokens (${input} in the messages, ${output} in the completion). Please reduce the length of the messages or completion.`,
          );
    },
  },
  /** The chat templates of Mistral's and Gemma's models. */
  "strict-turns": {
    refusal: ({ messages }) => {
      const spoken = asObjects(messages).filter(
        ({ role, tool_calls }) => role === "user" || (role === "assistant" && !tool_calls),
      );
      const repeats = spoken.some(({ role }, at) => role === spoken[at - 1]?.role);
      return repeats
        ? invalid("Conversation roles must alternate user/assistant/user/assistant/...")
        : undefined;
    },
  },
  "refuses-empty-text": {
    refusal: ({ messages }) => {
      const place = asObjects(messages).findIndex(
        ({ role, content, tool_calls }) =>
          (role === "assistant" || role === "user") && content === "" && !tool_calls,
      );
      return place < 0 ? undefined : invalid(`messages.${place}: content must not be empty`);
    },
  },
  /** Every hosted service decodes the pictures that it is sent. */
  "decodes-pictures": {
    refusal: ({ messages }) => {
      const items = asObjects(messages).flatMap(({ content }) => asObjects(content));
      const urls = items.map((item) => asText(asObject(item.image_url).url)).filter(Boolean);
      return urls.every(isPng) ? undefined : invalid("cannot identify the file");
    },
  },
  "same-index": {
    reply: (writer) => withCalls(writer, (call) => ({ ...call, index: 0 })),
  },
  /** What runs a thinking model without knowing how it marks its thoughts. */
  "think-tags": {
    reply: (writer) => ({
      ...writer,
      thinking: ({ thinking, pieces }) =>
        writer.text({ text: `<think>\n${thinking}\n</think>\n\n`, ...(pieces && { pieces }) }),
    }),
  },
  /** It can't stream, and says everything at once. */
  "whole-answer": {
    contentType: "application/json",
    reply: (writer, body) => wholeAnswer(writer, body),
  },
  /** Some gateways say with a good status that they are too busy. */
  "polite-refusal": once({ status: 200, type: "overloaded_error", message: "Overloaded" }),
  /** Azure tells the wait exactly, beside a longer one in whole seconds. */
  "exact-wait": once({
    status: 429,
    type: "rate_limit_error",
    message: "Rate limit reached",
    headers: { "retry-after-ms": "20", "retry-after": "60" },
  }),
  /** OpenRouter, when the service behind it fails in the middle of a reply. */
  "fails-midway": () => {
    let hasFailed = false;
    return {
      reply: (writer) => ({
        ...writer,
        end: (reason) => {
          const told = hasFailed ? reason : "error";
          hasFailed = true;
          return writer.end(told);
        },
      }),
    };
  },
  "completion-tokens": {
    refusal: ({ max_tokens }) =>
      max_tokens === undefined
        ? undefined
        : invalid(
            "Unsupported parameter: 'max_tokens' is not supported with this model. Use 'max_completion_tokens' instead.",
          ),
  },
  "no-effort": refusesField("reasoning_effort", "Unrecognized request argument supplied: "),
  "no-usage": refusesField("stream_options", "Extra inputs are not permitted: "),
  "fixed-temperature": refusesField("temperature", "only 1 is allowed for this model: "),
  /** vLLM that was started without tool calling. */
  "no-tools": {
    refusal: ({ tools, messages }) =>
      tools || asObjects(messages).some(({ role }) => role === "tool")
        ? invalid(
            '"auto" tool choice requires --enable-auto-tool-choice and --tool-call-parser to be set',
          )
        : undefined,
    // Its model then writes the call as it was told to.
    reply: (writer) => ({
      ...writer,
      call: ({ call: name, args = {} }) =>
        writer.text({
          text: `<tool_call>${JSON.stringify({ name, arguments: args })}</tool_call>`,
        }),
    }),
  },
} satisfies Record<string, Habit | (() => Habit)>;

export type HabitName = keyof typeof HABITS;

/** For one server: some habits show only once. */
export function habitsOf(names: readonly HabitName[]): Habit[] {
  return names.map((name) => {
    const habit: Habit | (() => Habit) = HABITS[name];
    return typeof habit === "function" ? habit() : habit;
  });
}

/** The format as a server with these habits speaks it. */
export function withHabits(format: WireFormat, habits: readonly Habit[]): WireFormat {
  const { contentType, charsPerToken }: Habit = Object.assign({}, ...habits);
  return {
    ...format,
    contentType: contentType ?? format.contentType,
    ...(charsPerToken && { charsPerToken }),
    reply: (body, usage) =>
      habits.reduce(
        (writer, habit) => habit.reply?.(writer, body) ?? writer,
        format.reply(body, usage),
      ),
  };
}

/** Refuses the first request alone. */
function once(error: ServiceError): () => Habit {
  return () => {
    let left: ServiceError | undefined = error;
    return {
      refusal: () => {
        const now = left;
        left = undefined;
        return now;
      },
    };
  };
}

function refusesField(field: string, words: string): Habit {
  return { refusal: (body) => (field in body ? invalid(words + field) : undefined) };
}

function signatureOf(call: JsonObject): string {
  return asText(asObject(asObject(call.extra_content).google).thought_signature);
}

/** Rewrites each fragment of a call. */
function withCalls(writer: ReplyWriter, change: (call: JsonObject) => JsonObject): ReplyWriter {
  return {
    ...writer,
    call: (step) =>
      writer.call(step).map((event) => {
        const chunk = chunkOf(event);
        for (const { delta } of asObjects(chunk.choices)) {
          const fragments = asObject(delta);
          fragments.tool_calls = asObjects(fragments.tool_calls).map(change);
        }
        return `data: ${JSON.stringify(chunk)}\n\n`;
      }),
  };
}

const chunkOf = (event: string) => asObject(JSON.parse(event.replace(/^data: /, "")));

function wholeAnswer(writer: ReplyWriter, { model }: JsonObject): ReplyWriter {
  const message = { role: "assistant", content: "", reasoning_content: "" };
  const calls: JsonObject[] = [];
  return {
    ...writer,
    text: ({ text }) => {
      message.content += text;
      return [];
    },
    thinking: ({ thinking }) => {
      message.reasoning_content += thinking;
      return [];
    },
    call: ({ call: name, args, id = `call_${calls.length}_${Math.random()}` }) => {
      const text = typeof args === "string" ? args : JSON.stringify(args ?? {});
      calls.push({ id, type: "function", function: { name, arguments: text } });
      return [];
    },
    end: () => {
      const finish_reason = calls.length > 0 ? "tool_calls" : "stop";
      const whole = { ...message, ...(calls.length > 0 && { tool_calls: calls }) };
      const usage = { prompt_tokens: 100, completion_tokens: 10 };
      const choices = [{ index: 0, message: whole, finish_reason }];
      return [JSON.stringify({ object: "chat.completion", model, choices, usage })];
    },
  };
}

/** Whether a data URL holds a PNG whose pixels can be unpacked. */
function isPng(url: string): boolean {
  const bytes = Buffer.from(url.replace(/^data:[^,]*,/, ""), "base64");
  const packed: Buffer[] = [];
  for (let at = 8; at + 8 <= bytes.length; ) {
    const length = bytes.readUInt32BE(at);
    const type = bytes.toString("latin1", at + 4, at + 8);
    if (type === "IDAT") packed.push(bytes.subarray(at + 8, at + 8 + length));
    at += length + 12;
  }
  try {
    return inflateSync(Buffer.concat(packed)).length > 0;
  } catch {
    return false;
  }
}
