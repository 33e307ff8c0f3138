import type { ChangePreview } from "@velmora/protocol/interactions";
import type { EditPlace } from "@velmora/protocol/messages";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import {
  CHANGE_TOOLS,
  changePreview,
  editedPreview,
  editPosition,
} from "../../tools/code/change-preview.ts";
import { unlessAborted } from "../../unless-aborted.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import { requireSession } from "../chat/require-session.ts";
import type { InteractionBroker } from "../people/interactions.ts";
import type { ToolServices } from "../tool-services.ts";

/** The longest that a card waits for the place of its edit. */
const POSITION_WAIT_MS = 2_000;

const UNREADABLE: ChangePreview = { state: "unreadable", rows: [] };

export interface ChangePreviewsDeps extends Pick<ToolServices, "workspace"> {
  readonly repo: Pick<SessionRepo, "getRow" | "history">;
  readonly interactions: Pick<InteractionBroker, "payloadOf">;
}

/** Shows people what edits change in the files as they are now. */
export class ChangePreviews {
  readonly #deps: ChangePreviewsDeps;

  constructor(deps: ChangePreviewsDeps) {
    this.#deps = deps;
  }

  /** Where an edit would land; null when that can't be said soon. */
  async editPosition(
    session: SessionRow,
    input: unknown,
    signal: AbortSignal,
  ): Promise<EditPlace | null> {
    const inTime = AbortSignal.any([signal, AbortSignal.timeout(POSITION_WAIT_MS)]);
    const find = async () => {
      const folder = await this.#deps.workspace(session);
      return folder ? editPosition(folder.runner, input, inTime) : undefined;
    };
    const place = await unlessAborted(find(), inTime).catch(() => undefined);
    return place ?? null;
  }

  /** What the call of an open card would change; null when nothing waits under this id. */
  async changePreview(sessionId: string, interactionId: string): Promise<ChangePreview | null> {
    const card = this.#deps.interactions.payloadOf(sessionId, interactionId);
    if (!card || !("toolName" in card)) return null;
    const call = { name: card.toolName, input: card.input };
    if (!CHANGE_TOOLS.includes(call.name)) return UNREADABLE;
    const folder = await this.#folderOf(sessionId);
    return folder ? changePreview(folder.runner, call) : UNREADABLE;
  }

  /** What an edit of the conversation changed; null when it made no such edit. */
  async editPreview(sessionId: string, callId: string): Promise<ChangePreview | null> {
    const parts = (await this.#deps.repo.history(sessionId)).flatMap(({ parts }) => parts);
    const call = parts.find((part) => part.type === "tool_call" && part.id === callId);
    const result = parts.find((part) => part.type === "tool_result" && part.callId === callId);
    const isEdit = call?.type === "tool_call" && call.name === "Edit";
    if (!isEdit || result?.type !== "tool_result" || result.isError) return null;
    const folder = await this.#folderOf(sessionId);
    return folder ? editedPreview(folder.runner, call.input, result.edit) : UNREADABLE;
  }

  async #folderOf(sessionId: string): Promise<Workspace | null> {
    const session = await requireSession(this.#deps.repo, sessionId);
    return this.#deps.workspace(session).catch(() => null);
  }
}
