/*
 * Gathers every tool that could serve a session, then keeps those whose names its facts allow.
 * Catalog and folder are read first, since the facts are worked out from both; after that the
 * sources are asked side by side. Built-in names pass through the offer rules, connectors are
 * added without them, and a defined agent's own lists narrow the result last. For a folder that
 * can change, the tools that depend on it are wrapped so that they can be built again.
 */
import { firstOfEachName } from "../../first-of-each-name.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import { BUILTIN_TOOLS } from "../../tools/builtin-tools.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import { isMergedChat } from "../chat/session-kinds.ts";
import type { ChatServiceDeps } from "../ports.ts";
import type { SubAgents } from "../sub-agents/sub-agents.ts";
import type { FolderTools } from "./folder-tools.ts";
import { followFolder } from "./follow-folder.ts";
import { isOffered, type SessionFacts, type SessionKind } from "./offers.ts";
import type { OwnTools } from "./own-tools.ts";
import { type SessionFactsDeps, sessionFacts } from "./session-facts.ts";
import { type TailoredToolsDeps, tailoredTools } from "./tailored-tools.ts";

export interface ToolSetsDeps
  extends SessionFactsDeps,
    TailoredToolsDeps,
    Pick<ChatServiceDeps, "extensions"> {
  readonly repo: TailoredToolsDeps["repo"] & Pick<SessionRepo, "getRow">;
  readonly ownTools: OwnTools;
  readonly folderTools: Pick<FolderTools, "in" | "inTemporaryChat" | "onFirstUse">;
  readonly subAgents: Pick<SubAgents, "definedAgent">;
  /** Whether a chat works in the folder that was made for it, or in none yet. */
  readonly inSandbox: (session: SessionRow) => Promise<boolean>;
}

/** Gathers the tools that a session's model is offered; `offers.ts` says which those are. */
export class ToolSets {
  readonly #deps: ToolSetsDeps;

  constructor(deps: ToolSetsDeps) {
    this.#deps = deps;
  }

  readonly toolsFor = async (session: SessionRow): Promise<AgentTool[]> => {
    const { extensions, toolServices, subAgents, ownTools, repo } = this.#deps;
    const catalog = await extensions(session);
    const folder = await toolServices.workspace(session);
    const facts = await sessionFacts(this.#deps, session, folder, catalog);
    const isChild = facts.kind === "child";
    // Takes the row and the folder as arguments so that it can run a second time after a move.
    // Facts and catalog stay those of the first lookup.
    const toolsIn = async (row: SessionRow, place: Workspace | null) => [
      ...(await this.#folderTools(row, place, facts.kind)),
      ...tailoredTools(this.#deps, facts, place, catalog),
    ];
    // Sub-agents and shared sessions skip the memory service entirely, so the person's memory
    // isn't even read for them.
    const [ownToFolder, memoryTools, connectorTools, agent] = await Promise.all([
      toolsIn(session, folder),
      isChild || facts.shared ? [] : toolServices.memoryTools(session),
      this.#connectorTools(session, facts),
      subAgents.definedAgent(session),
    ]);
    // The callback gets the moved row and looks up its workspace anew; reusing `folder` would
    // rebuild the tools for the old place.
    const folderTools = facts.canMove
      ? followFolder(ownToFolder, session, repo, async (moved) =>
          toolsIn(moved, await toolServices.workspace(moved)),
        )
      : ownToFolder;
    const known = [...folderTools, ...(isChild ? ownTools.child : ownTools.main), ...memoryTools];
    // A name counts only when it is both offered and made: an offered name without a tool is
    // simply absent, and a tool without an offer is dropped. The order is that of `known`.
    const offered = new Set<string>(BUILTIN_TOOLS.filter((name) => isOffered(name, facts)));
    const tools = [
      ...known.filter(({ name }) => offered.has(name)),
      // Connectors of different people can agree in a name, and model services refuse it twice.
      ...firstOfEachName(connectorTools),
    ];
    if (!agent) return tools;
    const { tools: allowed, disallowedTools } = agent;
    // This covers connectors as well. An agent without a list of allowed tools keeps them all,
    // while a disallowed name goes even if it is also allowed: allowing Read and Bash but
    // disallowing Bash leaves Read.
    return tools.filter(
      ({ name }) => (allowed?.includes(name) ?? true) && !disallowedTools.includes(name),
    );
  };

  /**
   * Picks the file and command tools by where the session works. A plain chat has them only in its
   * sandbox, and a folder passed along with it makes no difference, so that check must stay first.
   */
  async #folderTools(
    session: SessionRow,
    folder: Workspace | null,
    kind: SessionKind,
  ): Promise<readonly AgentTool[]> {
    const { folderTools, inSandbox } = this.#deps;
    if (kind === "plain") {
      return (await inSandbox(session)) ? folderTools.inTemporaryChat(session) : [];
    }
    if (folder) return folderTools.in(folder, session);
    // A merged chat with no workspace yet gets tools for a folder that is still to come; other
    // sessions without a folder get none.
    return isMergedChat(session) && !session.workspaceId ? folderTools.onFirstUse(session) : [];
  }

  /** In a shared session, the connectors of whoever acts. */
  async #connectorTools(session: SessionRow, { shared }: SessionFacts): Promise<AgentTool[]> {
    const { toolServices, coopTurns } = this.#deps;
    // Null or undefined means that the session is not shared or that nobody acts, and both are
    // treated like the host: the connectors of the session's own user.
    const acting = shared ? coopTurns.actingIn(session)?.participant : null;
    if (!acting || acting.role === "host") {
      return toolServices.mcpTools(session, { owner: session.userId });
    }
    const isPeer = acting.kind === "peer";
    const bringsOwn = acting.kind === "account" && acting.models === "own";
    // Failing to get the lent tools costs only those tools, but a failure of the connectors
    // rejects the whole list. A guest with an account and "own" models is the owner here; for all
    // other guests the owner is null.
    const [connected, lent] = await Promise.all([
      toolServices.mcpTools(session, { owner: bringsOwn ? acting.userId : null, peer: isPeer }),
      isPeer ? toolServices.lentTools(acting).catch(() => []) : [],
    ]);
    return [...connected, ...lent];
  }
}
