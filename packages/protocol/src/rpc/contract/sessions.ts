import { z } from "zod";
import { SessionGroup, SessionSnapshot, SessionSummary } from "../../domain.ts";
import { McpServerName } from "../../mcp.ts";
import { Effort } from "../../models.ts";
import { Mode, PermissionMode } from "../../settings.ts";
import { Empty, Id, Ok, type Procedures } from "../contract-frame.ts";
import { chatProcedures } from "./chat.ts";

const GroupName = z.string().trim().min(1).max(80);
const ImageModel = z.string().max(300);

/** What both a new session and a change of one may choose. */
const sessionChoices = {
  model: z.string().optional(),
  effort: Effort.nullable().optional(),
  thinking: z.boolean().optional(),
  remoteControl: z.boolean().optional(),
  permissionMode: PermissionMode.optional(),
  connectorsOff: z.array(McpServerName).max(200).optional(),
  research: z.boolean().optional(),
};

/** Conversations: their list, their sidebar groups, and what happens inside them. */
export const sessionsProcedures = {
  "sessions.list": {
    input: z.object({
      mode: Mode.optional(),
      projectId: z.string().optional(),
      query: z.string().optional(),
      archived: z.enum(["active", "archived", "all"]).default("active"),
      limit: z.int().positive().max(500).default(200),
    }),
    output: z.array(SessionSummary),
  },
  "sessions.create": {
    input: z.object({
      ...sessionChoices,
      mode: Mode,
      projectId: z.string().optional(),
      workspaceId: z.string().optional(),
      /** Asks for a fresh empty folder, on this computer or on an SSH host, in place of a workspace. */
      scratch: z.object({ sshHost: z.string().min(1).max(255).optional() }).optional(),
      imageModel: ImageModel.optional(),
      groupId: z.string().optional(),
      temporary: z.boolean().optional(),
    }),
    output: SessionSummary,
  },
  /** Writes only the fields that are present. */
  "sessions.update": {
    input: z.object({
      ...sessionChoices,
      id: z.string(),
      title: z.string().min(1).max(200).optional(),
      pinned: z.boolean().optional(),
      projectId: z.string().nullable().optional(),
      /** Null returns to the person's default. */
      imageModel: ImageModel.nullable().optional(),
      groupId: z.string().nullable().optional(),
      archived: z.boolean().optional(),
      unread: z.boolean().optional(),
    }),
    output: SessionSummary,
  },
  /** Continues a session in another folder; `pending` while it waits for a running reply. */
  "sessions.move": {
    input: z.object({ id: z.string(), workspaceId: z.string() }),
    output: z.object({ pending: z.boolean() }),
  },
  "sessions.fork": { input: Id, output: SessionSummary },
  "sessions.continueInCowork": { input: Id, output: SessionSummary },
  "sessions.markSeen": { input: Id, output: Ok },
  "sessions.delete": { input: Id, output: Ok },
  "sessions.subscribe": { input: Id, output: SessionSnapshot },
  "sessions.unsubscribe": { input: Id, output: Ok },
  /** Ends the subscription and removes a temporary chat that no other window shows. */
  "sessions.leave": { input: Id, output: z.object({ deleted: z.boolean() }) },
  /** Makes a temporary chat an ordinary one. */
  "sessions.keep": { input: Id, output: SessionSummary },

  "groups.list": { input: Empty, output: z.array(SessionGroup) },
  "groups.create": { input: z.object({ name: GroupName }), output: SessionGroup },
  "groups.update": {
    input: z.object({
      id: z.string(),
      name: GroupName.optional(),
      collapsed: z.boolean().optional(),
    }),
    output: SessionGroup,
  },
  "groups.delete": { input: Id, output: Ok },

  ...chatProcedures,

  /** The person's messages whose turns changed files, with the paths. */
  "checkpoints.list": {
    input: z.object({ sessionId: z.string() }),
    output: z.array(z.object({ messageId: z.string(), paths: z.array(z.string()) })),
  },
  "checkpoints.rewind": {
    input: z.object({
      sessionId: z.string(),
      messageId: z.string(),
      files: z.boolean(),
      conversation: z.boolean(),
    }),
    output: z.object({ restored: z.array(z.string()), snapshot: SessionSnapshot }),
  },

  "sideChats.start": {
    input: z.object({ sessionId: z.string(), question: z.string().max(100_000).optional() }),
    output: SessionSummary,
  },
  "sideChats.list": {
    input: z.object({ sessionId: z.string() }),
    output: z.array(SessionSummary),
  },

  /** What the composer offers after a slash besides its built-in commands. */
  "slash.list": {
    input: z.object({ workspaceId: z.string().optional() }),
    output: z.array(
      z.object({
        name: z.string(),
        description: z.string(),
        kind: z.enum(["skill", "command"]),
        argumentHint: z.string().optional(),
      }),
    ),
  },
} satisfies Procedures;
