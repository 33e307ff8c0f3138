import type { ContextUsage, RunEvent } from "@velmora/protocol/domain";
import type { Message } from "@velmora/protocol/messages";
import type { ArtifactRepo } from "../../artifacts/artifact-repo.ts";
import { renderNote, type TemplateOverrides } from "../../prompts/template.ts";
import { toolDef } from "../../tools/agent-tool.ts";
import { renderArtifactState } from "../../tools/render-artifact-state.ts";
import type { PreparedRequest } from "../turn/turn-options.ts";
import type { LearnedWindows } from "./learned-windows.ts";
import type { RequestContext } from "./request-context.ts";
import { fixedTokens } from "./request-frame.ts";
import { stubOldResults, tailStart } from "./shrink-history.ts";

export interface RequestPreparationDeps {
  readonly artifacts: Pick<ArtifactRepo, "get" | "markStateSeen" | "unseenStates">;
  readonly promptOverrides: () => TemplateOverrides;
  /** The history as a request sends it. */
  readonly forModel: (request: RequestContext) => Promise<Message[]>;
  readonly measure: (
    request: RequestContext,
    messages: readonly Message[],
    mayAskProvider?: boolean,
  ) => Promise<ContextUsage>;
  readonly windows: Pick<LearnedWindows, "replyRoom">;
  readonly autoCompact: (request: RequestContext) => Promise<boolean>;
  /** Stores what waits to be told to the model, as hidden notes. */
  readonly deliverNotices: (sessionId: string) => Promise<void>;
  /** Stores the messages that people sent meanwhile. */
  readonly takeOutbox: (sessionId: string) => Promise<void>;
  readonly addContextMessage: (sessionId: string, text: string) => Promise<void>;
  /** The guest for whom the current turn runs, or null. */
  readonly laneOf: (sessionId: string) => string | null;
  readonly emit: (sessionId: string, event: RunEvent) => void;
  readonly now: () => number;
}

/** Stubbing in the middle of a reply goes this far below the threshold, so that it is done rarely. */
const MID_REPLY_TARGET = 0.7;
/** A compaction that leaves more than this share of the threshold filled was of little use. */
const FUTILE_FILL = 0.8;
const LEAST_OUTPUT_TOKENS = 256;

/** Makes each request of a run from the conversation as it stands, and keeps it small enough. */
export class RequestPreparation {
  readonly #deps: RequestPreparationDeps;

  constructor(deps: RequestPreparationDeps) {
    this.#deps = deps;
  }

  readonly prepareRequest = async (request: RequestContext): Promise<PreparedRequest> => {
    const { deliverNotices, takeOutbox, windows, emit } = this.#deps;
    const { sessionId, availableTools, system, maxOutputTokens, signal } = request;
    await deliverNotices(sessionId);
    await takeOutbox(sessionId);
    await this.deliverArtifactStates(request);
    if (availableTools) {
      request.toolDefs = availableTools().map(toolDef);
      request.fixedTokens = fixedTokens(system, request.toolDefs);
    }
    const { messages, usage } = await this.#withinThreshold(request);
    // A run that was stopped and let go has nothing to say about the session any more.
    if (!signal.aborted) emit(sessionId, { type: "context", context: usage });
    const room = Math.max(LEAST_OUTPUT_TOKENS, windows.replyRoom(request.model.info, usage));
    return { messages, maxOutputTokens: Math.min(maxOutputTokens, room) };
  };

  /** Tells the model what people set in the pages of its artifacts. */
  async deliverArtifactStates({ sessionId, tools }: RequestContext): Promise<void> {
    const names = tools.map(({ name }) => name);
    if (!names.includes("artifact")) return;
    const { artifacts, addContextMessage, promptOverrides, now } = this.#deps;
    for (const entry of artifacts.unseenStates(sessionId)) {
      const artifact = await artifacts.get(entry.artifactId);
      artifacts.markStateSeen(entry.artifactId);
      if (!artifact) continue;
      const { title, versions } = artifact.summary;
      const report = renderArtifactState(title, entry, versions, now());
      await addContextMessage(
        sessionId,
        renderNote("notes/artifact-state", { report }, promptOverrides(), names),
      );
    }
  }

  async #withinThreshold(request: RequestContext): Promise<Measured> {
    const { autoCompact, laneOf } = this.#deps;
    const isMidReply = request.requests++ > 0;
    let measured = await this.#measured(request);
    const isOver = () => measured.usage.used > request.threshold;
    const stubDownTo = async (tokens: number) => {
      const excess = (measured.usage.used - tokens) * measured.usage.charsPerToken;
      measured = await this.#shrunk(request, stubOldResults(measured.messages, Math.ceil(excess)));
    };

    // The model is at work and needs what it just found more than a summary of it.
    if (isMidReply && isOver()) await stubDownTo(request.threshold * MID_REPLY_TARGET);
    const isGuests = laneOf(request.sessionId) !== null;
    if (isOver() && !request.compactionFailed && !isGuests && (await autoCompact(request))) {
      measured = await this.#measured(request);
      const isFutile = measured.usage.used > request.threshold * FUTILE_FILL;
      request.futileCompactions = isFutile ? request.futileCompactions + 1 : 0;
    }
    if (isOver()) await stubDownTo(request.threshold);
    if (isOver() && isGuests) {
      // A guest's turn must not summarize the conversation of everybody.
      const { messages, usage } = measured;
      const room = Math.max(0, request.threshold - request.fixedTokens) * usage.charsPerToken;
      // The newest message goes whatever its length: a request can't be empty.
      const newest = messages.findLastIndex(({ role }) => role !== "tool");
      const start = tailStart(messages, room, messages.length - newest);
      measured = await this.#shrunk(request, messages.slice(start));
    }
    return measured;
  }

  async #measured(request: RequestContext): Promise<Measured> {
    const messages = await this.#deps.forModel(request);
    return { messages, usage: await this.#deps.measure(request, messages) };
  }

  async #shrunk(request: RequestContext, messages: readonly Message[]): Promise<Measured> {
    return { messages, usage: await this.#deps.measure(request, messages, false) };
  }
}

interface Measured {
  readonly messages: readonly Message[];
  readonly usage: ContextUsage;
}
