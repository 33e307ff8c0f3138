/*
 * Builds the tools that aren't bound to one session, in one set for main sessions and one for
 * sub-agents. A callback that concerns a session takes its id at the call, and where it needs the
 * row it reads it then, so a later call sees a changed folder or mode. The helpers at the end fit
 * tasks, folder moves, permissions and usage to the shapes that the tool factories expect.
 */
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import type { Approve } from "../../tools/approve.ts";
import { createGenerateAudioTool } from "../../tools/generate-media/generate-audio-tool.ts";
import { createGenerateImageTool } from "../../tools/generate-media/generate-image-tool.ts";
import { createGenerateVideoTool } from "../../tools/generate-media/generate-video-tool.ts";
import { createSkillTool } from "../../tools/info/skill-tool.ts";
import { createTimeTool } from "../../tools/info/time-tool.ts";
import { createUsageTool } from "../../tools/info/usage-tool.ts";
import { createWebSearchTool } from "../../tools/info/web-search-tool.ts";
import { createInlineVisualTool } from "../../tools/inline-visual-tool.ts";
import { createAddConnectorTool } from "../../tools/session/add-connector-tool.ts";
import { createAskUserTool } from "../../tools/session/ask-user-tool.ts";
import { createChangeDirectoryTool } from "../../tools/session/change-directory-tool.ts";
import { createDecideTool } from "../../tools/session/decide-tool.ts";
import { createExitPlanModeTool } from "../../tools/session/exit-plan-mode-tool.ts";
import { createListSessionsTool } from "../../tools/session/list-sessions-tool.ts";
import { createSendMessageTool } from "../../tools/session/send-message-tool.ts";
import { createTaskStopTool } from "../../tools/session/task-stop-tool.ts";
import { createTodoWriteTool } from "../../tools/session/todo-write-tool.ts";
import { createWebFetchTool } from "../../tools/web-fetch-tool.ts";
import type { FolderMoves } from "../chat/folder-moves.ts";
import { requireSession } from "../chat/require-session.ts";
import type { SessionModels } from "../chat/session-models.ts";
import type { InteractionBroker } from "../people/interactions.ts";
import type { ChatServiceDeps } from "../ports.ts";
import { answerFromPage, type PageAnswersDeps } from "../side-requests/page-answers.ts";
import type { BackgroundTasks } from "../sub-agents/background-tasks.ts";
import type { SessionMessages } from "../sub-agents/session-messages.ts";
import { loadSkill } from "./load-skill.ts";

export interface OwnToolsDeps
  extends PageAnswersDeps,
    Pick<
      ChatServiceDeps,
      "extensions" | "folders" | "sessionChanged" | "settings" | "toolServices"
    > {
  readonly repo: Pick<SessionRepo, "getRow" | "update">;
  readonly interactions: Pick<InteractionBroker, "ask">;
  /**
   * Handed to the tools that move the session, leave plan mode or add a connector.
   */
  readonly approve: Approve;
  readonly tasks: Pick<BackgroundTasks, "list" | "stop">;
  readonly moves: Pick<FolderMoves, "moveSession">;
  readonly sessionMessages: Pick<SessionMessages, "list" | "send">;
  readonly sessionModels: Pick<SessionModels, "modelRef">;
  /**
   * A function, since the tools are built once and outlive any one moment; `timeZone` stays fixed
   * for as long as they live.
   */
  readonly now: () => number;
  readonly timeZone: string;
}

/** The tools that one record serves in every session. */
export interface OwnTools {
  readonly main: readonly AgentTool[];
  /** For sub-agents, who can write only to the agent that started them. */
  readonly child: readonly AgentTool[];
}

/**
 * `sessionMessages.list` and `sessionMessages.send` are passed on without their object, so they
 * have to work without `this`. The search, fetch and decision services are read once here, while
 * the media tools are looked up in `toolServices` at each call.
 */
export function ownTools(deps: OwnToolsDeps): OwnTools {
  const { repo, interactions, approve, toolServices, sessionMessages, now, timeZone } = deps;
  const { service: decisions } = toolServices.decisions;
  // Not filtered by kind of session: being in this list doesn't mean being offered, which `OFFERS`
  // decides.
  const shared = [
    createTodoWriteTool(async (id, todos) => void (await repo.update(id, { todos }))),
    createAskUserTool((id, request, signal) =>
      interactions.ask(id, "question", request, signal, { answers: {} }),
    ),
    createListSessionsTool(sessionMessages.list),
    createTaskStopTool(taskStop(deps)),
    createChangeDirectoryTool({ ...changeDirectory(deps), approve }),
    createExitPlanModeTool({ ...exitPlanMode(deps), approve }),
    createAddConnectorTool({
      approve,
      // The tool knows only the session's id, but `addConnector` takes the row.
      add: async (id, connector) =>
        toolServices.addConnector(await requireSession(repo, id), connector),
    }),
    createDecideTool({
      // Asked as no admin, whoever the session belongs to, since only admins may name the model
      // that answers.
      decide: (input, signal) =>
        decisions.decide(input, { admin: false, priority: "foreground", signal }),
    }),
    createTimeTool({ now, timeZone }),
    createUsageTool({ now, report: usageReport(deps) }),
    createSkillTool((id, name, args) => loadSkill(deps, id, name, args)),
    createWebSearchTool({ service: toolServices.search, now }),
    createWebFetchTool({
      fetch: toolServices.fetch,
      // A function, not a value: a setting read while the tools are built would stay as it was
      // then.
      allowPrivateNetworks: () => deps.settings().capabilities.webFetchPrivateNetworks,
      summarize: (page, question, { sessionId, signal }) =>
        answerFromPage(deps, page, question, sessionId, signal),
    }),
    createInlineVisualTool(),
    createGenerateImageTool((input, context) => toolServices.images.generate(input, context)),
    createGenerateVideoTool((input, context) => toolServices.videos.generate(input, context)),
    createGenerateAudioTool((input, context) => toolServices.audio.generate(input, context)),
  ];
  // Each tool in `shared` is one object in both sets, so state kept in it would be common to main
  // and child sessions. Only the message tool is built twice, with `true` for the sub-agents'
  // form.
  return {
    main: [...shared, createSendMessageTool(sessionMessages.send)],
    child: [...shared, createSendMessageTool(sessionMessages.send, true)],
  };
}

const taskStop = ({ tasks }: OwnToolsDeps): Parameters<typeof createTaskStopTool>[0] => ({
  // `flatMap` filters and maps in one step: with "a" running and "b" ended the answer is ["a"], as
  // an empty array adds nothing.
  running: async (id) =>
    tasks.list(id).flatMap((task) => (task.status === "running" ? task.id : [])),
  // Looks only in the list for this session, so an id that isn't there answers null and stops
  // nothing.
  stop: async (id, taskId) => {
    const task = tasks.list(id).find((known) => known.id === taskId);
    if (!task) return null;
    await tasks.stop(id, taskId);
    return { title: task.title, wasRunning: task.status === "running" };
  },
});

/**
 * Taken from the factory's own parameter, so a change there shows up here as a type error.
 * `approve` is left out below because `ownTools` adds it.
 */
type ChangeDirectory = Parameters<typeof createChangeDirectoryTool>[0];

const changeDirectory = (deps: OwnToolsDeps): Omit<ChangeDirectory, "approve"> => ({
  current: async (id) => {
    const { repo, toolServices, folders } = deps;
    const session = await requireSession(repo, id);
    const folder = await toolServices.workspace(session);
    // A failure here costs only the `scratch` mark, which falls back to false. A folder that can't
    // be opened fails the whole call one step earlier.
    const place = await folders.forAttachments(session).catch(() => null);
    return {
      root: folder?.root ?? "",
      host: folder?.host ?? null,
      scratch: place?.scratch ?? false,
    };
  },
  move: (id, path) => deps.moves.moveSession(id, path),
});

type ExitPlanMode = Parameters<typeof createExitPlanModeTool>[0];

const exitPlanMode = (deps: OwnToolsDeps): Omit<ExitPlanMode, "approve"> => ({
  // Comes from the permission context and not from the row's `permissionMode`, so it is the mode
  // by which the session's calls are judged.
  mode: async (id) => {
    const session = await requireSession(deps.repo, id);
    return (await deps.toolServices.permissionContext(session)).mode;
  },
  // The update has to come first, as `sessionChanged` is given what it answers; when it fails, no
  // change is announced.
  setMode: async (id, permissionMode) =>
    deps.sessionChanged(await deps.repo.update(id, { permissionMode })),
});

const usageReport =
  ({ repo, sessionModels, toolServices }: OwnToolsDeps) =>
  async (id: string) => {
    // The report is for the model that the session uses at the time of the call. Without one the
    // answer is null, and the usage service isn't asked.
    const ref = await sessionModels.modelRef(await requireSession(repo, id));
    return ref ? toolServices.usage.report(id, ref) : null;
  };
