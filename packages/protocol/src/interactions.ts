import { z } from "zod";
import { AppTier } from "./computer.ts";
import { EditPlace } from "./messages.ts";

/** What a run waits on; a session has at most one at a time. */
export const PendingInteraction = z.object({
  /** Tells which request `payload` holds, and which answer fits. */
  kind: z.enum(["permission", "question", "elicitation"]),
  /** An answer names it as `interactionId`. */
  id: z.string(),
  payload: z.unknown(),
  /** In a shared session, the participant whom the action concerns; absent when that is the owner. */
  approver: z.string().optional(),
  /** When it resolves by itself, if the asker set a time limit. */
  expiresAt: z.number().optional(),
});
export type PendingInteraction = z.infer<typeof PendingInteraction>;

/** A tool call that waits for the person's approval. */
export const PermissionRequest = z.object({
  callId: z.string(),
  toolName: z.string(),
  input: z.unknown(),
  /** Why approval is needed, in a sentence for the person. */
  reason: z.string(),
  /** Set for a dangerous command, whose approval is never remembered. */
  warning: z.string().optional(),
  /** The rule that remembering the answer adds; empty when it can't be remembered. */
  suggestedRule: z.string(),
  /** The task of the sub-agent that asks. */
  agent: z.string().optional(),
  /** Where an edit lands; missing when the file couldn't be read in time. */
  position: EditPlace.optional(),
});
export type PermissionRequest = z.infer<typeof PermissionRequest>;

export const PermissionAnswer = z.object({
  behavior: z.enum(["allow", "deny"]),
  /** For how long calls like this one stay allowed; absent: this call only. */
  remember: z.enum(["session", "project", "always"]).optional(),
  /** Told to the model with a refusal. */
  message: z.string().max(2000).optional(),
  /** How the session goes on after an approved plan. */
  mode: z.enum(["auto", "default", "acceptEdits"]).optional(),
  /** The folder to which the session moves. */
  path: z.string().max(4096).optional(),
  /** What another computer than the one of this window is to allow; its desktop app applies it. */
  computer: z
    .object({
      grants: z
        .array(z.object({ id: z.string().max(500), tier: AppTier }))
        .max(20)
        .optional(),
      always: z.boolean(),
    })
    .optional(),
});
export type PermissionAnswer = z.infer<typeof PermissionAnswer>;

export const Question = z.object({
  /** Also the key of its answer. */
  question: z.string().min(1).max(500),
  header: z.string().max(24),
  options: z
    .array(z.object({ label: z.string().min(1).max(80), description: z.string().max(300) }))
    .min(2)
    .max(4),
  multiSelect: z.boolean(),
});
export type Question = z.infer<typeof Question>;

export const QuestionRequest = z.object({
  callId: z.string(),
  questions: z.array(Question).min(1).max(4),
});
export type QuestionRequest = z.infer<typeof QuestionRequest>;

/** The answers by question; a missing or blank one counts as skipped. */
export const QuestionAnswer = z.object({
  answers: z.record(z.string(), z.string().max(4000)),
});
export type QuestionAnswer = z.infer<typeof QuestionAnswer>;

/** A connector's request for input: a form to fill, or an address to open. */
export const ElicitationRequest = z.object({
  callId: z.string().optional(),
  server: z.string(),
  message: z.string(),
  /** The JSON Schema of the form: an object of flat fields. */
  requestedSchema: z.record(z.string(), z.unknown()).optional(),
  url: z.string().optional(),
});
export type ElicitationRequest = z.infer<typeof ElicitationRequest>;

export const ElicitationAnswer = z.object({
  action: z.enum(["accept", "decline", "cancel"]),
  content: z
    .record(z.string(), z.union([z.string(), z.number(), z.boolean(), z.array(z.string())]))
    .optional(),
});
export type ElicitationAnswer = z.infer<typeof ElicitationAnswer>;

/** The first that fits: what has a `behavior` answers a permission request, whatever else it holds. */
export const InteractionAnswer = z.union([PermissionAnswer, QuestionAnswer, ElicitationAnswer]);
export type InteractionAnswer = z.infer<typeof InteractionAnswer>;

export const ChangeRow = z.object({
  /** A `hunk` stands for unchanged lines that were left out. */
  kind: z.enum(["context", "add", "remove", "hunk"]),
  text: z.string(),
  /** In the new file, or in the old one for a removed line. */
  line: z.number().optional(),
  /** Where an unchanged line stood in the old file. */
  oldLine: z.number().optional(),
});
export type ChangeRow = z.infer<typeof ChangeRow>;

/** A file with a change in its place; without rows unless it is `ready` or `new`. */
export const ChangePreview = z.object({
  state: z.enum(["ready", "new", "binary", "tooLarge", "unreadable", "stale", "missing"]),
  rows: z.array(ChangeRow),
});
export type ChangePreview = z.infer<typeof ChangePreview>;
