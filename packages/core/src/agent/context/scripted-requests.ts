/*
 * Builds the surroundings of one run over an in-memory database, so that request preparation and
 * compaction can be driven without a provider or network. One made model serves the run and the
 * summaries; it logs each request in `asked` and then replies through `answer`. Compaction and
 * preparation share the same repo, event list and learned windows, and both read history through
 * the same `forModel`. Compaction has to be built first, because preparation takes its `measure`
 * and `autoCompact`.
 */
import type { RunEvent } from "@velmora/protocol/domain";
import type { Message, Part } from "@velmora/protocol/messages";
import { ArtifactRepo } from "../../artifacts/artifact-repo.ts";
import { PROMPT_VERSION } from "../../prompts/system-snapshot.ts";
import type { ChatRequest, StreamEvent } from "../../providers/model-adapter.ts";
import { newMessage } from "../../sessions/new-message.ts";
import { SessionRepo } from "../../sessions/session-repo.ts";
import { openDatabase } from "../../store/open-database.ts";
import type { DescribedTool } from "../../tools/agent-tool.ts";
import { madeModel } from "../chat/made-model.ts";
import { Compaction, type CompactionDeps } from "../compaction/compaction.ts";
import { echoTool, says } from "../turn/scripted-turn.ts";
import { LearnedWindows } from "./learned-windows.ts";
import { ModelHistory } from "./model-history.ts";
import { RequestPreparation, type RequestPreparationDeps } from "./prepare-request.ts";
import type { RequestContext } from "./request-context.ts";

interface Options {
  /** Answers the requests for summaries. */
  readonly answer?: (request: ChatRequest) => Iterable<StreamEvent>;
  readonly model?: Parameters<typeof madeModel>[1];
  readonly threshold?: number;
  readonly tools?: readonly string[];
  /**
   * Spread last into both Compaction and RequestPreparation, so an entry here wins over the
   * default in each. ModelHistory doesn't get it: a replaced `repo` or `windows` would leave
   * `forModel` on the default one.
   */
  readonly deps?: Partial<CompactionDeps & RequestPreparationDeps>;
}

/** For tests: what surrounds the requests of one run, over a real store. */
export async function scriptedRequests(options: Options = {}) {
  const { answer = () => says("So far."), threshold = 10_000, tools = [], deps } = options;
  const database = openDatabase(":memory:");
  const repo = new SessionRepo(database);
  const artifacts = new ArtifactRepo(database);
  const { id: sessionId } = await repo.create({ mode: "code" });
  const events: RunEvent[] = [];
  const asked: string[] = [];
  const stop = new AbortController();
  const model = madeModel((request) => {
    // Turned into text before the answer is made, so the entry stays as it was sent even if the
    // messages change later, and is there even if `answer` throws.
    asked.push(JSON.stringify(request.messages));
    return answer(request);
  }, options.model);

  // This one object goes back to the test and is also what `requestContext` answers, so a counter
  // or flag changed on it is seen on both sides. It starts as a run that has sent and compacted
  // nothing.
  const request: RequestContext = {
    sessionId,
    model,
    system: [{ text: "You help." }],
    snapshot: {
      version: PROMPT_VERSION,
      tier: "full",
      modelRef: "test/model",
      safeguardsHash: "",
      toolsetHash: "",
      date: "2026-12-21",
      blocks: [],
      skills: [],
      mcpTools: [],
    },
    previous: null,
    tools: tools.map((name): DescribedTool => ({ ...echoTool, name })),
    effort: null,
    ultracode: false,
    maxOutputTokens: 8_000,
    signal: stop.signal,
    toolDefs: [],
    fixedTokens: 3,
    threshold,
    requests: 0,
    last: null,
    compactions: 0,
    futileCompactions: 0,
    compactionFailed: false,
  };

  // Stores a message in the run's session. `more` is spread last, so it can override whatever
  // `newMessage` filled in, as the context messages below do with `kind`.
  const add = (
    role: Message["role"],
    parts: readonly Part[] | string,
    more: Partial<Message> = {},
  ) =>
    repo.appendMessage({
      ...newMessage(sessionId, {
        role,
        parts: typeof parts === "string" ? [{ type: "text", text: parts }] : [...parts],
      }),
      ...more,
    });
  const common = {
    repo,
    promptOverrides: () => new Map(),
    emit: (_id: string, event: RunEvent) => events.push(event),
    addContextMessage: async (_id: string, text: string) => {
      await add("user", [{ type: "context", text }], { kind: "context" });
    },
    isCurrent: () => true,
    windows: new LearnedWindows(),
  };
  const { forModel } = new ModelHistory({
    ...common,
    textOf: async () => "",
    senders: () => undefined,
    isRunning: () => true,
    liveParts: () => null,
  });
  // `forModel` was taken off its instance above and is passed on bare, so it must keep working
  // without its `this`.
  const compaction = new Compaction({
    ...common,
    forModel,
    checkpoints: { list: async () => [] },
    recordUsage: () => {},
    smallModel: async () => null,
    models: { resolve: async () => model },
    defaultModel: () => model.info.ref,
    requestContext: async () => request,
    storedSnapshot: async () => request.snapshot,
    forgetContext: () => {},
    ...deps,
  });
  const { prepareRequest } = new RequestPreparation({
    ...common,
    artifacts,
    forModel,
    measure: compaction.measure,
    autoCompact: compaction.autoCompact,
    deliverNotices: async () => {},
    takeOutbox: async () => {},
    laneOf: () => null,
    // The clock stands still at zero unless `deps` brings another.
    now: () => 0,
    ...deps,
  });
  return {
    sessionId,
    repo,
    artifacts,
    events,
    asked,
    stop,
    request,
    add,
    compaction,
    prepareRequest,
  };
}
