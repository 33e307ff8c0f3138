import { requireSession } from "../../agent/chat/require-session.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import { WorkspaceError } from "../../workspaces/workspace-error.ts";
import { sendWorkspaces } from "../clients/send-workspaces.ts";
import type { Services } from "../services.ts";
import { announceSession } from "../sessions/announce-session.ts";
import { openFolder } from "./session-folder.ts";

/** Gives chats that need a folder one of their own, once each. */
export class ChatSandboxes {
  readonly #services: Services;
  /** By session: calls that come while the folder is being made share it. */
  readonly #making = new Map<string, Promise<Workspace>>();

  constructor(services: Services) {
    this.#services = services;
  }

  readonly available = ({ userId }: SessionRow): boolean =>
    userId !== null && this.#services.workspaces.chatSandboxes;

  readonly open = ({ id }: SessionRow): Promise<Workspace> => {
    const making = this.#making.get(id) ?? this.#make(id).finally(() => this.#making.delete(id));
    this.#making.set(id, making);
    return making;
  };

  async #make(sessionId: string): Promise<Workspace> {
    const { sessions, workspaces } = this.#services;
    // The caller's row may be from before the chat got its folder.
    const session = await requireSession(sessions, sessionId);
    const folder = await openFolder(this.#services, session);
    if (folder) return folder;
    const { userId, temporary } = session;
    if (userId === null) throw new WorkspaceError("Chats here have no sandbox.");

    const { id: workspaceId } = await workspaces.addChatSandbox(userId);
    const summary = await sessions.update(sessionId, { workspaceId });
    await sendWorkspaces(this.#services, userId);
    if (temporary === null) announceSession(this.#services, summary);
    return workspaces.open(userId, workspaceId);
  }
}
