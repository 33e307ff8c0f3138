/*
 * Builds the RequestContext with which a run starts, and extends it when connectors are added
 * meanwhile. The stored snapshot is read first; systemFor then returns it or makes and stores a
 * new one, and the snapshot's wording of connector tools is laid over the live tools before their
 * definitions are counted. Snapshots are kept as blobs, with their hash in the session's row or,
 * for a guest's running turn, in that guest's lane. Reading and storing both ask laneOf for the
 * place, so the two have to agree.
 */
import { hash } from "node:crypto";
import { type EffortOptions, effectiveEffort, shownEffort } from "@velmora/protocol/effort";
import type { Effort, ModelInfo } from "@velmora/protocol/models";
import { fitCompactBudget } from "../../prompts/compact-budget.ts";
import { safeguardsBlock } from "../../prompts/safeguards.ts";
import { buildSystemPrompt } from "../../prompts/system-prompt.ts";
import { PROMPT_VERSION, SystemSnapshot } from "../../prompts/system-snapshot.ts";
import type { ToolDefinition } from "../../providers/model-adapter.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { usesPersonalContext } from "../../sessions/temporary.ts";
import type { BlobStore } from "../../store/blob-store.ts";
import type { AgentTool, DescribedTool } from "../../tools/agent-tool.ts";
import { toolDef } from "../../tools/agent-tool.ts";
import { isConnectorTool } from "../../tools/connector-tool.ts";
import { deferConnectors, shouldDeferConnectors } from "../../tools/defer-connectors.ts";
import { requireSession } from "../chat/require-session.ts";
import { isSideChat } from "../chat/side-chat.ts";
import type {
  ChatServiceDeps,
  CoopParticipant,
  CoopPort,
  Person,
  ResolvedModel,
} from "../ports.ts";
import { DEFAULT_CHARS_PER_TOKEN } from "./calibration.ts";
import { compactThreshold, outputReserve } from "./context-room.ts";
import { requestChars, requestSize } from "./context-size.ts";
import type { LearnedWindows } from "./learned-windows.ts";
import { localDate } from "./local-date.ts";
import { offeredTools } from "./offered-tools.ts";
import type { RequestContext } from "./request-context.ts";
import { type ComparedParts, type SessionPromptDeps, sessionPrompt } from "./session-prompt.ts";

export interface RequestFramesDeps
  extends SessionPromptDeps,
    Pick<ChatServiceDeps, "person" | "promptOverrides" | "warn"> {
  readonly repo: Pick<SessionRepo, "getRow" | "history" | "lane" | "patchQuietly" | "setLane">;
  readonly blobs: Pick<BlobStore, "readText" | "putText">;
  readonly coop: Pick<CoopPort, "isShared" | "list" | "participant">;
  readonly memory: Pick<ChatServiceDeps["memory"], "digest">;
  readonly toolsFor: (session: SessionRow) => Promise<readonly AgentTool[]>;
  readonly effortOptions: (session: SessionRow) => EffortOptions;
  readonly windows: Pick<LearnedWindows, "lengthOf">;
  readonly isRunning: (sessionId: string) => boolean;
  /** For whom the session's latest turn ran. */
  readonly actorOf: (sessionId: string) => LaneActor | undefined;
}

/**
 * `participant` may be null even in a shared session; laneOf then finds no id and falls back to
 * the session's own prompt.
 */
interface LaneActor {
  readonly shared: boolean;
  readonly participant: Pick<CoopParticipant, "id" | "role"> | null;
}

/**
 * Makes what all requests of a run have in common. Providers keep the beginning of a conversation,
 * so the system prompt and the tools' wording stay as they were until something important changes.
 */
export class RequestFrames {
  readonly #deps: RequestFramesDeps;

  constructor(deps: RequestFramesDeps) {
    this.#deps = deps;
  }

  /** Only with `rebuild`, a system prompt that no longer fits is replaced. */
  readonly requestContext = async (
    session: SessionRow,
    model: ResolvedModel,
    signal: AbortSignal,
    rebuild: boolean,
  ): Promise<RequestContext> => {
    const { repo, settings, toolsFor, effortOptions, windows } = this.#deps;
    const { info } = model;
    const described = offeredTools(session, info, await toolsFor(session));
    // Has to be read before systemFor, which may store a new snapshot in its place. Read
    // afterwards, `previous` would be the new one and no change could be told.
    const previous = await this.storedSnapshot(session.id);
    const snapshot = await this.systemFor(session, info, described, previous, rebuild);

    // The frozen wording is what gets sent, so it is also what decides whether the connectors take
    // too much room.
    const worded = withFrozenWording(described, snapshot.mcpTools);
    const deferred = shouldDeferConnectors(worded)
      ? deferConnectors(worded, await repo.history(session.id))
      : undefined;
    // With deferred connectors these are the tools available right now, fewer than `tools` below,
    // which also has those still to be loaded.
    const toolDefs = (deferred?.available() ?? worded).map(toolDef);

    const options = effortOptions(session);
    const { effort: chosen, mode } = session;
    const effort = effectiveEffort(chosen, info, mode, options);
    // Ultracode is told by the effort as shown, not by the effective one, and is passed on as the
    // level so that it lifts the cap on output.
    const ultracode = shownEffort(chosen, info, mode, options) === "ultracode";
    const maxOutputTokens = maxOutput(model, ultracode ? "ultracode" : effort);
    const contextLength = windows.lengthOf(info);
    const reserve = outputReserve(contextLength, maxOutputTokens);
    // The counters start at zero for each run. RequestPreparation takes a request for the middle
    // of a reply as soon as `requests` is above zero, so a context must not be reused for another
    // run.
    return {
      sessionId: session.id,
      ...(isSideChat(session) && { mainSessionId: session.parentSessionId ?? undefined }),
      model,
      system: snapshot.blocks,
      snapshot,
      previous,
      tools: deferred?.tools ?? worded,
      ...(deferred && { availableTools: deferred.available }),
      effort,
      ultracode,
      maxOutputTokens,
      signal,
      toolDefs,
      fixedTokens: fixedTokens(snapshot.blocks, toolDefs),
      threshold: compactThreshold(contextLength, settings().context.autoCompactAt, reserve),
      requests: 0,
      last: null,
      compactions: 0,
      futileCompactions: 0,
      compactionFailed: false,
    };
  };

  /** Offers the tools of connectors that were added since the run began. */
  readonly offerNewConnectors = async (request: RequestContext): Promise<void> => {
    const { repo, toolsFor } = this.#deps;
    const { sessionId, model, system, tools, toolDefs, availableTools } = request;
    const session = await requireSession(repo, sessionId);
    const known = new Set(tools.map(({ name }) => name));
    // Compares by name, so a tool that was merely reworded isn't added again, and one that has
    // gone stays in the request.
    const added = offeredTools(session, model.info, await toolsFor(session)).filter(
      (tool) => isConnectorTool(tool) && !known.has(tool.name),
    );
    // New tools go to the end, so the definitions sent before keep their order.
    request.tools = [...tools, ...added];
    // Wraps the function taken from the request above. Without this the next prepareRequest, which
    // makes `toolDefs` from `availableTools`, would lose the added tools again.
    if (availableTools) request.availableTools = () => [...availableTools(), ...added];
    request.toolDefs = [...toolDefs, ...added.map(toolDef)];
    // Has to follow `toolDefs`: where connectors aren't deferred, prepareRequest doesn't count
    // them anew.
    request.fixedTokens = fixedTokens(system, request.toolDefs);
  };

  /** The frozen system prompt: the stored one if it still fits, or nobody may replace it. */
  async systemFor(
    session: SessionRow,
    model: ModelInfo,
    tools: readonly DescribedTool[],
    stored: SystemSnapshot | null,
    rebuild: boolean,
  ): Promise<SystemSnapshot> {
    // Without `rebuild` the stored prompt is returned before anything is compared, even for
    // another model. If nothing is stored, a prompt is made either way.
    if (stored && !rebuild) return stored;
    const { coop, person, promptOverrides, settings } = this.#deps;
    const overrides = promptOverrides();
    const owner = await person(session.userId);
    const shared = coop.isShared(session.id);
    const level = shared ? await this.#sharedSafeguards(session, owner) : owner.safeguards;
    const parts: ComparedParts = {
      tools,
      safeguards: safeguardsBlock(settings().safeguards, level, model.tier, overrides),
      memory: shared ? null : await this.#memoryDigest(session, model, tools),
      modelPrompt: settings().models.overrides[model.ref]?.systemPrompt?.trim() ?? "",
    };
    // A snapshot of another tier is ignored here, because the compact tier gets its connector
    // definitions from fitCompactBudget and they needn't suit the other tiers.
    const connectorTools = frozenConnectors(tools, stored?.tier === model.tier ? stored : null);
    // Hashes the tools in their frozen wording. With the live one, each rewording by a connector
    // would replace the prompt.
    const compared = comparedFacts(model, parts, connectorTools);
    if (stored && isCurrent(stored, compared)) return stored;

    // In a shared session others would read what is personal, so the owner is left out here just
    // as the memory is above.
    const personal = usesPersonalContext(session) && !shared ? owner : null;
    const prompt = await sessionPrompt(this.#deps, session, model, parts, personal, overrides);
    const definitions = withFrozenWording(tools, connectorTools).map(toolDef);
    const fitted =
      model.tier === "compact"
        ? fitCompactBudget(prompt.context, definitions, prompt.skillNames)
        : { blocks: buildSystemPrompt(prompt.context), mcpTools: connectorTools, trimmed: [] };
    // The facts are taken again with the fitted definitions, since these are stored and the next
    // turn compares against them. If fitting changed a definition, a hash of the unfitted ones
    // would never match, and the prompt would be made anew in each turn.
    const snapshot: SystemSnapshot = {
      version: PROMPT_VERSION,
      ...comparedFacts(model, parts, fitted.mcpTools),
      date: localDate(this.#deps.now(), this.#deps.timeZone).iso,
      blocks: fitted.blocks,
      skills: prompt.skills.map(({ name }) => name),
      mcpTools: [...fitted.mcpTools],
      ...(fitted.trimmed.length > 0 && { trimmed: fitted.trimmed }),
    };
    await this.#store(session.id, snapshot);
    return snapshot;
  }

  readonly storedSnapshot = async (sessionId: string): Promise<SystemSnapshot | null> => {
    const { repo, blobs, warn } = this.#deps;
    const lane = this.laneOf(sessionId);
    const blob = lane
      ? await repo.lane(sessionId, lane)
      : (await repo.getRow(sessionId))?.systemSnapshot;
    // A new session, or a guest's first turn, has nothing stored yet.
    if (!blob) return null;
    try {
      // Text that isn't JSON or doesn't match the schema throws as well and is handled like a
      // missing file.
      return SystemSnapshot.parse(JSON.parse(await blobs.readText(blob)));
    } catch (error) {
      // It can be made again, and a conversation must not end because a file is gone.
      warn(`the system prompt of session ${sessionId} couldn't be read`, error);
      return null;
    }
  };

  /**
   * The guest whose turn runs now, or null. Their turns have a system prompt of their own, since one
   * for everybody would be rebuilt whenever somebody else writes.
   */
  readonly laneOf = (sessionId: string): string | null => {
    // `actorOf` still names the guest after their turn has ended, so it counts only while a turn
    // is running.
    const actor = this.#deps.isRunning(sessionId) ? this.#deps.actorOf(sessionId) : undefined;
    const isGuest = actor?.shared && actor.participant?.role !== "host";
    return isGuest ? (actor.participant?.id ?? null) : null;
  };

  /** The text of a stored document. */
  readonly textOf = async (blob: string, mime: string): Promise<string> =>
    (await this.#deps.files.text({ blob, mime })).text;

  /** Whoever takes part under safeguards brings them along for everybody. */
  async #sharedSafeguards(session: SessionRow, owner: Person): Promise<Person["safeguards"]> {
    const { coop, person } = this.#deps;
    // One participant with "on" is enough, whatever the owner has: an owner with "off" and a guest
    // with "on" give "on". Participants without a user are passed over, and if nobody has "on",
    // the owner's level stands.
    for (const { id } of coop.list(session.id)) {
      const userId = coop.participant(session.id, id)?.userId;
      if (userId && (await person(userId)).safeguards === "on") return "on";
    }
    return owner.safeguards;
  }

  async #memoryDigest(
    session: SessionRow,
    { tier }: ModelInfo,
    tools: readonly DescribedTool[],
  ): Promise<string | null> {
    const has = (toolName: string) => tools.some(({ name }) => name === toolName);
    // The memory is an extra, so a failure costs a warning and the prompt is made as if there were
    // none.
    try {
      return await this.#deps.memory.digest(session, { tier, has });
    } catch (error) {
      this.#deps.warn(`the memory for session ${session.id} couldn't be read`, error);
      return null;
    }
  }

  async #store(sessionId: string, snapshot: SystemSnapshot): Promise<void> {
    const { repo, blobs } = this.#deps;
    // The text goes into the blob store first, so that the hash stored below already has something
    // to point to.
    const { sha256 } = await blobs.putText(JSON.stringify(snapshot), "application/json");
    const lane = this.laneOf(sessionId);
    if (lane) await repo.setLane(sessionId, lane, sha256);
    else await repo.patchQuietly(sessionId, { systemSnapshot: sha256 });
  }
}

type ComparedFacts = Pick<
  SystemSnapshot,
  "tier" | "size" | "modelRef" | "safeguardsHash" | "toolsetHash" | "memoryHash" | "modelPromptHash"
>;

function comparedFacts(
  model: ModelInfo,
  { tools, safeguards, memory, modelPrompt }: ComparedParts,
  connectorTools: readonly ToolDefinition[],
): ComparedFacts {
  // Order and wording both count, since the hash is taken over the definitions as JSON.
  const definitions = withFrozenWording(tools, connectorTools).map(toolDef);
  return {
    tier: model.tier,
    size: model.promptSize === "max" ? "max" : undefined,
    modelRef: model.ref,
    safeguardsHash: safeguards?.hash ?? "",
    toolsetHash: hash("sha256", JSON.stringify(definitions)),
    memoryHash: memory ? hash("sha256", memory) : undefined,
    modelPromptHash: modelPrompt ? hash("sha256", modelPrompt) : undefined,
  };
}

/**
 * Neither the date nor the skills are compared, so a stored prompt can be older than both. A fact
 * added to ComparedFacts must be added here too, or its change goes unnoticed.
 */
function isCurrent(stored: SystemSnapshot, now: ComparedFacts): boolean {
  return (
    stored.tier === now.tier &&
    stored.size === now.size &&
    stored.modelRef === now.modelRef &&
    stored.safeguardsHash === now.safeguardsHash &&
    stored.toolsetHash === now.toolsetHash &&
    stored.memoryHash === now.memoryHash &&
    stored.modelPromptHash === now.modelPromptHash
  );
}

/** The connectors' tools as the model knows them, unless some were added, removed or renamed. */
function frozenConnectors(
  tools: readonly DescribedTool[],
  stored: SystemSnapshot | null,
): readonly ToolDefinition[] {
  const live = tools.filter(isConnectorTool).map(toolDef);
  const known = stored?.mcpTools ?? [];
  // Equal length and each live name known mean the same set, in whatever order. A renamed tool
  // keeps the length but fails on its name. One difference gives up the frozen wording of the
  // whole set.
  const isSame =
    known.length === live.length &&
    live.every(({ name }) => known.some((definition) => definition.name === name));
  return isSame ? known : live;
}

function withFrozenWording(
  tools: readonly DescribedTool[],
  frozen: readonly ToolDefinition[],
): DescribedTool[] {
  const byName = new Map(frozen.map((definition) => [definition.name, definition]));
  // Fields of the frozen definition replace those of the live tool, and the rest of the tool
  // stays. Spreading undefined adds nothing, so a tool without a frozen definition is copied as it
  // is.
  return tools.map((tool) => ({ ...tool, ...byName.get(tool.name) }));
}

/** What the system prompt and the tools take, as long as nothing better than an estimate is known. */
export function fixedTokens(
  system: RequestContext["system"],
  toolDefs: readonly ToolDefinition[],
): number {
  // The empty list stands for the messages, which are measured elsewhere. Rounds up, so that the
  // estimate errs on the large side.
  return Math.ceil(requestChars(requestSize(system, toolDefs, [])) / DEFAULT_CHARS_PER_TOKEN);
}

/**
 * Holds for the levels missing below, such as low and medium, and when there is no effort at all.
 */
const OUTPUT_CAP = 32_000;
/**
 * Infinity leaves the model's own limit as the lower one in Math.min.
 */
const OUTPUT_CAPS: Partial<Record<Effort, number>> = {
  high: 64_000,
  xhigh: Number.POSITIVE_INFINITY,
  max: Number.POSITIVE_INFINITY,
  ultracode: Number.POSITIVE_INFINITY,
};

function maxOutput({ adapter, info }: ResolvedModel, level: Effort | null): number {
  const isMistral = adapter.type === "mistral" || adapter.type === "mistral-vibe";
  // Its reasoning counts as output, and a cap would end the reply in the middle of it.
  if (isMistral && info.capabilities.reasoning !== "none") return info.maxOutput;
  // A model with 100,000 gets 64,000 at high effort and 32,000 without any; one with 8,000 gets
  // 8,000 in both cases.
  return Math.min(info.maxOutput, (level && OUTPUT_CAPS[level]) ?? OUTPUT_CAP);
}
