import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import type { MessageError, StopReason } from "@velmora/protocol/messages";
import type { PlanUsage } from "@velmora/protocol/models";
import type { EventQueue } from "../event-queue.ts";
import { num, rec, str, strings } from "../loose-values.ts";
import { messageOf } from "../message-of.ts";
import type { StreamEvent, ToolDefinition } from "../providers/model-adapter.ts";
import { ClaudeCodeReply } from "./claude-code-reply.ts";
import { CliProcess } from "./cli-process.ts";
import { failureOf } from "./failure-of.ts";
import { type Launch, runArguments, shapeOf, writePrompt } from "./launch.ts";
import { LentResults } from "./lent-results.ts";
import type { Environment, StartProcess } from "./start-process.ts";
import {
  type BridgeRegistration,
  type McpToolResult,
  type ToolBridge,
  toolPrefix,
} from "./tool-bridge.ts";

type Loose = Readonly<Record<string, unknown>>;

/** How long a run keeps its process after a reply. */
export const IDLE_MS = 3 * 60 * 1000;
/**
 * How long a run waits for the results of its calls: longer than a person takes to agree to one, but
 * the message may have been edited or the conversation deleted, and then they never come.
 */
const AWAITING_MS = 6 * 60 * 60 * 1000;

export interface RunHost {
  /** The person's folder. */
  readonly dir: string;
  readonly spawn: StartProcess;
  readonly env: () => Environment;
  readonly bridge: Pick<ToolBridge, "open">;
  readonly idleMs: number;
  readonly log: (message: string) => void;
  readonly now: () => number;
  readonly planUsage: () => PlanUsage | null;
  readonly planUsed: (usage: PlanUsage) => void;
  /** A reply failed for want of a sign-in. */
  readonly signedOut: () => void;
  /** Told what the program knows of the models it used. */
  readonly learn: (modelUsage: unknown) => void;
  /** The run is over for good. */
  readonly dropped: (run: ClaudeCodeRun) => void;
}

/**
 * - idle: it can go on with a new message, with its process or by resuming
 * - claimed: a request takes it up
 * - streaming: the model replies to a request
 * - awaiting: the model called tools, and their results come with the next request
 */
type RunState = "idle" | "claimed" | "streaming" | "awaiting";

/** One conversation in the program, which keeps its history, so that each turn only brings what is new. */
export class ClaudeCodeRun {
  readonly ephemeral: boolean;
  /** The ids of the messages that the program knows; its reply to them is not among them. */
  known: readonly string[] = [];
  lastUsed: number;
  readonly #host: RunHost;
  readonly #results = new LentResults();
  #state: RunState = "idle";
  #process: CliProcess | undefined;
  #shape = "";
  #tools: readonly ToolDefinition[] = [];
  #lent: BridgeRegistration | undefined;
  #session: string | undefined;
  #sink: EventQueue<StreamEvent> | undefined;
  #reply = new ClaudeCodeReply();
  /** How many messages the process got, and how many it is done with. */
  #sent = 0;
  #finished = 0;
  #timer: NodeJS.Timeout | undefined;
  #dropped = false;

  constructor(host: RunHost, ephemeral: boolean) {
    this.#host = host;
    this.ephemeral = ephemeral;
    this.lastUsed = host.now();
  }

  get state(): RunState {
    return this.#state;
  }

  /** The calls whose results it awaits. */
  get calls(): ReadonlySet<string> {
    return this.#reply.calls;
  }

  canAnswer(launch: Launch): boolean {
    return this.#session !== undefined || this.#isRunningAs(launch);
  }

  /** Keeps it for one request while that is being prepared. Answers how to give it back. */
  claim(): () => void {
    const before = this.#state;
    clearTimeout(this.#timer);
    this.#state = "claimed";
    return () => {
      if (this.#state === "claimed") this.#rest(before === "awaiting" ? "awaiting" : "idle");
    };
  }

  /** Has a process ready that was started as the request needs it. */
  async prepare(launch: Launch): Promise<void> {
    if (this.#isRunningAs(launch)) return;
    // A new process without the conversation so far would answer as if nothing had been said.
    if (!this.canAnswer(launch) && this.known.length > 0) throw new Error("Claude Code ended.");
    this.#endProcess();
    try {
      await this.#start(launch);
    } catch (error) {
      this.#endProcess();
      throw error;
    }
  }

  /** Asks the model to answer new content. Its reply goes to the sink. */
  say(content: readonly object[], known: readonly string[], sink: EventQueue<StreamEvent>): void {
    this.#attach(known, sink);
    this.#sent++;
    this.#process?.write({ type: "user", message: { role: "user", content } });
  }

  /** Lets the model go on with the results of its calls. */
  deliver(
    results: ReadonlyMap<string, McpToolResult>,
    tools: readonly ToolDefinition[],
    known: readonly string[],
    sink: EventQueue<StreamEvent>,
  ): void {
    this.#attach(known, sink);
    this.#tools = tools;
    for (const [id, result] of results) this.#results.deliver(id, result);
  }

  /** Whoever read the sink doesn't any more. */
  detach(sink: EventQueue<StreamEvent>): void {
    // A reply that nobody reads to its end would run on at the person's expense.
    if (this.ephemeral || this.#sink === sink) this.drop();
  }

  drop(): void {
    this.#dropped = true;
    this.#sink = undefined;
    this.#state = "idle";
    this.#host.dropped(this);
    this.#results.fail("The run was stopped.");
    this.#endProcess();
  }

  #isRunningAs(launch: Launch): boolean {
    return this.#process !== undefined && this.#shape === shapeOf(launch);
  }

  async #start(launch: Launch): Promise<void> {
    const { dir, spawn, env, bridge } = this.#host;
    const promptFile = await writePrompt(dir, launch);
    const cwd = join(dir, "velmora-cwd");
    await mkdir(cwd, { recursive: true });
    this.#shape = shapeOf(launch);
    this.#tools = launch.tools;
    this.#sent = 0;
    this.#finished = 0;
    if (launch.tools.length > 0) {
      this.#lent = await bridge.open({
        tools: () => this.#tools,
        result: (id, _, signal) => this.#results.wait(id, signal),
      });
    }
    const args = runArguments(launch, {
      promptFile,
      toolsUrl: this.#lent?.url,
      ephemeral: this.ephemeral,
      resume: this.#session,
    });
    this.#process = new CliProcess(spawn(launch.program, args, { cwd, env: env() }), {
      onLine: (line) => this.#event(line),
      onUnreadable: (error) => {
        const reason = messageOf(error);
        this.#host.log(`Claude Code printed a line Velmora could not read: ${reason}`);
      },
      onEnd: (why, lastError) => this.#ended(why, lastError),
    });
  }

  #attach(known: readonly string[], sink: EventQueue<StreamEvent>): void {
    // Either can have happened while the request was being prepared.
    if (this.#dropped || !this.#process) {
      this.drop();
      throw new Error("Claude Code ended.");
    }
    clearTimeout(this.#timer);
    this.known = known;
    this.#sink = sink;
    this.#state = "streaming";
    this.#reply = new ClaudeCodeReply();
    this.lastUsed = this.#host.now();
  }

  #event(line: Loose): void {
    switch (line.type) {
      case "system":
        if (line.subtype === "init") this.#session = str(line.session_id) || this.#session;
        break;
      case "rate_limit_event": {
        const usage = planUsageOf(rec(line.rate_limit_info));
        if (usage) this.#host.planUsed(usage);
        break;
      }
      case "assistant":
        this.#reply.failure = str(line.error) || this.#reply.failure;
        break;
      case "result":
        this.#finished++;
        this.#host.learn(line.modelUsage);
        // A result can come after the next message was sent, and then it isn't about that one.
        if (this.#sink && this.#finished >= this.#sent) this.#result(line);
        break;
      case "stream_event":
        if (this.#sink && !line.parent_tool_use_id) this.#streamed(rec(line.event));
    }
  }

  #streamed(event: Loose): void {
    this.#sink?.push(...this.#reply.read(event));
    if (event.type === "message_stop") this.#settle(this.#reply.stopReason);
  }

  #result({ is_error, subtype, result, errors }: Loose): void {
    if (is_error !== true && (!str(subtype) || subtype === "success")) {
      this.#settle("end");
      return;
    }
    const text = str(result) || strings(errors).join("\n");
    const { failure } = this.#reply;
    if (failure === "authentication_failed" || /\/login|not logged in|authenticat/i.test(text)) {
      this.#host.signedOut();
    }
    const message = text || "Claude Code reported an error.";
    const { now, planUsage } = this.#host;
    this.#settle("error", failureOf(failure, message, planUsage(), now()));
  }

  #settle(reason: StopReason, error?: MessageError): void {
    const sink = this.#sink;
    const { usage, calls, called } = this.#reply;
    this.#sink = undefined;
    this.lastUsed = this.#host.now();
    this.#rest(reason === "tool_use" ? "awaiting" : "idle");
    // After a reply that was cut off, the program waits for results that nobody will bring. And it
    // doesn't wait for those of tools that it never heard of, but goes on by itself.
    const awaitsResults = reason === "tool_use" && this.#lends(called);
    if (error || (calls.size > 0 && !awaitsResults)) this.drop();
    sink?.push({ type: "usage", usage }, { type: "finish", reason, ...(error && { error }) });
    sink?.end();
  }

  #lends(names: ReadonlySet<string>): boolean {
    return names.isSubsetOf(new Set(this.#tools.map(({ name }) => toolPrefix + name)));
  }

  /** Until a request comes, or for too long. */
  #rest(state: "idle" | "awaiting"): void {
    clearTimeout(this.#timer);
    this.#state = state;
    if (state === "awaiting") this.#timer = setTimeout(() => this.drop(), AWAITING_MS);
    else if (!this.ephemeral) {
      this.#timer = setTimeout(() => this.#endProcess(), this.#host.idleMs);
    }
    this.#timer?.unref();
  }

  #ended(why: string, lastError: string): void {
    this.#process = undefined;
    this.#closeBridge();
    this.#results.fail("Claude Code ended.");
    // It can be resumed, also by a request that is being prepared.
    if (this.#state === "idle" || this.#state === "claimed") return;
    const sink = this.#sink;
    this.drop();
    const detail = lastError ? `: ${lastError}` : ".";
    const error: MessageError = {
      code: "provider_error",
      message: `Claude Code ended unexpectedly (${why})${detail}`,
      retryable: true,
    };
    sink?.push({ type: "finish", reason: "error", error });
    sink?.end();
  }

  #endProcess(): void {
    clearTimeout(this.#timer);
    const process = this.#process;
    this.#process = undefined;
    this.#closeBridge();
    process?.end();
  }

  #closeBridge(): void {
    this.#lent?.close();
    this.#lent = undefined;
  }
}

/** The limit that the program speaks of is the one that people meet first. */
function planUsageOf({ status, utilization, resetsAt }: Loose): PlanUsage | undefined {
  const used = num(utilization) ?? (status === "rejected" ? 1 : undefined);
  if (used === undefined) return undefined;
  return {
    usedPercent: Math.round(used * 1000) / 10,
    resetsAt: (num(resetsAt) ?? 0) * 1000 || null,
  };
}
