import type { SessionStatus, SessionSummary, TemporaryMode, Todo } from "@velmora/protocol/domain";
import type { PendingInteraction } from "@velmora/protocol/interactions";
import type { Effort } from "@velmora/protocol/models";
import type { Mode, PermissionMode } from "@velmora/protocol/settings";
import type { Fields } from "../store/record-table.ts";

/** A co-op participant's parallel track, which works in a worktree of its own. */
export interface CoopTrack {
  participantId: string;
  branch: string;
  path: string;
  workspaceId: string;
  base: string;
  state: string;
  createdAt: number;
}

/** What is set for one session only. A type, not an interface: it then also passes as a plain record. */
export type SessionOverrides = {
  /** The model may think, unless this is false. */
  thinking?: boolean;
  /** The person's other devices may reach the session, unless this is false. */
  remoteControl?: boolean;
  /** The sign-in that started the session. */
  originClient?: string;
  research?: boolean;
  goal?: string;
  imageModel?: string;
  connectorsOff?: string[];
  /** The change tools ask the model for a reason. */
  explainChanges?: boolean;
  /** The defined agent that a sub-agent's session runs. */
  agent?: string;
  /** The co-op participant whose turn a sub-agent or track works for. */
  coopActor?: string;
  coopTrack?: CoopTrack;
  sideChat?: boolean;
};

/** A stored session. */
export interface SessionRow {
  id: string;
  userId: string | null;
  mode: Mode;
  title: string;
  projectId: string | null;
  workspaceId: string | null;
  /** Set on sub-agents, side chats and co-op tracks. */
  parentSessionId: string | null;
  model: string | null;
  effort: Effort | null;
  permissionMode: PermissionMode | null;
  overrides: SessionOverrides;
  /** The end of the active branch. */
  headMessageId: string | null;
  status: SessionStatus;
  pending: PendingInteraction | null;
  todos: Todo[];
  /** The blobs of the frozen system prompt and tool list. */
  systemSnapshot: string | null;
  toolsSnapshot: string | null;
  /** The number of the last run event. */
  seq: number;
  pinnedAt: number | null;
  finishedUnseenAt: number | null;
  groupId: string | null;
  archivedAt: number | null;
  temporary: TemporaryMode | null;
  createdAt: number;
  /** The last activity, which orders the recent conversations. */
  updatedAt: number;
}

export const sessionFields: Fields<SessionRow> = {
  id: "value",
  userId: "value",
  mode: "value",
  title: "value",
  projectId: "value",
  workspaceId: "value",
  parentSessionId: "value",
  model: "value",
  effort: "value",
  permissionMode: "value",
  overrides: "json",
  headMessageId: "value",
  status: "value",
  pending: "json",
  todos: "json",
  systemSnapshot: "value",
  toolsSnapshot: "value",
  seq: "value",
  pinnedAt: "value",
  finishedUnseenAt: "value",
  groupId: "value",
  archivedAt: "value",
  temporary: "value",
  createdAt: "value",
  updatedAt: "value",
};

export function toSummary(row: SessionRow): SessionSummary {
  const { overrides } = row;
  const off: unknown = overrides.connectorsOff;
  return {
    id: row.id,
    mode: row.mode,
    workspaceId: row.workspaceId,
    permissionMode: row.permissionMode,
    title: row.title,
    projectId: row.projectId,
    model: row.model,
    effort: row.effort,
    thinking: overrides.thinking !== false,
    remoteControl: overrides.remoteControl !== false,
    connectorsOff: Array.isArray(off) ? off.filter((name) => typeof name === "string") : [],
    research: overrides.research === true,
    ...(typeof overrides.goal === "string" && overrides.goal ? { goal: overrides.goal } : {}),
    ...(typeof overrides.imageModel === "string" ? { imageModel: overrides.imageModel } : {}),
    status: row.status,
    finishedUnseen: row.finishedUnseenAt !== null,
    groupId: row.groupId,
    archivedAt: row.archivedAt,
    temporary: row.temporary,
    pinnedAt: row.pinnedAt,
    createdAt: row.createdAt,
    updatedAt: row.updatedAt,
  };
}
