/*
 * Turns a tool call and the session's permission context into a verdict with its reason and, where
 * they apply, the rule and the warning behind it. `prepare` works out the shared facts once,
 * splitting a Bash line into its commands, and the functions in `STEPS` then look at them in turn
 * until one answers. The order is the policy: deny rules come before everything, ask rules before
 * allow rules, and checks of paths and edits come after bypass mode. Answers that might let a
 * dangerous command through pass `warned`, which takes an "allow" back. A call that no step
 * settles goes to the reviewer in Auto mode and to the person otherwise.
 */
import { mcpToolName } from "@velmora/protocol/mcp";
import { isPlanMode } from "@velmora/protocol/settings";
import { bashCommand } from "./bash-command.ts";
import { allowsAnyScript } from "./broad-rule.ts";
import { credentialPath } from "./credential-path.ts";
import { type DangerContext, dangerousReason } from "./dangerous-command.ts";
import { outsideRoots } from "./outside-roots.ts";
import { outsideWrite } from "./outside-write.ts";
import type { JudgedCall, PermissionContext, PermissionDecision } from "./permission-decision.ts";
import {
  callPath,
  EDIT_TOOLS,
  type PermissionRule,
  parseRule,
  ruleMatches,
} from "./permission-rule.ts";
import { planRefusal } from "./plan-refusal.ts";
import { letsCommandsRun, protectedTarget } from "./protected-target.ts";
import { routineCleanup } from "./routine-cleanup.ts";
import { SCRATCH_FOLDERS } from "./scratch-folders.ts";
import { onlyLooks, takesScreen } from "./screen-use.ts";
import { type SplitCommand, splitCommand } from "./shell/split-command.ts";

/**
 * Decides whether a tool call runs, is asked about, is refused or goes to Auto mode's reviewer.
 * Without a context nobody can tell what the call may do, so it doesn't run.
 */
export function decide(
  call: JudgedCall,
  context: PermissionContext | null | undefined,
): PermissionDecision {
  if (!context) return { behavior: "deny", reason: "The permissions of this session are missing." };
  const judged = prepare(call, context);
  for (const step of STEPS) {
    const decision = step(judged);
    if (decision) return decision;
  }
  // A warned command that no step settled ends here too. In Auto mode `rm -rf /` becomes "ask"
  // with the deletion as its reason, while a command without a warning gets "review" and this
  // general text.
  return warned(judged, {
    behavior: judged.unsure,
    reason: `${call.name} needs your approval.`,
  });
}

/** Sent with a command in Plan mode, for the reviewer to read. */
export const PLAN_AUTO_NOTE =
  "Plan mode is on: nothing may change until the person approves the plan. ALLOW this command only " +
  "if it just reads or inspects (listing, searching, reading files, git log or status, a version " +
  "or help) and changes no file, setting, package, process or anything outside; otherwise BLOCK it.";

/** They make a new file and touch nothing else. */
const GENERATE_TOOLS: Readonly<Record<string, string>> = {
  GenerateImage: "an image",
  GenerateVideo: "a video",
  GenerateAudio: "a sound",
};

/** They work in Plan mode, and count as read-only. */
const PLAN_TOOLS: ReadonlySet<string> = new Set([
  "ExitPlanMode",
  "TodoWrite",
  "AskUser",
  "artifact",
  "inline_visual",
]);

/** Tools that ask the person themselves. */
const ASKS_ITSELF: ReadonlySet<string> = new Set([
  "ChangeDirectory",
  "AddConnector",
  "ComputerAccess",
  "FullControl",
]);

/** Allow rules that would let anything run, which Auto mode is there to look at. */
function isBroad({ tool, specifier }: PermissionRule): boolean {
  // A rule that names a particular agent says something; one for all agents doesn't.
  if (tool === "Agent" || tool === "Task") return specifier === undefined;
  const runsCommands = tool === "Bash" || tool === "PowerShell";
  return runsCommands && (specifier === undefined || allowsAnyScript(specifier));
}

/** A call with all that the steps ask about it, worked out once. */
interface Judged {
  readonly call: JudgedCall;
  readonly context: PermissionContext;
  /**
   * True for planAuto as well, so a step meant for plain Auto mode alone has to look at
   * `context.mode`.
   */
  readonly isAuto: boolean;
  /**
   * The answer when nothing settles the call: the reviewer in Auto mode, the person in the others.
   */
  readonly unsure: "review" | "ask";
  /**
   * Set only for a Bash call whose command could be read, so steps use it to tell shell commands
   * from other tools.
   */
  readonly bash?: SplitCommand;
  /**
   * Where the shell stands, with scratch folders counted as fair to write to in every mode.
   */
  readonly shell: DangerContext;
  /**
   * A phrase that completes "This command …", without a full stop.
   */
  readonly warning?: string;
  /** What rules that forbid or ask are tried against: the call, and each command in it. */
  readonly subjects: readonly JudgedCall[];
}

function prepare(call: JudgedCall, context: PermissionContext): Judged {
  const { mode, shellCwd, cwd } = context;
  const isAuto = mode === "auto" || mode === "planAuto";
  const unsure = isAuto ? "review" : "ask";
  const shell = {
    ...context,
    cwd: shellCwd === undefined ? cwd : shellCwd,
    scratch: SCRATCH_FOLDERS,
  };
  const command = call.name === "Bash" ? bashCommand(call) : undefined;
  const judged = { call, context, isAuto, unsure, shell, subjects: [call] } as const;
  if (command === undefined) return judged;

  const bash = splitCommand(command);
  // Each command becomes a call of its own, so a deny rule for `git push` also catches it in `ls
  // && git push`.
  const parts = bash.parts.map((part) => ({ ...call, input: { ...call.input, command: part } }));
  // Outside Auto mode scratch folders get no exemption from the warnings, since the person is
  // there to be asked.
  const danger = { ...shell, scratch: isAuto ? SCRATCH_FOLDERS : [] };
  // Bypass mode computes no warning at all, so `warned` leaves its decisions as they are.
  const warning = mode === "bypassPermissions" ? undefined : dangerousReason(command, danger, bash);
  return { ...judged, bash, subjects: [call, ...parts], ...(warning ? { warning } : {}) };
}

/** A warning survives whatever else allows the call. The worst ones are for the person alone. */
function warned(judged: Judged, decision: PermissionDecision): PermissionDecision {
  // The incoming decision gives up its behavior and reason and keeps only its rule. An "allow"
  // therefore becomes "review" or "ask" as soon as there is a warning.
  const { warning, context, isAuto, unsure } = judged;
  if (!warning) return decision;
  // This depends on the exact wording of `dangerousReason`: if that changes, such deletions drop
  // from "ask" to "review" in Auto mode. The `s` flag lets the path in the middle contain a line
  // break.
  const isDeletion = /^(?:recursively )?deletes .*, outside the workspace$/s.test(warning);
  const isCritical = isAuto && (context.guest || isDeletion);
  return {
    behavior: isCritical ? "ask" : unsure,
    reason: `This command ${warning}.`,
    ...(decision.rule === undefined ? {} : { rule: decision.rule }),
    warning,
  };
}

/**
 * Undefined means the step has nothing to say and the next one is tried. The steps are hoisted
 * function declarations; rewritten as constants below `STEPS`, they would fail when the module
 * loads.
 */
type Step = (judged: Judged) => PermissionDecision | undefined;

const allow = (reason: string): PermissionDecision => ({ behavior: "allow", reason });

/** The first step that answers decides. */
const STEPS: readonly Step[] = [
  byDenyRule,
  withinTheTask,
  byPlanMode,
  byAskRule,
  asOpaqueCommand,
  byAllowRule,
  ({ context }) => (context.mode === "bypassPermissions" ? allow("Bypass mode.") : undefined),
  asCleanup,
  ({ call, context, isAuto }) => {
    // This has to come before the steps that allow a tool for asking by itself or for only
    // looking. Otherwise a FullControl request, or a screenshot of the whole screen, would skip
    // Auto mode's review.
    const reason = isAuto ? takesScreen(call, context) : undefined;
    return reason ? { behavior: "review", reason } : undefined;
  },
  ({ call }) => (ASKS_ITSELF.has(call.name) ? allow("It asks the person itself.") : undefined),
  asGeneration,
  asLookOrBrowser,
  asGuestsConnector,
  asOutsidePath,
  asReadOnly,
  asEdit,
];

function byDenyRule({ subjects, context }: Judged): PermissionDecision | undefined {
  // Nothing has been allowed yet at this point, so a deny rule holds in bypass mode too.
  const rule = firstMatch(context.rules.deny, subjects, context);
  if (rule === undefined) return undefined;
  return { behavior: "deny", reason: `Blocked by the rule ${rule}.`, rule };
}

function firstMatch(
  rules: readonly string[],
  subjects: readonly JudgedCall[],
  context: PermissionContext,
): string | undefined {
  // Gives back the rule as the person wrote it, for use in the reason. Text that `parseRule` can't
  // read matches nothing. One matching command is enough to catch the whole line, the opposite of
  // `approvingRule`, where every command needs approval.
  return rules.find((text) => {
    const rule = parseRule(text);
    return rule && subjects.some((subject) => ruleMatches(rule, subject, context, true));
  });
}

function withinTheTask({ call: { name, input } }: Judged): PermissionDecision | undefined {
  const isInner =
    typeof input.to === "string" && (input.to.startsWith("agent:") || input.to === "parent");
  // Standing before the Plan mode step, this keeps sub-agents able to report while planning. A
  // message to any other session falls through to the later steps.
  if (name === "SendMessage" && isInner) return allow("A message within the task.");
  return name === "TaskStop" ? allow("It stops the task’s own background work.") : undefined;
}

function byPlanMode({ call, context, bash, warning }: Judged): PermissionDecision | undefined {
  const { mode, isReadOnly, offers } = context;
  // Passing here only means that Plan mode doesn't refuse. A connector's read-only tool gets this
  // far and is still asked about or reviewed, because `asReadOnly` won't take its word.
  const works = isReadOnly(call.name) || PLAN_TOOLS.has(call.name) || ASKS_ITSELF.has(call.name);
  if (!isPlanMode(mode) || works) return undefined;
  // Only Bash gets this chance, since the reviewer can judge from the command whether it just
  // reads. A command with a warning is refused outright.
  if (mode === "planAuto" && bash && !warning) {
    return { behavior: "review", reason: PLAN_AUTO_NOTE };
  }
  return { behavior: "deny", reason: planRefusal(offers) };
}

function byAskRule({ subjects, context, warning }: Judged): PermissionDecision | undefined {
  const rule = firstMatch(context.rules.ask, subjects, context);
  if (rule === undefined) return undefined;
  // This doesn't go through `warned`, which could turn the answer into a review in Auto mode; an
  // ask rule promises that the person decides.
  return warning
    ? { behavior: "ask", reason: `This command ${warning}.`, rule, warning }
    : { behavior: "ask", reason: `The rule ${rule} asks before this runs.`, rule };
}

function asOpaqueCommand(judged: Judged): PermissionDecision | undefined {
  const { bash, context, unsure } = judged;
  // This comes before the allow rules because they match text, and the text of a line that
  // couldn't be taken apart doesn't show all that it runs.
  if (!bash?.opaque || context.mode === "bypassPermissions") return undefined;
  return warned(judged, { behavior: unsure, reason: `This command uses ${bash.opaque}.` });
}

function byAllowRule(judged: Judged): PermissionDecision | undefined {
  const { call, context, isAuto, bash, shell, unsure } = judged;
  const rules = context.rules.allow
    .map(parseRule)
    .filter((rule) => rule !== undefined)
    .filter((rule) => !isAuto || !isBroad(rule));
  const rule = bash ? approvingRule(bash, rules, judged) : coveringRule(call, rules, context);
  if (!rule) return undefined;

  // A rule approves the command, not the place it writes to, so a write outside the workspace
  // needs a new answer even when the rule matches.
  const elsewhere = bash && outsideWrite(bash.commands, shell);
  if (!elsewhere) {
    const reason = `Allowed by the rule ${rule.source}.`;
    return warned(judged, { behavior: "allow", reason, rule: rule.source });
  }
  // Bypass mode doesn't mind where a command writes; the step after this one allows it.
  if (context.mode === "bypassPermissions") return undefined;
  return warned(judged, { behavior: unsure, reason: `This command ${elsewhere}.` });
}

/**
 * Only allow rules pass through here. Deny and ask rules skip the `isForOther` check and keep
 * their wider reach.
 */
const coveringRule = (
  call: JudgedCall,
  rules: readonly PermissionRule[],
  context: PermissionContext,
) => rules.find((rule) => ruleMatches(rule, call, context) && !isForOther(rule, context));

/** A rule for all tools of `github` reads as if it were for those of a connector `github__x`, too. */
function isForOther({ tool }: PermissionRule, { connector }: PermissionContext): boolean {
  if (connector === undefined) return false;
  // `mcp__github` and `mcp__github__*` both become `mcp__github__`. For the connector `github__x`,
  // whose tools begin with `mcp__github__x__`, that is a shorter prefix of another connector, so
  // the rule isn't its own. A rule `mcp__github__x__*` gives the same prefix and stands.
  const named = `${tool.replace(/__\*$/, "")}__`;
  const own = mcpToolName(connector, "");
  return own !== named && own.startsWith(named);
}

/** Every command of the line has to be approved, each by any of its texts. */
function approvingRule(
  { allow }: SplitCommand,
  rules: readonly PermissionRule[],
  { call, context }: Judged,
): PermissionRule | undefined {
  // The reason can name just one rule, so it is the one that approved the first command. With no
  // groups at all this stays undefined and nothing is approved.
  let first: PermissionRule | undefined;
  for (const group of allow) {
    let approving: PermissionRule | undefined;
    for (const command of group) {
      const subject = { ...call, input: { ...call.input, command } };
      approving ??= coveringRule(subject, rules, context);
    }
    // One command without a rule leaves the whole line unapproved, so `git status && rm x` isn't
    // carried by a rule for `git status`.
    if (!approving) return undefined;
    first ??= approving;
  }
  return first;
}

function asCleanup({ isAuto, bash, warning, shell }: Judged): PermissionDecision | undefined {
  // A warning rules the shortcut out: in /w/packages/a, `rm -rf ../b/dist` can pass as cleanup,
  // but `rm -rf ../../..` can't.
  const mayClean = isAuto && bash && !bash.opaque && !warning;
  return mayClean && routineCleanup(bash.commands, shell)
    ? allow("Auto mode: clearing generated or temporary files.")
    : undefined;
}

function asGeneration({ call, context, isAuto }: Judged): PermissionDecision | undefined {
  // A plain lookup would also find inherited members, so a tool called `constructor` would count
  // as a generator.
  const made = Object.hasOwn(GENERATE_TOOLS, call.name) ? GENERATE_TOOLS[call.name] : undefined;
  if (!isAuto || !made) return undefined;
  if (!context.guest) return allow(`It only makes ${made}.`);
  const reason = `A guest’s turn uses the host’s provider for ${call.name}.`;
  return { behavior: "review", reason };
}

function asLookOrBrowser({ call: { name, input } }: Judged): PermissionDecision | undefined {
  if (name === "ComputerAction" && onlyLooks(input)) return allow("It only looks at the screen.");
  if (name !== "Browser") return undefined;
  // The action changes only the reason. Every Browser call that gets this far is allowed, an
  // unknown action included.
  const reads = ["read", "find", "screenshot", "tabs"].some((action) => action === input.action);
  return allow(reads ? "It only reads the page." : "It works in a tab of Velmora’s own.");
}

const isConnector = (name: string) => name.startsWith("mcp__");

function asGuestsConnector({ call: { name }, context }: Judged): PermissionDecision | undefined {
  // Allow rules have been tried by now, so a connector that one of them approves doesn't reach
  // this question.
  if (!context.guest || !isConnector(name)) return undefined;
  const reason = `${name} uses one of the host’s connectors in a guest’s turn: the host approves that.`;
  return { behavior: "ask", reason };
}

function asOutsidePath({ call, context, isAuto, unsure }: Judged): PermissionDecision | undefined {
  const { name } = call;
  // A connector's input has a shape of its own, so no path is looked for in it.
  const path = isConnector(name) ? undefined : outsideRoots(call, context);
  if (path === undefined) return undefined;
  const wish = `${name} wants to access ${path}, outside the`;
  // This comes before the Auto mode shortcut below, so even a harmless read outside the folder
  // waits for the host.
  if (context.guest) {
    return { behavior: "ask", reason: `${wish} session’s folder: the host approves that.` };
  }
  const onlyReads = context.isReadOnly(name) && !EDIT_TOOLS.has(name);
  // In default mode reading /x is asked about; in Auto mode writing there is reviewed. Only reads
  // in Auto mode go on to the credential check.
  if (!isAuto || !onlyReads) return { behavior: unsure, reason: `${wish} workspace.` };
  const kind = credentialPath(path);
  return kind
    ? { behavior: "review", reason: `${name} reads ${path}, which holds ${kind}.` }
    : allow("Auto mode: reading a file outside the workspace.");
}

/** What a connector says of its own tools is never enough. */
function asReadOnly(judged: Judged): PermissionDecision | undefined {
  const { name } = judged.call;
  // Paths outside the workspace have been answered by the step before, so for file tools this
  // covers reads within it.
  const isReadOnly = judged.context.isReadOnly(name) && !isConnector(name);
  return isReadOnly || PLAN_TOOLS.has(name) ? warned(judged, allow("Read-only.")) : undefined;
}

function asEdit({ call, context, isAuto }: Judged): PermissionDecision | undefined {
  const accepts = isAuto || context.mode === "acceptEdits";
  // In default mode edits fall through and end with the general question.
  if (!accepts || !EDIT_TOOLS.has(call.name)) return undefined;
  const target = protectedTarget(call);
  const change = `${call.name} changes ${target}, which configures tools or the agent itself`;
  if (target && context.guest) {
    return { behavior: "ask", reason: `${change}: the host approves that.` };
  }
  if (target && isAuto) return { behavior: "review", reason: `${change}.` };
  // Accept edits mode is looser than Auto here: a protected file that can't make commands run is
  // still edited without a question. `app/.envrc` is allowed in this mode but reviewed in Auto,
  // while `.git/config` is asked about.
  if (target && letsCommandsRun(callPath(call, context) ?? "")) {
    return { behavior: "ask", reason: `${change}.` };
  }
  return allow(isAuto ? "Auto mode: an edit in the workspace." : "Accept edits mode.");
}
