/*
 * Holds a conversation over standard input and output, with one JSON message per line. Every line
 * is reported to the service, then a control request or a user's turn is handled. A turn sends the
 * whole message list, runs the tools that the reply calls, and asks again until a reply calls
 * none. The session owns that list and saves it after a successful turn if the run is persistent.
 */
import { randomUUID } from "node:crypto";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { asObject, asObjects, asText, type JsonObject, parseJson } from "../model-server/json.ts";
import { LentTools, noSuchTool } from "./lent-tools.ts";
import { type CliOptions, fail } from "./options.ts";
import { ReplyFailed, readReply } from "./reply.ts";
import { post } from "./scripted-service.ts";
import type { SignInFile } from "./sign-in-file.ts";

interface Setting {
  service: string;
  configDir: string;
  signIn: SignInFile;
  options: CliOptions;
}

/** Answers each line of the input until it ends. */
export async function converse(setting: Setting): Promise<void> {
  const session = new Session(setting);
  // A line is finished before the next is handled, so two turns can't mix their messages in the
  // one list.
  for await (const line of createInterface({ input: process.stdin })) {
    const message = asObject(parseJson(line));
    // Reported before its type is checked, so the service also hears of a line that ends the
    // process right after.
    await post(setting.service, "/cli/input", message);
    if (message.type === "control_request") await answerControl(setting.service, message);
    else if (message.type === "user") await session.turn(asObject(message.message));
    else fail(`Error parsing streaming input line: ${line}`);
  }
}

async function answerControl(service: string, { request_id, request }: JsonObject): Promise<void> {
  // Other control requests are reported but get no reply, so their sender must not wait for one.
  if (asObject(request).subtype !== "initialize") return;
  const response = await fetch(`${service}/cli/models`);
  const answer = { subtype: "success", request_id, response: { models: await response.json() } };
  print({ type: "control_response", response: answer });
}

export function print(line: JsonObject): void {
  process.stdout.write(`${JSON.stringify(line)}\n`);
}

/** A conversation that the program remembers by itself, in its configuration folder. */
class Session {
  readonly #setting: Setting;
  readonly #id: string;
  readonly #messages: JsonObject[];
  #tools: LentTools | undefined;
  #started = false;

  constructor(setting: Setting) {
    // The order matters: `#remembered` builds its path from the setting and the id, so both must
    // be there before the messages are read.
    this.#setting = setting;
    this.#id = setting.options.resume ?? randomUUID();
    this.#messages = setting.options.resume === undefined ? [] : this.#remembered();
  }

  async turn(message: JsonObject): Promise<void> {
    // Put off until the first user message: a run with nothing but control requests connects to no
    // tools and prints no init line.
    if (!this.#started) await this.#start();
    this.#messages.push(message);
    try {
      if (!this.#setting.signIn.signedIn)
        throw new ReplyFailed("authentication_failed", "Not logged in · Please run /login");
      const text = await this.#answer();
      // Saved before the result is printed, so whoever reads the result can already resume the
      // conversation.
      if (this.#setting.options.persistent) this.#remember();
      this.#end({ subtype: "success", is_error: false, result: text });
    } catch (error) {
      // Only a failed reply becomes a result line, after which the next turn may go on. Any other
      // error leaves `converse`.
      if (!(error instanceof ReplyFailed)) throw error;
      print({ type: "assistant", error: error.kind, session_id: this.#id });
      // The subtype stays `success` even here; readers have to look at `is_error`.
      this.#end({ subtype: "success", is_error: true, result: error.message });
    }
  }

  async #start(): Promise<void> {
    const { lent, model } = this.#setting.options;
    this.#started = true;
    if (lent) {
      this.#tools = new LentTools(lent);
      await this.#tools.connect();
    }
    print({ type: "system", subtype: "init", session_id: this.#id, model });
  }

  /** Asks the model again after each step with calls, until it has nothing more to call. */
  async #answer(): Promise<string> {
    // A turn with one call adds four messages: the user's, the reply with the call, its result,
    // and the final reply, whose last block gives the text returned.
    for (;;) {
      const content = await this.#ask();
      if (content.length > 0) this.#messages.push({ role: "assistant", content });
      const calls = content.filter((block) => block.type === "tool_use");
      if (calls.length === 0) return asText(content.at(-1)?.text);
      const results: JsonObject[] = [];
      // Calls run one by one, and each gets a result, even without a tool server. All results go
      // back in a single user message.
      for (const call of calls) {
        results.push(this.#tools ? await this.#tools.call(call) : noSuchTool(call));
      }
      this.#messages.push({ role: "user", content: results });
    }
  }

  async #ask(): Promise<JsonObject[]> {
    const { model, system, effort, partial } = this.#setting.options;
    // Listed anew for each request, which also renews the names that `call` accepts. Without lent
    // tools the field is left out.
    const tools = await this.#tools?.list();
    const response = await post(this.#setting.service, "/v1/messages", {
      model,
      max_tokens: 32_000,
      stream: true,
      ...(system && { system: [{ type: "text", text: system }] }),
      messages: this.#messages,
      ...(tools && { tools }),
      ...(effort && { output_config: { effort } }),
    });
    return readReply(response, {
      // Scripts use the plain name: `Read` becomes `mcp__app__Read` when a server `app` is lent,
      // and stays `Read` otherwise.
      nameOf: (tool) => this.#tools?.prefixed(tool) ?? tool,
      onEvent: (event) => {
        if (!partial) return;
        print({ type: "stream_event", event, session_id: this.#id, parent_tool_use_id: null });
      },
      onLine: print,
    });
  }

  #end(result: JsonObject): void {
    const windows = { contextWindow: 200_000, maxOutputTokens: 32_000 };
    const modelUsage = { [this.#setting.options.model]: windows };
    print({ type: "result", ...result, session_id: this.#id, modelUsage });
  }

  /**
   * A missing file and an unreadable one end the same way: the process stops with an error before
   * any input is read.
   */
  #remembered(): JsonObject[] {
    try {
      return asObjects(JSON.parse(readFileSync(this.#file, "utf8")));
    } catch {
      return fail(`No conversation found with session ID: ${this.#id}`);
    }
  }

  #remember(): void {
    mkdirSync(join(this.#setting.configDir, "projects"), { recursive: true });
    writeFileSync(this.#file, JSON.stringify(this.#messages));
  }

  get #file(): string {
    return join(this.#setting.configDir, "projects", `${this.#id}.json`);
  }
}
