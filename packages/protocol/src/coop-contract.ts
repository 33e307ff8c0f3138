import { z } from "zod";
import { CoopSettings, CoopState, CoopTrack, ModelsChoice, Participant } from "./coop.ts";
import { ContextUsage, RunEvent, SessionSnapshot, SessionUsage, TaskOutput } from "./domain.ts";
import { ChangePreview, InteractionAnswer } from "./interactions.ts";
import { Part } from "./messages.ts";
import { Empty, type Events, Id, Ok, type Procedures } from "./rpc/contract-frame.ts";
import { Mode } from "./settings.ts";
import { WorkspaceDiff } from "./workspace-view.ts";
import { ArtifactSummary } from "./workspaces.ts";

/** With it a guest comes back after the invite has lapsed: 32 random bytes in base64url. */
const MemberSecret = z.string().regex(/^[A-Za-z0-9_-]{43}$/);

/** How a guest introduces itself, first of all on every connection. */
export const CoopHello = z.object({
  name: z.string().min(1).max(80),
  /** A small picture as a data URL. */
  avatar: z
    .string()
    .max(90_000)
    .regex(/^data:image\/(png|jpeg|webp|gif);base64,[A-Za-z0-9+/]+=*$/)
    .nullable(),
  models: ModelsChoice,
  /** The guest's own model, as their own computer names it. */
  model: z.string().max(300).nullable(),
  version: z.string().max(40),
});
export type CoopHello = z.infer<typeof CoopHello>;

export const CoopWelcome = z.object({
  /** False: the guest waits for the event `admitted` or `gone`. */
  admitted: z.boolean(),
  participantId: z.string(),
  hostName: z.string(),
  sessionId: z.string(),
  title: z.string(),
  mode: Mode,
  /** What both sides show to compare. */
  fingerprint: z.array(z.string()).length(4),
  memberSecret: MemberSecret.optional(),
});
export type CoopWelcome = z.infer<typeof CoopWelcome>;

const ChildSession = z.object({ sessionId: z.string().min(1).max(200) });
const MessageRef = z.object({ messageId: z.string() });
const SentParts = z.array(Part).min(1);
const AnswerWith = z.string().max(300).optional();

/**
 * What a guest on another computer can call on the host. The link serves one shared session, so no
 * input names it; a `sessionId` is that of a sub-agent or track inside it.
 */
export const CoopContract = {
  procedures: {
    "coop.hello": { input: CoopHello, output: CoopWelcome },
    /** Null once the session is no longer shared. */
    "coop.state": { input: Empty, output: CoopState.nullable() },
    "coop.subscribe": { input: Empty, output: SessionSnapshot },
    "coop.unsubscribe": { input: Empty, output: Ok },
    "coop.subscribeChild": { input: ChildSession, output: SessionSnapshot },
    "coop.unsubscribeChild": { input: ChildSession, output: Ok },
    "coop.models": {
      input: z.object({ models: ModelsChoice, model: z.string().max(300).nullable() }),
      output: CoopState,
    },
    "coop.typing": { input: Empty, output: Ok },
    "coop.leave": { input: Empty, output: Ok },
    "chat.send": {
      input: z.object({
        parentId: z.string().nullish(),
        parts: SentParts,
        answerWith: AnswerWith,
      }),
      output: z.object({ userMessageId: z.string() }),
    },
    /** Answers the held message, or with `queued` false the one that was sent at once. */
    "chat.queue": {
      input: z.object({
        parts: SentParts,
        joinTurn: z.boolean().optional(),
        answerWith: AnswerWith,
      }),
      output: z.object({ id: z.string(), queued: z.boolean() }),
    },
    "chat.secondOpinion": {
      input: MessageRef.extend({ model: z.string().min(1).max(300) }),
      output: Ok,
    },
    "chat.react": {
      input: MessageRef.extend({ emoji: z.string().min(1).max(16), on: z.boolean() }),
      output: Ok,
    },
    "coop.navigate": { input: z.object({ on: z.boolean() }), output: CoopState },
    "coop.track": { input: z.object({ task: z.string().min(1).max(20_000) }), output: CoopTrack },
    "coop.tracks": { input: Empty, output: z.array(CoopTrack) },
    "coop.trackDiff": { input: z.object({ trackId: z.string() }), output: WorkspaceDiff },
    /** No parts: the agent has already picked the message up. */
    "chat.unqueue": { input: Id, output: z.object({ parts: z.array(Part) }) },
    "chat.sendNow": { input: Id, output: Ok },
    "chat.stop": { input: Empty, output: Ok },
    "chat.retry": { input: MessageRef, output: Ok },
    "chat.continue": { input: Empty, output: Ok },
    "chat.edit": {
      input: MessageRef.extend({ parts: SentParts }),
      output: z.object({ userMessageId: z.string() }),
    },
    "chat.respond": {
      input: z.object({ interactionId: z.string(), answer: InteractionAnswer }),
      output: Ok,
    },
    "chat.contextBreakdown": {
      input: Empty,
      output: z.object({ context: ContextUsage.nullable(), usage: SessionUsage }),
    },
    "chat.changePreview": {
      input: z.object({ interactionId: z.string() }),
      output: ChangePreview,
    },
    "chat.editPreview": { input: z.object({ callId: z.string() }), output: ChangePreview },
    /** Only the session's own changes, never the rest of the folder. */
    "session.diff": {
      input: z.object({ path: z.string().max(4096).optional() }),
      output: WorkspaceDiff,
    },
    "artifacts.list": { input: Empty, output: z.array(ArtifactSummary) },
    "tasks.output": {
      input: z.object({ taskId: z.string().min(1).max(200), since: z.int().min(0) }),
      output: TaskOutput,
    },
    "blob.get": {
      input: z.object({ sha256: z.string().regex(/^[0-9a-f]{64}$/) }),
      output: z.object({ mime: z.string(), dataBase64: z.string() }),
    },
    "files.upload": {
      input: z.object({
        name: z.string().min(1).max(255),
        mime: z.string().min(1).max(200),
        dataBase64: z.string().max(46_000_000),
      }),
      output: z.object({
        id: z.string(),
        name: z.string(),
        mime: z.string(),
        size: z.number(),
        blob: z.string(),
        kind: z.string(),
        tokens: z.number().nullable(),
        createdAt: z.number(),
      }),
    },
  } satisfies Procedures,
  events: {
    "session.event": z.object({ seq: z.int().min(0), event: RunEvent }),
    "child.event": z.object({ sessionId: z.string(), seq: z.int().min(0), event: RunEvent }),
    admitted: z.object({ participantId: z.string(), memberSecret: MemberSecret.optional() }),
    gone: z.object({
      reason: z.enum(["declined", "removed", "ended"]),
      /** Whether the guest may keep the conversation. */
      copy: z.boolean(),
    }),
    "session.changed": z.object({
      title: z.string(),
      mode: Mode,
      settings: CoopSettings,
      participants: z.array(Participant),
    }),
  } satisfies Events,
};
