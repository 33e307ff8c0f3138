/*
 * Decides whether a tool call may run, and with which input. `authorize` passes a lent call to its
 * owner; any other call is judged by the rules and the mode, then by the hooks, and, where that
 * doesn't settle it, by Auto mode's reviewer or the person. An allowed call then gets its path
 * opened and its search narrowed before the verdict goes back. Approvals are noted in the rules,
 * redirects and screen state of the session, which later calls are judged by. An error while
 * judging refuses the call.
 */
import { parseLentToolName } from "@velmora/protocol/coop";
import type { PermissionAnswer, PermissionRequest } from "@velmora/protocol/interactions";
import { isPlainObject } from "../../json-path.ts";
import { messageOf } from "../../message-of.ts";
import { outsideRoots } from "../../permissions/outside-roots.ts";
import type { JudgedCall, PermissionDecision } from "../../permissions/permission-decision.ts";
import { takesScreen } from "../../permissions/screen-use.ts";
import { suggestRule } from "../../permissions/suggest-rule.ts";
import { isSubagent } from "../chat/session-kinds.ts";
import { type InteractionBroker, STOPPED } from "../people/interactions.ts";
import type { AuthorizeRequest, HooksPort } from "../ports.ts";
import type { ToolServices } from "../tool-services.ts";
import type { AccessVerdict } from "../turn/turn-options.ts";
import type { AutoReview } from "./auto-review.ts";
import { FILE_TOOLS } from "./behind-link.ts";
import type { CallJudges, Judge } from "./call-judge.ts";
import type { ChangePreviews } from "./change-previews.ts";
import { COOP_QUESTION_TIMEOUT_MS, type LentCalls } from "./lent-calls.ts";
import type { Redirects } from "./redirects.ts";
import type { ScreenAccess } from "./screen-access.ts";
import type { SessionRules } from "./session-rules.ts";

export interface ToolAccessDeps
  extends Pick<ToolServices, "reach" | "rememberProjectRule" | "rememberRule"> {
  readonly hooks: HooksPort;
  readonly interactions: Pick<InteractionBroker, "ask">;
  readonly judges: Pick<CallJudges, "judgeFor">;
  readonly lentCalls: Pick<LentCalls, "askOwner">;
  readonly reviews: Pick<AutoReview, "review" | "personApproved">;
  readonly previews: Pick<ChangePreviews, "editPosition">;
  /**
   * The judges need the same `rules` and `screen` objects, or an approval noted here would not
   * reach them for the next call.
   */
  readonly rules: SessionRules;
  readonly redirects: Redirects;
  readonly screen: ScreenAccess;
}

/** They only look, so that one allowed look opens the folder to the next. */
const LOOKS: ReadonlySet<string> = new Set(["Read", "Glob", "Grep"]);

/** A call on its way to the person: what is known of it by then. */
interface Asked {
  readonly request: AuthorizeRequest;
  readonly judge: Judge;
  /** With the input that a hook gave it, if one did. */
  readonly call: JudgedCall;
  /**
   * Its warning, if there is one, goes on the card and keeps the approval from being remembered.
   */
  readonly decision: PermissionDecision;
  /**
   * Starts as the reason of the decision; a hook, a repeated call or the reviewer may put another
   * in its place.
   */
  readonly reason: string;
  readonly takesScreen: boolean;
  /**
   * Made before anyone is asked, so that an approval returns exactly the input that was judged and
   * shown.
   */
  readonly allowed: AccessVerdict;
}

/** Lets each tool call of a turn run, or says to its model why it may not. */
export class ToolAccess {
  readonly #deps: ToolAccessDeps;

  constructor(deps: ToolAccessDeps) {
    this.#deps = deps;
  }

  /**
   * An arrow function in a field, so that it keeps its `this` when it is taken off the object, as
   * `toolPermissions` does.
   */
  readonly authorize = async (request: AuthorizeRequest): Promise<AccessVerdict> => {
    if (parseLentToolName(request.call.name)) return this.#deps.lentCalls.askOwner(request);
    try {
      // The `await` is needed: without it a rejection would leave this method instead of reaching
      // the `catch`.
      return await this.#judged(request);
    } catch (error) {
      // Such as a folder that can't be reached, whose rules nobody knows.
      const reason = `${request.call.name} didn’t run, since nobody can tell whether it may`;
      return refuse(request.signal.aborted ? STOPPED.message : `${reason}: ${messageOf(error)}`);
    }
  };

  async #judged(request: AuthorizeRequest): Promise<AccessVerdict> {
    const judge = await this.#deps.judges.judgeFor(request);
    const verdict = await this.#decide(request, judge);
    if (!verdict.allow) return verdict;
    // Without an input from a hook, `verdict.input` is undefined and `judgedCall` falls back to
    // what the model sent.
    const call = judgedCall(request.call, verdict.input);
    // Comes after the verdict, so that a refused call never widens what the file tools can reach.
    await this.#openPath(judge, call);
    const searched = await judge.withoutDenied(call);
    // Compares identity: the same object back means that nothing had to be left out, and the
    // verdict can stay as it is.
    return searched === call ? verdict : { ...verdict, input: searched.input };
  }

  async #decide(request: AuthorizeRequest, judge: Judge): Promise<AccessVerdict> {
    const { signal } = request;
    const first = judgedCall(request.call);
    let decision = await judge.decide(first);
    // Hooks are commands with effects of their own, so a call that is already denied doesn't start
    // them.
    if (decision.behavior === "deny") return refuse(refusal(decision));

    const hooks = await this.#deps.hooks.forSession(judge.session);
    const said = await hooks.beforeTool(request.call, signal);
    // The turn may have been stopped while the hooks ran.
    if (signal.aborted) return refuse(STOPPED.message);
    if (said.block !== undefined) {
      return refuse(`A PreToolUse hook blocked this call: ${said.block}`);
    }
    const call = judgedCall(request.call, said.input);
    // The first decision was about another input. If a hook changes the path of an Edit, say, the
    // rules have to be asked again about the new path, and may now deny it.
    if (said.input) decision = await judge.decide(call);
    if (decision.behavior === "deny") return refuse(refusal(decision));

    const allowed: AccessVerdict = { allow: true, ...(said.input && { input: said.input }) };
    if (runsUnasked(decision, said.permission)) return allowed;

    const asked = {
      ...{ request, judge, call, decision, allowed, reason: decision.reason },
      takesScreen:
        takesScreen(call, judge.context) !== undefined || judge.context.screen === "whole",
    };
    // Goes to the person even in Auto mode, past the reviewer.
    if (said.permission === "ask") {
      return this.#askPerson({ ...asked, reason: "A PreToolUse hook asks for your approval." });
    }
    return decision.behavior === "review" ? this.#review(asked) : this.#askPerson(asked);
  }

  async #review(asked: Asked): Promise<AccessVerdict> {
    const { redirects, reviews, screen } = this.#deps;
    const { request, judge, call, decision, allowed } = asked;
    const { messageId, signal } = request;
    const { session } = judge;
    // Undefined means that no suggestion was made for this call. A suggestion may come without a
    // named way, so the check is against undefined and not for a falsy value.
    const declined = redirects.declinedWay(session.id, call, messageId);
    if (declined !== undefined) {
      const suggested = declined ? `: ${declined}` : ".";
      const reason = `Auto mode suggested another way${suggested} The assistant asks to do it this way instead. ${decision.reason}`;
      return this.#askPerson({ ...asked, reason });
    }
    const verdict = await reviews.review({
      ...{ judge, call, signal, reason: decision.reason },
      place: { messageId, callId: request.call.id },
    });
    switch (verdict.behavior) {
      case "allow":
        // From here on the turn's looks at the whole screen no longer count as something to be
        // judged, until `ScreenAccess` forgets it when the run ends.
        if (asked.takesScreen) screen.take(session.id);
        return allowed;
      case "deny":
        return refuse(verdict.message);
      case "redirect":
        // Noted so that the same call, made again, goes to the person at the top of this method
        // rather than back to the reviewer.
        redirects.add(session.id, call, { way: verdict.way, messageId });
        return refuse(redirectMessage(verdict.way));
      case "ask":
        return this.#askPerson({ ...asked, reason: verdict.reason });
    }
  }

  async #askPerson(asked: Asked): Promise<AccessVerdict> {
    const { interactions, previews } = this.#deps;
    const { request, judge, call, decision, reason } = asked;
    const { signal } = request;
    const { session } = judge;
    const position =
      call.name === "Edit" ? await previews.editPosition(session, call.input, signal) : null;
    const card: PermissionRequest = {
      callId: request.call.id,
      toolName: call.name,
      input: call.input,
      reason,
      ...(decision.warning !== undefined && { warning: decision.warning }),
      suggestedRule: suggestRule(call, judge.contextOf(call)),
      ...(isSubagent(session) && { agent: session.title }),
      ...(position && { position }),
    };
    // In a shared session the question goes to the host, if there is one, and runs out after a
    // time. Otherwise neither an approver nor a time limit is given.
    const answer = await interactions.ask(
      judge.asker,
      "permission",
      card,
      signal,
      STOPPED,
      judge.isShared
        ? {
            ...(judge.host !== null && { approver: judge.host }),
            timeoutMs: COOP_QUESTION_TIMEOUT_MS,
          }
        : {},
    );
    if (answer.behavior === "allow") {
      // Passes on the rule from the card, so that what is remembered is what the person saw.
      await this.#personAllowed(asked, card.suggestedRule, answer.remember);
      return asked.allowed;
    }
    return refuse(
      answer.message
        ? `The person declined and said: ${answer.message}`
        : "The person declined this action. Do not retry it unchanged; ask them or take another approach.",
    );
  }

  /** Remembers the person's approval for as long as they want; that of a dangerous command, never. */
  async #personAllowed(
    asked: Asked,
    rule: string,
    remember: PermissionAnswer["remember"],
  ): Promise<void> {
    const { reviews, screen, redirects, rules, rememberProjectRule, rememberRule } = this.#deps;
    const { judge, call, decision } = asked;
    const { session } = judge;
    reviews.personApproved(judge.asker);
    if (asked.takesScreen) screen.take(session.id);
    redirects.remove(session.id, call);
    // What stands above holds for any approval; from here on it is about rules. A call with a
    // warning leaves none, whatever the person chose, and neither does one for which no rule could
    // be suggested.
    if (decision.warning !== undefined || rule === "") return;

    if (!remember) {
      // Even a single approval opens the folder of an outside look: after `notes/a.txt`, reading
      // `notes/deep/b.txt` needs no card. It is kept apart from the remembered rules.
      if (LOOKS.has(call.name) && judge.looksOutside(call)) rules.allowLook(judge.ruleKey, rule);
      return;
    }
    // Also done for `project` and `always`, so that the rule holds at once in this session,
    // whatever becomes of the saved one.
    rules.remember(judge.ruleKey, rule);
    // A guest's approval lasts no longer than the session and never reaches the host's project or
    // user rules.
    if (judge.isGuest) return;
    if (remember === "project") await rememberProjectRule(session, rule);
    if (remember === "always" && session.userId !== null) rememberRule(session.userId, rule);
  }

  /** Lets the file tools reach the path of an allowed call. */
  async #openPath({ session, context }: Judge, call: JudgedCall): Promise<void> {
    if (!FILE_TOOLS.has(call.name)) return;
    // Only the first root counts as inside here, so a path below a further root is handed to
    // `reach` as well.
    const outside = outsideRoots(call, { ...context, roots: context.roots.slice(0, 1) });
    if (outside !== undefined) await this.#deps.reach(session, outside);
  }
}

const refuse = (message: string): AccessVerdict => ({ allow: false, message });

/** A hook may take the place of a mode's question or review, but not of a rule that asks. */
function runsUnasked(
  { behavior, rule, warning }: PermissionDecision,
  permission: "allow" | "ask" | undefined,
): boolean {
  // Comes first, so that neither an allowing rule nor a hook can let a call with a warning pass
  // unasked.
  if (warning !== undefined || permission === "ask") return false;
  // With the rule `Bash(date)` that asks and a hook that allows, this is true and the card stays.
  // A question that only the mode raises has no rule, and the hook settles it.
  const isRuleAsking = behavior === "ask" && rule !== undefined;
  return behavior === "allow" || (permission === "allow" && !isRuleAsking);
}

function judgedCall(call: AuthorizeRequest["call"], input: unknown = call.input): JudgedCall {
  // An input that isn't a plain object is judged as an empty one, so the judges can read its
  // fields without checking first.
  return { name: call.name, input: isPlainObject(input) ? input : {} };
}

/** What the model is told of a denied call. */
function refusal({ reason, rule }: PermissionDecision): string {
  // Without a rule it wasn't the person's settings that forbade the call, so the model isn't told
  // that they did.
  if (rule === undefined) return reason;
  return `${reason} The person's settings rule this out: don't get the same result another way, with another command or tool. Tell them what was blocked.`;
}

/** What the model is told of a call for which Auto mode knows a less intrusive way. */
function redirectMessage(way: string): string {
  const suggested = way
    ? `: ${way}`
    : " to do this, such as a command, a file or the app’s own tests.";
  // The offer to repeat the call relies on `#review`, which finds the noted redirect and then asks
  // the person.
  return `Auto mode suggests a less intrusive way${suggested} Reach the same result that way. This call didn't run, but nothing is blocked: go on with the task. If it really has to be done this way, say why in your reply and make the same call again; the person then decides.`;
}
