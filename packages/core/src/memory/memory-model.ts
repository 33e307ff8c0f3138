/*
 * Sends memory and new material to a model and returns the ops that it proposes. `askForChanges`
 * checks the person's usage limit, chooses a model, fills in the prompt and parses the reply.
 * Nothing is stored here, and the ops aren't tested against an instruction's `allows`; both are
 * left to the caller. What the code needs from outside comes in through `MemoryModelDeps`, mostly
 * as functions, so preferences and settings are read anew for each request.
 */
import type { MessageError } from "@velmora/protocol/messages";
import type { UserPrefs } from "@velmora/protocol/prefs";
import type { SettingsSchema } from "@velmora/protocol/settings";
import { escapeTags } from "@velmora/protocol/tags";
import type { ModelSource, ResolvedModel, UsageEntry } from "../agent/ports.ts";
import { collectText } from "../agent/side-requests/collect-text.ts";
import type { Clock } from "../clock.ts";
import { renderNote, type TemplateOverrides } from "../prompts/template.ts";
import type { QueuePriority } from "../providers/model-adapter.ts";
import { firstUsableModel, usableModel } from "../providers/usable-model.ts";
import type { SessionRow } from "../sessions/session-row.ts";
import { MemoryLimitError, ModelChoiceError } from "./memory-errors.ts";
import { type ModelOp, parseOps } from "./model-ops.ts";

export interface MemoryModelDeps {
  readonly prefs: (userId: string) => UserPrefs;
  /** What models call the person. */
  readonly name: (userId: string) => string;
  readonly models: ModelSource;
  readonly settings: () => SettingsSchema;
  readonly promptOverrides: () => TemplateOverrides;
  readonly recordUsage: (request: Omit<UsageEntry, "mode" | "participant">) => void;
  /** The error of a usage limit that the person has reached, or null. */
  readonly limit: (userId: string) => Promise<MessageError | null>;
}

export interface ChangeRequest {
  readonly userId: string;
  /** Goes on "You are given their memory as it is now, and …", without its full stop. */
  readonly task: string;
  /**
   * Sent as the user message, apart from the task, which goes into the system prompt.
   */
  readonly material: string;
  /** Whether private topics may be kept. */
  readonly sensitive: boolean;
  /**
   * An upper bound; a model that can write less lowers it.
   */
  readonly maxOutputTokens: number;
  readonly priority: QueuePriority;
  /** The model that the person chose. */
  readonly model?: string;
  /** The conversation that is read. */
  readonly session?: SessionRow;
}

/**
 * 600,000 ms, ten minutes, for one request.
 */
const TIMEOUT_MS = 10 * 60_000;

const MAY_KEEP_PRIVATE =
  'Health, religious or political beliefs, sexuality, ethnicity, finances and similar private topics may be kept when the person shares them as lasting facts about themselves; mark those entries with "personal": true.';
/**
 * One of these two rules goes into each prompt, chosen by `sensitive`. It is an instruction to the
 * model; the parsed ops aren't filtered by it here.
 */
const KEEPS_NOTHING_PRIVATE =
  "Don't keep health, religious or political beliefs, sexuality, ethnicity, finances or similar private topics, even when they come up; the person chose not to have them remembered.";

/** Asks a model which changes of memory the material calls for. */
export async function askForChanges(
  deps: MemoryModelDeps,
  clock: Pick<Clock, "timeout">,
  request: ChangeRequest,
): Promise<ModelOp[]> {
  const { userId, task, material, sensitive, priority, session } = request;
  // Comes before the choice of a model, so a person at their limit gets that message and not one
  // about models, and no request is made.
  const limit = await deps.limit(userId);
  if (limit) throw new MemoryLimitError(limit.message);
  const model = await chooseModel(deps, request);
  const vars = {
    app: "Velmora",
    name: escapeTags(deps.name(userId) || "the person"),
    task,
    personal_rule: sensitive ? MAY_KEEP_PRIVATE : KEEPS_NOTHING_PRIVATE,
  };
  const reply = await collectText(model, {
    system: [{ text: renderNote("memory-update", vars, deps.promptOverrides()) }],
    user: material,
    maxOutputTokens: Math.min(model.info.maxOutput, request.maxOutputTokens),
    signal: clock.timeout(TIMEOUT_MS),
    queue: { priority, ...(session && { owner: session.id }) },
    // Usage is charged to the person even when no conversation is read, as with an import; the
    // session is then null.
    onUsage: (usage) =>
      deps.recordUsage({ model: model.info, sessionId: session?.id ?? null, userId, usage }),
  });
  return parseOps(reply);
}

/**
 * Takes the model that the person chose for this, or else the first usable one of several
 * candidates.
 */
async function chooseModel(
  { prefs, settings, models }: MemoryModelDeps,
  { userId, model: chosen, session }: ChangeRequest,
): Promise<ResolvedModel> {
  // An explicit choice has no fallback: if it can't be used, the person is told, rather than
  // another model doing the work unnoticed.
  if (chosen !== undefined) {
    const model = await usableModel(models, chosen, userId);
    if (!model) throw new ModelChoiceError();
    return model;
  }
  const { small, chat } = settings().models.defaults;
  const preferred = prefs(userId).models.chat;
  // The model that is probably in use around this request: that of the conversation, else the
  // person's usual one, else the default for chats.
  const nearby = session?.model ?? preferred ?? chat;
  // `avoidSwap` needs both models to weigh one against the other; without a nearby one the small
  // model stands as it is.
  const beside = small && nearby ? models.avoidSwap(small, nearby) : small;
  const available = await models.firstAvailable();
  // In order of preference, small models before chat models and whatever is available last.
  // Entries may be missing or repeated, as when `beside` is `small` itself.
  const refs = [beside, small, session?.model, preferred, chat, available];
  const model = await firstUsableModel(models, refs, userId);
  if (!model)
    throw new Error("No model is available to update memory. Add a model provider first.");
  return model;
}
