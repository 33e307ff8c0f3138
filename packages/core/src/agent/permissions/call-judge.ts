import type { CoopSettings } from "@velmora/protocol/coop";
import type { PermissionMode } from "@velmora/protocol/settings";
import { credentialPath } from "../../permissions/credential-path.ts";
import { decide } from "../../permissions/decide.ts";
import { outsideRoots } from "../../permissions/outside-roots.ts";
import type {
  JudgedCall,
  PermissionContext,
  PermissionDecision,
} from "../../permissions/permission-decision.ts";
import { callPath } from "../../permissions/permission-rule.ts";
import { SANDBOX_CODE_TOOLS, SANDBOX_TOOLS } from "../../permissions/sandbox-decide.ts";
import { withoutDenied } from "../../permissions/search-exclusions.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { isTemporary } from "../../sessions/temporary.ts";
import { shellPlace } from "../../tools/code/shell-places.ts";
import { requireSession } from "../chat/require-session.ts";
import { askerOf, isMergedChat } from "../chat/session-kinds.ts";
import { isSideChat } from "../chat/side-chat.ts";
import type { CoopTurns } from "../people/coop-turns.ts";
import type { TurnActor } from "../people/turn-actor.ts";
import type { AuthorizeRequest, CoopPort } from "../ports.ts";
import type { ToolServices } from "../tool-services.ts";
import { behindLink } from "./behind-link.ts";
import { cleansElsewhere } from "./cleans-elsewhere.ts";
import { pushesToFolder } from "./pushes-to-folder.ts";
import { sandboxDecision } from "./sandbox-decision.ts";
import type { ScreenAccess } from "./screen-access.ts";
import { ruleKey, type SessionRules } from "./session-rules.ts";
import { writesElsewhere } from "./writes-elsewhere.ts";

export interface CallJudgesDeps
  extends Pick<ToolServices, "chatSandbox" | "permissionContext" | "reach" | "workspace"> {
  readonly repo: Pick<SessionRepo, "getRow">;
  readonly coop: Pick<CoopPort, "rootOf" | "settings">;
  readonly coopTurns: Pick<CoopTurns, "actingIn" | "hostParticipantId" | "isGuestTurn">;
  readonly rules: SessionRules;
  readonly screen: Pick<ScreenAccess, "seenBy">;
  /** Whether a chat works in the folder that was made for it, or in none yet. */
  readonly inSandbox: (session: SessionRow) => Promise<boolean>;
}

/** What one call of a turn is judged by, and for whom. */
export interface Judge {
  readonly session: SessionRow;
  /** The session in which the person is asked. */
  readonly asker: string;
  readonly actor: TurnActor | undefined;
  readonly isGuest: boolean;
  readonly isShared: boolean;
  /** The participant who answers for a shared session. */
  readonly host: string | null;
  /** Keeps the approvals of this turn's person. */
  readonly ruleKey: string;
  /** Without what was allowed in the session. */
  readonly context: PermissionContext;
  /** With what was allowed in the session and counts for this call. */
  contextOf(call: JudgedCall): PermissionContext;
  decide(call: JudgedCall): Promise<PermissionDecision>;
  /** An allowed call, kept from showing what lies in its folder and may not be read. */
  withoutDenied(call: JudgedCall): Promise<JudgedCall>;
  /** Whether the call names a path outside of the workspace that holds no credentials. */
  looksOutside(call: JudgedCall): boolean;
}

/** Gathers the rules, mode and surroundings by which calls are judged. */
export class CallJudges {
  readonly #deps: CallJudgesDeps;

  constructor(deps: CallJudgesDeps) {
    this.#deps = deps;
  }

  async judgeFor({ session: known, call, tool, offered }: AuthorizeRequest): Promise<Judge> {
    const { repo, coopTurns, rules, permissionContext, screen } = this.#deps;
    // The person may have changed its mode since the turn began.
    const session = await requireSession(repo, known.id);
    const main =
      isSideChat(session) && session.parentSessionId !== null
        ? await repo.getRow(session.parentSessionId)
        : undefined;
    const standing = await permissionContext(main ?? session);
    const actor = coopTurns.actingIn(session);
    const isGuest = coopTurns.isGuestTurn(session);
    const isShared = actor?.shared === true;
    const asker = askerOf(session);

    const mode = isGuest ? guestMode(standing.mode, this.#guestActions(session)) : standing.mode;
    const shellCwd = call.name === "Bash" ? await this.#shellCwd(session) : undefined;
    const context: PermissionContext = {
      ...standing,
      mode,
      // What the host may do, a guest may not.
      rules: isGuest ? { ...standing.rules, allow: [] } : standing.rules,
      ...(shellCwd !== undefined && { shellCwd }),
      isReadOnly: (name) => (name === tool.name && tool.readOnly) || standing.isReadOnly(name),
      offers: (name) => offered.has(name),
      ...(tool.connector !== undefined && { connector: tool.connector }),
      ...(isGuest && { guest: true }),
      screen: await screen.seenBy(session, mode, call.name),
    };

    const keys = [ruleKey(asker, actor), ...(main ? [ruleKey(main.id, actor)] : [])];
    const isCredential = (judged: JudgedCall) => {
      const path = outsidePath(judged, context);
      return path !== undefined && credentialPath(path) !== undefined;
    };
    const contextOf = (judged: JudgedCall): PermissionContext => {
      const remembered = keys.flatMap((key) => rules.remembered(key));
      const looks = isCredential(judged) ? [] : keys.flatMap((key) => rules.looks(key));
      const allow = [...context.rules.allow, ...remembered, ...looks];
      return { ...context, rules: { ...context.rules, allow } };
    };
    return {
      ...{ session, asker, actor, isGuest, isShared, context, contextOf },
      host: isShared ? await coopTurns.hostParticipantId(session.id) : null,
      ruleKey: ruleKey(asker, actor),
      decide: async (judged) => {
        if (await this.#isSandboxed(session, judged.name)) {
          return sandboxDecision(session, judged, this.#deps);
        }
        const decision = decide(judged, contextOf(judged));
        if (decision.behavior !== "allow") return decision;
        const linked = await behindLink(session, judged, context, this.#deps);
        if (linked) return decide(linked, contextOf(linked));
        const elsewhere =
          (await writesElsewhere(session, judged, decision, context, this.#deps)) ??
          (await pushesToFolder(session, judged, decision, context, this.#deps));
        if (elsewhere) {
          const isAuto = context.mode === "auto" || context.mode === "planAuto";
          const reason = `This command ${elsewhere}.`;
          return { behavior: isAuto ? "review" : "ask", reason };
        }
        return (await cleansElsewhere(session, judged, decision, context, this.#deps))
          ? { behavior: "review", reason: "This command deletes files behind a link." }
          : decision;
      },
      withoutDenied: async (judged) => {
        const isFree = judged.name !== "Grep" || context.rules.deny.length === 0;
        if (isFree || (await this.#isSandboxed(session, judged.name))) return judged;
        const linked = await behindLink(session, judged, context, this.#deps);
        const folder = callPath(linked ?? judged, context) ?? context.cwd;
        return withoutDenied(judged, folder, context);
      },
      looksOutside: (judged) => outsidePath(judged, context) !== undefined && !isCredential(judged),
    };
  }

  async #isSandboxed(session: SessionRow, toolName: string): Promise<boolean> {
    if (session.mode === "chat" && isTemporary(session)) return SANDBOX_TOOLS.has(toolName);
    if (!SANDBOX_CODE_TOOLS.has(toolName) || !isMergedChat(session)) return false;
    // A task may begin without a folder too, and then there are no rules or modes to judge it by.
    return (
      session.workspaceId === null || (session.mode === "chat" && this.#deps.inSandbox(session))
    );
  }

  async #shellCwd(session: SessionRow): Promise<string | null | undefined> {
    const folder = await this.#deps.workspace(session);
    if (!folder) return undefined;
    const shellId = await folder.shellFor(session.id).catch(() => null);
    return shellId === null ? null : shellPlace(folder, shellId);
  }

  #guestActions(session: SessionRow): CoopSettings["guestActions"] {
    const { coop } = this.#deps;
    try {
      return coop.settings(coop.rootOf(session.id)).guestActions;
    } catch {
      return undefined;
    }
  }
}

/** Connectors name paths of their own, which aren't the workspace's. */
const outsidePath = (call: JudgedCall, context: PermissionContext) =>
  call.name.startsWith("mcp__") ? undefined : outsideRoots(call, context);

/** From the strictest to the freest. */
const STRICTNESS: readonly PermissionMode[] = [
  ...(["plan", "planAuto", "default", "acceptEdits", "auto", "bypassPermissions"] as const),
];

/** The mode of a guest's turn: never freer than the host lets guests be. */
export function guestMode(
  hostMode: PermissionMode,
  actions: CoopSettings["guestActions"] = "ask",
): PermissionMode {
  if (hostMode === "plan" || hostMode === "planAuto") return hostMode;
  if (actions === "auto") return "auto";
  const isStricter = STRICTNESS.indexOf(hostMode) <= STRICTNESS.indexOf("acceptEdits");
  return isStricter ? hostMode : "acceptEdits";
}
