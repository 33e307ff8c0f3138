/*
 * Works out what the model has to be told before it answers the newest user message. The facts of
 * the coming turn are gathered from the session, the request and the deps, then `turnNote` weighs
 * them against what the snapshot and the history already told. The outcome goes in front of the
 * message as a context part that also carries the announced state, and the next call hands that
 * history to `announcedState`. A new message object is returned and nothing is stored here.
 */
import { effortGuidance, ULTRACODE_MAX_SUBAGENTS } from "@velmora/protocol/effort";
import type { Message } from "@velmora/protocol/messages";
import type { SettingsSchema } from "@velmora/protocol/settings";
import type { TemplateOverrides } from "../../prompts/template.ts";
import {
  announcedState,
  type CoopFacts,
  type TurnFacts,
  turnNote,
} from "../../prompts/turn-note.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { SessionModels } from "../chat/session-models.ts";
import type { ExtensionCatalog, FoldersPort, MediaPort } from "../ports.ts";
import { localDate } from "./local-date.ts";
import type { RequestContext } from "./request-context.ts";
import { connectorsOf, snapshotFacts } from "./snapshot-facts.ts";

const ULTRACODE_LIMITS = { maxSubagents: ULTRACODE_MAX_SUBAGENTS, maxReviewRounds: 3 };

/**
 * Settings, overrides and the clock come as functions, so each call reads their present values.
 */
export interface AnnounceDeps {
  readonly repo: Pick<SessionRepo, "history">;
  readonly settings: () => SettingsSchema;
  readonly promptOverrides: () => TemplateOverrides;
  readonly extensions: (session: SessionRow) => Promise<ExtensionCatalog>;
  readonly media: Pick<MediaPort, "modelLists">;
  readonly folders: Pick<FoldersPort, "git">;
  readonly effortOptions: SessionModels["effortOptions"];
  /** Who takes part in a shared session's turn. */
  readonly roster: (sessionId: string) => CoopFacts | undefined;
  readonly contextFill: (sessionId: string) => number;
  readonly isInTerminal: (sessionId: string) => boolean;
  readonly now: () => number;
  readonly timeZone: string;
}

/**
 * The person's new message with a hidden note in front, which tells the model all that changed since
 * it was last told; null when there is nothing to tell. A message that is answered again gets a new
 * note in place of its old one.
 */
export async function announce(
  session: SessionRow,
  request: RequestContext,
  deps: AnnounceDeps,
): Promise<Message | null> {
  const history = await deps.repo.history(session.id);
  // The message to announce must already be the last one in the history; an empty history gives
  // undefined here and ends in null.
  const message = history.at(-1);
  if (message?.role !== "user" || message.kind !== "normal") return null;
  // The old note has to go before the comparison. Left in `known`, its state would count as
  // already told.
  const parts = withoutNote(message);
  const isRetry = parts.length < message.parts.length;
  const known = [...history.slice(0, -1), { ...message, parts }];
  // The order of the spreads matters: what the history announced wins over the snapshot. The
  // previous snapshot is the baseline where there is one, otherwise the current one.
  const prior = {
    ...snapshotFacts(request.previous ?? request.snapshot),
    ...announcedState(known),
  };
  const facts = await factsOf(session, request, deps);
  const note = await turnNote(facts, prior, known, deps.promptOverrides());
  // A retry without news still returns the message, so that the caller gets it without its old
  // note; null would leave no trace of that change.
  if (!note) return isRetry ? { ...message, parts } : null;

  const { text, state } = note;
  const told = Object.keys(state).length > 0 ? { state } : {};
  return { ...message, parts: [{ type: "context", text, ...told }, ...parts] };
}

/**
 * Only a first part that is context and has no `notice` is dropped. Otherwise the same array comes
 * back, which is why comparing lengths tells a retry.
 */
function withoutNote({ parts }: Message): Message["parts"] {
  const [first, ...rest] = parts;
  return first?.type === "context" && !first.notice ? rest : parts;
}

async function factsOf(
  session: SessionRow,
  request: RequestContext,
  deps: AnnounceDeps,
): Promise<TurnFacts> {
  const { id, mode, effort } = session;
  const { info } = request.model;
  const settings = deps.settings();
  const tools = request.tools.map(({ name }) => name);
  const { skills } = await deps.extensions(session);
  const coop = deps.roster(id);
  // Outside code mode `permissionMode` is null and `gitSnapshot` is absent. The snapshot is passed
  // as a function, so git isn't asked until that is called.
  return {
    mode,
    date: localDate(deps.now(), deps.timeZone),
    model: { ref: info.ref, name: info.displayName },
    permissionMode:
      mode === "code" ? (session.permissionMode ?? settings.permissions.defaultMode) : null,
    skills: skills.filter(({ disableModelInvocation }) => !disableModelInvocation),
    connectors: connectorsOf(tools),
    tools,
    safeguards: request.snapshot.safeguardsHash,
    research: session.overrides.research === true && settings.capabilities.webSearch.enabled,
    ...(coop && { coop }),
    ...(await mediaModels(session, tools, deps.media)),
    contextFill: deps.contextFill(id),
    ...(mode === "code" && { gitSnapshot: () => deps.folders.git(session) }),
    todos: session.todos,
    ultracode: { on: request.ultracode, limits: ULTRACODE_LIMITS },
    effort: effortGuidance(effort, info, mode, deps.effortOptions(session)),
    terminal: deps.isInTerminal(id),
  };
}

async function mediaModels(
  session: SessionRow,
  tools: readonly string[],
  media: AnnounceDeps["media"],
): Promise<Pick<TurnFacts, "imageModels" | "videoModels" | "audioModels">> {
  const makes = (tool: string) => tools.includes(tool);
  // The names stand in the same order as the variables they are unpacked into.
  const [images, videos, sounds] = ["GenerateImage", "GenerateVideo", "GenerateAudio"].map(makes);
  // Without a tool that makes media, the model lists aren't requested at all.
  if (!images && !videos && !sounds) return {};
  const { image, video, audio } = await media.modelLists(session);
  // An undefined list is left out, while an empty one is still passed on.
  return {
    ...(images && image !== undefined && { imageModels: image }),
    ...(videos && video !== undefined && { videoModels: video }),
    ...(sounds && audio !== undefined && { audioModels: audio }),
  };
}
