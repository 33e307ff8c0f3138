/*
 * Picks the run of the program that answers a chat request and gives it what it has not seen yet.
 * A run that waits for tool results gets those, an idle one gets the new words, and if none fits,
 * a new run starts with the earlier conversation as a transcript. Nothing is awaited between
 * choosing a run and claiming it, so two overlapping requests can't both choose before either has
 * claimed. Runs stay in one set until they report that they were dropped.
 */
import type { Message } from "@velmora/protocol/messages";
import type { PlanUsage } from "@velmora/protocol/models";
import type { EventQueue } from "../event-queue.ts";
import { toAnthropicMessages } from "../providers/anthropic/anthropic-messages.ts";
import type { AdapterDeps, ChatRequest, StreamEvent } from "../providers/model-adapter.ts";
import { bridgeResults } from "./bridge-results.ts";
import type { ClaudeCodeAuth } from "./claude-code-auth.ts";
import { ClaudeCodeRun, type RunHost } from "./claude-code-run.ts";
import { bringsResults, messagesAfter, newWords, splitHistory } from "./conversation-step.ts";
import type { Launch } from "./launch.ts";
import { transcript } from "./transcript.ts";

type ReadBlob = AdapterDeps["readBlob"];

const MAX_RUNS = 200;

export interface ScopeDeps
  extends Omit<RunHost, "planUsage" | "planUsed" | "signedOut" | "dropped"> {
  readonly auth: ClaudeCodeAuth;
}

/** A request on its way into the program. */
export interface Question {
  readonly request: Pick<ChatRequest, "messages" | "tools">;
  readonly launch: Launch;
  readonly readBlob: ReadBlob;
  readonly sink: EventQueue<StreamEvent>;
}

/** One person's sign-in, plan and conversations. */
export class Scope {
  readonly dir: string;
  readonly auth: ClaudeCodeAuth;
  planUsage: PlanUsage | null = null;
  readonly #runs = new Set<ClaudeCodeRun>();
  readonly #host: RunHost;

  constructor({ auth, ...host }: ScopeDeps) {
    this.dir = host.dir;
    this.auth = auth;
    this.#host = {
      ...host,
      // Read through a function, so each run sees the newest usage, also when another run of this
      // scope reported it.
      planUsage: () => this.planUsage,
      planUsed: (usage) => {
        this.planUsage = usage;
      },
      signedOut: () => auth.forget(),
      dropped: (run) => this.#runs.delete(run),
    };
  }

  /** Has the conversation's own run answer, or a new one that is told what was said before. */
  async begin(question: Question): Promise<ClaudeCodeRun> {
    const { messages } = question.request;
    // The runs that know the most messages come first: if one knows 2 and another 6 of the same
    // conversation, the second is tried first and leaves less to send.
    const candidates = [...this.#runs]
      .filter((run) => !run.ephemeral)
      .sort((a, b) => b.known.length - a.known.length);
    for (const run of candidates) {
      const rest = messagesAfter(run.known, messages);
      if (!rest) continue;
      if (run.state === "awaiting" && bringsResults(rest, run.calls)) {
        return this.#bringResults(run, rest, question);
      }
      const words = newWords(rest);
      // An idle run that has no new words to answer, or can't answer under this launch, is passed
      // over, and the search goes on with runs that know less.
      if (run.state === "idle" && words && run.canAnswer(question.launch)) {
        return this.#goOn(run, words, question);
      }
    }
    return this.#startRun(question);
  }

  dropRuns(): void {
    // A run may take itself out of the set through dropped during this loop; a Set allows that
    // while it is iterated.
    for (const run of this.#runs) run.drop();
  }

  async #bringResults(
    run: ClaudeCodeRun,
    rest: readonly Message[],
    { request, readBlob, sink }: Question,
  ): Promise<ClaudeCodeRun> {
    // If the results can't be converted, the claim is given back and the run is kept, as nothing
    // was delivered to it yet.
    const release = run.claim();
    try {
      const results = await bridgeResults(rest, run.calls, readBlob);
      run.deliver(results, request.tools ?? [], idsOf(request.messages), sink);
      return run;
    } catch (error) {
      release();
      throw error;
    }
  }

  async #goOn(
    run: ClaudeCodeRun,
    words: readonly Message[],
    { request, launch, readBlob, sink }: Question,
  ): Promise<ClaudeCodeRun> {
    const release = run.claim();
    // The two failures end differently: content that can't be converted drops the run, while a
    // failed prepare only gives the claim back.
    const content = await contentOrDrop(run, words, readBlob);
    try {
      await run.prepare(launch);
    } catch (error) {
      release();
      throw error;
    }
    run.say(content, idsOf(request.messages), sink);
    return run;
  }

  async #startRun({ request, launch, readBlob, sink }: Question): Promise<ClaudeCodeRun> {
    const { messages, tools = [] } = request;
    // A single user message without tools qualifies; a question followed by an assistant's reply
    // does not. begin never reuses a run that is marked ephemeral.
    const isOneOff =
      tools.length === 0 && messages.length <= 2 && messages.every(({ role }) => role === "user");
    const run = new ClaudeCodeRun(this.#host, isOneOff);
    run.claim();
    this.#runs.add(run);
    this.#trim();
    const { history, words } = splitHistory(messages);
    // Without new words there is still something to say: the run is asked to continue the
    // transcript.
    const asked = words.length > 0 ? await contentOrDrop(run, words, readBlob) : [CONTINUE];
    try {
      await run.prepare(launch);
    } catch (error) {
      run.drop();
      throw error;
    }
    // The transcript goes in front of the new words within the same turn, and is left out when
    // there is no history.
    const past = history.length > 0 ? [{ type: "text", text: transcript(history) }] : [];
    run.say([...past, ...asked], idsOf(messages), sink);
    return run;
  }

  #trim(): void {
    // Only idle runs can go, so the set may stay above MAX_RUNS while many are busy.
    const idle = [...this.#runs].filter(({ state }) => state === "idle");
    idle.sort((a, b) => a.lastUsed - b.lastUsed);
    // With 203 runs the three idle ones unused for longest are dropped. With 150 the difference is
    // -50, and slice would then take all but the last 50 idle runs, which Math.max prevents.
    for (const run of idle.slice(0, Math.max(0, this.#runs.size - MAX_RUNS))) run.drop();
  }
}

const CONTINUE = { type: "text", text: "Continue from where the transcript ends." };

const idsOf = (messages: readonly Message[]) => messages.map(({ id }) => id);

/** New words as the program takes them. A run that can't have them all is of no use any more. */
async function contentOrDrop(
  run: ClaudeCodeRun,
  messages: readonly Message[],
  readBlob: ReadBlob,
): Promise<readonly object[]> {
  try {
    const converted = await toAnthropicMessages(messages, "anthropic", readBlob);
    const blocks = converted.flatMap(({ content }) => content);
    // The turn needs at least one block, so messages that convert to nothing get a placeholder.
    return blocks.length > 0 ? blocks : [{ type: "text", text: "(empty message)" }];
  } catch (error) {
    run.drop();
    throw error;
  }
}
