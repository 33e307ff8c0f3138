/*
 * Collects the facts that a session's system prompt is rendered from; the rendering itself happens
 * elsewhere. `sessionPrompt` takes the parts that callers also compare as ready values, asks the
 * extensions for skills and agents, and merges in three groups of facts: about the person, the
 * parent session and the folder. Each group comes from a helper that answers only the keys it
 * owns. Whether a person was given decides two of them: the personal facts, and which folder
 * instructions are kept.
 */
import type { ModelInfo } from "@velmora/protocol/models";
import { defaultUserPrefs } from "@velmora/protocol/prefs";
import { renderSkillList } from "../../extensions/skill-list.ts";
import { modelFacts } from "../../prompts/model-facts.ts";
import type { PromptContext } from "../../prompts/prompt-context.ts";
import type { SafeguardsBlock } from "../../prompts/safeguards.ts";
import type { TemplateOverrides } from "../../prompts/template.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { DescribedTool } from "../../tools/agent-tool.ts";
import { isMergedChat, isSubagent } from "../chat/session-kinds.ts";
import type { ChatServiceDeps, Person, SkillEntry } from "../ports.ts";
import { localDate } from "./local-date.ts";
import { type ProjectContextDeps, projectContext } from "./project-context.ts";

export interface SessionPromptDeps
  extends ProjectContextDeps,
    Pick<ChatServiceDeps, "extensions" | "settings"> {
  /**
   * Narrow picks, so that a test or another caller need only supply the calls used here.
   */
  readonly repo: Pick<SessionRepo, "getRow">;
  readonly folders: Pick<ChatServiceDeps["folders"], "context">;
  /** Whether a chat works in the folder that was made for it, or in none yet. */
  readonly inSandbox: (session: SessionRow) => Promise<boolean>;
  readonly now: () => number;
  readonly timeZone: string;
}

/** What a system prompt holds and is also compared by, to see whether it still fits. */
export interface ComparedParts {
  readonly tools: readonly DescribedTool[];
  readonly safeguards: SafeguardsBlock | null;
  readonly memory: string | null;
  readonly modelPrompt: string;
}

export interface SessionPrompt {
  readonly context: PromptContext;
  /** The list of skills by their names alone. */
  readonly skillNames: string;
  /** The skills that the model may load. */
  readonly skills: readonly SkillEntry[];
}

/** Gathers what a session's system prompt says, as things stand now. */
export async function sessionPrompt(
  deps: SessionPromptDeps,
  session: SessionRow,
  model: ModelInfo,
  { tools, safeguards, memory, modelPrompt }: ComparedParts,
  /** Null where the prompt is to say nothing personal. */
  person: Person | null,
  overrides: TemplateOverrides,
): Promise<SessionPrompt> {
  const { extensions, settings, timeZone } = deps;
  const { skills: known, agents } = await extensions(session);
  // Skills that the model may not call by itself are dropped before anything is rendered, so
  // neither list in the prompt names them and `skills` agrees with both.
  const skills = known.filter((skill) => !skill.disableModelInvocation);
  // Four percent of the context length, but at least 2,000: a length of 200,000 gives 8,000, while
  // 32,000 would give 1,280 and is raised to 2,000.
  const skillBudget = Math.max(2_000, model.contextLength * 0.04);
  // Undefined when the session names no agent or one that no longer exists; `agentPrompt` is then
  // undefined too, and no error is raised.
  const agent = agents.find(({ name }) => name === session.overrides.agent);
  const { providers, prompts } = settings();
  const provider = providers.find(({ id }) => id === model.providerId);
  const { reasoning } = model.capabilities;

  // The spreads sit among the plain keys, and a later key wins over an earlier one. If a helper
  // starts to answer a key that is also set here, its place in this list decides the outcome.
  const context: PromptContext = {
    mode: isMergedChat(session) ? "chat" : session.mode,
    tier: model.tier,
    size: model.promptSize,
    model: modelFacts(model, provider),
    date: localDate(deps.now(), timeZone).long,
    timeZone,
    tools,
    promptedTools: model.capabilities.tools === "prompted",
    hasEffortControl: reasoning === "effort" || reasoning === "budget",
    ...(await personalFacts(deps, session, person)),
    ...(await subagentFacts(deps, session)),
    agentPrompt: await agent?.prompt(),
    skills: renderSkillList(skills, skillBudget),
    organization: prompts.organizationInstructions,
    modelPrompt,
    ...(await folderFacts(deps, session, person !== null)),
    safeguards: safeguards ?? undefined,
    memory: memory ?? undefined,
    overrides,
  };
  // Rendered from the same skills with the same budget as the full list, so the two differ only by
  // the last argument.
  return { context, skills, skillNames: renderSkillList(skills, skillBudget, true) };
}

async function personalFacts(
  deps: ProjectContextDeps,
  session: SessionRow,
  person: Person | null,
): Promise<Pick<PromptContext, "personalization" | "profileName" | "project">> {
  // Without a person, the default preferences stand in, the name is empty and the project is left
  // out even if the session has one.
  if (!person) {
    const { personalization } = defaultUserPrefs();
    return { personalization, profileName: "", project: null };
  }
  const { prefs, name } = person;
  // A subagent is told of no project, even if its row carries one.
  const projectId = isSubagent(session) ? null : session.projectId;
  // A `callMe` of nothing but blanks trims to an empty string, so the account's name is used
  // instead.
  return {
    personalization: prefs.personalization,
    profileName: prefs.callMe.trim() || name,
    project: projectId === null ? null : await projectContext(deps, projectId),
  };
}

async function subagentFacts(
  { repo }: Pick<SessionPromptDeps, "repo">,
  session: SessionRow,
): Promise<Pick<PromptContext, "subagent" | "subagentFacts">> {
  if (!isSubagent(session)) return { subagent: false };
  // The parent may be unset or its row gone; both end as an empty title, not as a failure.
  const parent = session.parentSessionId ? await repo.getRow(session.parentSessionId) : undefined;
  const { id: sessionId, title: name } = session;
  return { subagent: true, subagentFacts: { name, sessionId, parentTitle: parent?.title ?? "" } };
}

async function folderFacts(
  { folders, inSandbox }: Pick<SessionPromptDeps, "folders" | "inSandbox">,
  session: SessionRow,
  personal: boolean,
): Promise<Pick<PromptContext, "workspace" | "instructions">> {
  // Sessions in other modes than chat always count as having a folder. A chat counts only if it is
  // merged and works outside its sandbox; `inSandbox` is asked in that case alone.
  const hasFolder =
    session.mode !== "chat" || (isMergedChat(session) && !(await inSandbox(session)));
  const found = hasFolder ? await folders.context(session) : null;
  // With no folder found, both keys stay absent from the context.
  if (!found) return {};
  const { workspace, instructions } = found;
  // Only instructions of kind "personal" depend on the person; the workspace and all other
  // instructions are told either way.
  return {
    workspace,
    instructions: instructions.filter(({ kind }) => personal || kind !== "personal"),
  };
}
