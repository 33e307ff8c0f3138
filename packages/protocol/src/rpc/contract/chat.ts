import { z } from "zod";
import { ContextUsage, SessionSnapshot, SessionUsage } from "../../domain.ts";
import { ChangePreview, InteractionAnswer } from "../../interactions.ts";
import { Part } from "../../messages.ts";
import { Ok, type Procedures } from "../contract-frame.ts";

const InSession = z.object({ sessionId: z.string() });
const AtMessage = InSession.extend({ messageId: z.string() });
const QueuedMessage = InSession.extend({ id: z.string() });
const MessageParts = z.array(Part).min(1);
/** In a shared session, the model that should answer the message. */
const AnswerWith = z.string().max(300);

/** What happens inside a conversation. */
export const chatProcedures = {
  "chat.send": {
    input: InSession.extend({
      /** Absent: after the session's head. Null: as a new first message. */
      parentId: z.string().nullable().optional(),
      parts: MessageParts,
      answerWith: AnswerWith.optional(),
      /** Sent again, it gives back the same message instead of a second one. */
      clientMutationId: z.guid().optional(),
    }),
    output: z.object({ userMessageId: z.string() }),
  },
  "chat.stop": { input: InSession, output: Ok },
  /** Hands in a message during a run; without a run it is sent, and `queued` is false. */
  "chat.queue": {
    input: InSession.extend({
      parts: MessageParts,
      /** In a shared session: adds it to the turn that runs, also to another participant's. */
      joinTurn: z.boolean().optional(),
      answerWith: AnswerWith.optional(),
    }),
    output: z.object({ id: z.string(), queued: z.boolean() }),
  },
  /** Asks another model to answer the same question, beside the reply that is there. */
  "chat.secondOpinion": {
    input: AtMessage.extend({ model: z.string().min(1).max(300) }),
    output: Ok,
  },
  "chat.react": {
    input: AtMessage.extend({ emoji: z.string().min(1).max(16), on: z.boolean() }),
    output: Ok,
  },
  /** Takes a waiting message back; no parts when the agent has picked it up already. */
  "chat.unqueue": { input: QueuedMessage, output: z.object({ parts: z.array(Part) }) },
  "chat.sendNow": { input: QueuedMessage, output: Ok },
  "chat.retry": { input: AtMessage, output: Ok },
  /** Resumes a reply that a restart of the backend cut off. */
  "chat.continue": { input: InSession, output: Ok },
  "chat.edit": {
    input: AtMessage.extend({ parts: MessageParts }),
    output: z.object({ userMessageId: z.string() }),
  },
  "chat.switchBranch": { input: AtMessage, output: SessionSnapshot },
  "chat.compact": { input: InSession.extend({ focus: z.string().optional() }), output: Ok },
  "chat.goal": {
    input: InSession.extend({ goal: z.string().trim().min(1).max(4_000).nullable() }),
    output: Ok,
  },
  "chat.contextBreakdown": {
    input: InSession,
    output: z.object({ context: ContextUsage.nullable(), usage: SessionUsage }),
  },
  "chat.respond": {
    input: InSession.extend({ interactionId: z.string(), answer: InteractionAnswer }),
    output: Ok,
  },
  /** The file of the open permission card as it would look after the change. */
  "chat.changePreview": {
    input: InSession.extend({ interactionId: z.string() }),
    output: ChangePreview,
  },
  /** The file's present content with an earlier edit of the session in place. */
  "chat.editPreview": {
    input: InSession.extend({ callId: z.string() }),
    output: ChangePreview,
  },
} satisfies Procedures;
