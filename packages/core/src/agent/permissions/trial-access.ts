/*
 * Sets up a session for tests in which a scripted model makes real tool calls and a scripted
 * person answers the cards. `run` puts its calls in a queue and sends a message; the model takes
 * one call from the queue for each request, while `run` polls for open cards and answers them.
 * What it returns is read from the stored messages, and saved rules land in a list instead of in
 * settings.
 */
import { setTimeout as sleep } from "node:timers/promises";
import {
  type PendingInteraction,
  PermissionAnswer,
  PermissionRequest,
} from "@velmora/protocol/interactions";
import { type HooksConfig, SettingsSchema } from "@velmora/protocol/settings";
import { flavorOfSep } from "../../fs/path-ops.ts";
import type { PermissionContext } from "../../permissions/permission-decision.ts";
import type { ChatRequest } from "../../providers/model-adapter.ts";
import type { NewSession } from "../../sessions/session-repo.ts";
import { openDatabase } from "../../store/open-database.ts";
import { trialWorkspace } from "../../workspaces/trial-workspace.ts";
import { CommandHooks } from "../hooks/command-hooks.ts";
import type { CoopParticipant } from "../ports.ts";
import type { ScriptedChatOptions } from "../scripted-chat.ts";
import { words } from "../scripted-chat.ts";
import { scriptedToolServices } from "../scripted-tool-services.ts";
import type { ToolServices } from "../tool-services.ts";
import { trialChat } from "../trial-chat.ts";
import { callsTool, says } from "../turn/scripted-turn.ts";

type Call = readonly [name: string, input: Readonly<Record<string, unknown>>];

export interface TrialAccessOptions
  extends Omit<ScriptedChatOptions, "files" | "hooks" | "toolServices"> {
  readonly files?: Readonly<Record<string, string>>;
  /**
   * Laid over the default context one level deep, so `rules` has to come with all three of its
   * lists.
   */
  readonly context?: Partial<PermissionContext>;
  readonly services?: Partial<ToolServices>;
  readonly session?: Partial<NewSession>;
  readonly hooks?: HooksConfig;
  /** What Auto mode's reviewer replies. */
  readonly review?: (request: ChatRequest) => string;
}

/**
 * For tests: a Code session with its real tools in a real folder, whose model makes the calls that it
 * is told to, and whose person answers the cards.
 */
export async function trialAccess(options: TrialAccessOptions = {}) {
  const { files, context, services, session, hooks = {}, review = () => "", ...more } = options;
  const workspace = await trialWorkspace(files);
  const { root, home, pathSep } = workspace;
  const calls: Call[] = [];
  const saved: string[] = [];
  // Made once and never changed by an approval: a saved rule doesn't come back through here, so
  // what holds for the next call comes from the memory of the session.
  const permissions: PermissionContext = {
    mode: "default",
    rules: { allow: [], ask: [], deny: [] },
    ...{ cwd: root, home, projectRoot: root, roots: [root], flavor: flavorOfSep(pathSep) },
    isReadOnly: () => false,
    ...context,
  };

  const database = openDatabase(":memory:");
  database.exec(`INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
    VALUES ('ada', 'ada', 'admin', '', 0, 0)`);
  const trial = await trialChat(
    (request) => {
      // Only the conversation itself has tools.
      if (!request.tools) return says(review(request));
      // Once the queue is empty the model says "Done", which ends the turn.
      const next = calls.shift();
      return next ? callsTool(...next) : says("Done");
    },
    {
      database,
      ...more,
      hooks: { forSession: (session) => commandHooks.forSession(session) },
      toolServices: {
        ...scriptedToolServices,
        permissionContext: async () => permissions,
        workspace: async () => workspace,
        // A folder that can't be added is passed over in silence; the tool then fails by itself.
        reach: async (_session, path) =>
          void (await workspace.runner.call("sys.addRoot", { path }).catch(() => {})),
        // The prefix tells the two kinds apart in `saved`: `project Bash(expr *)` is for the
        // project, `ada Bash(date *)` for the user.
        rememberProjectRule: async (_session, rule) => void saved.push(`project ${rule}`),
        rememberRule: (userId, rule) => saved.push(`${userId} ${rule}`),
        ...services,
      },
    },
  );
  const { chat, repo } = trial;
  const hookErrors: string[] = [];
  // Needs `repo`, which exists only once the chat is made. The chat therefore gets a function that
  // looks this constant up when a turn runs, by which time it is set.
  const commandHooks = new CommandHooks({
    repo,
    settings: () => SettingsSchema.parse({}),
    hookSet: async () => ({ workspace, configs: [hooks] }),
    hookError: (_sessionId, message) => hookErrors.push(message),
  });
  const { id } = await repo.create({ mode: "code", title: "Test", userId: "ada", ...session });

  /**
   * Answers what the model is told of its calls, and the cards that the person answered: with these
   * answers, then with refusals. Null leaves the cards open.
   */
  async function run(
    made: readonly Call[],
    answers: readonly PermissionAnswer[] | null = [],
    by?: CoopParticipant,
  ) {
    // A session can have several runs, so the messages from before are counted and later skipped.
    const before = (await repo.branch(id)).messages.length;
    const cards: (PermissionRequest & Pick<PendingInteraction, "approver">)[] = [];
    // Has to happen before the message is sent, or the model would find an empty queue and finish
    // at once.
    calls.push(...made);
    await chat.send(id, words("Go on"), undefined, by);
    while (chat.isRunning(id)) {
      const pending = (await repo.getRow(id))?.pending;
      // The number of cards answered so far picks the answer, so calls that run unasked use none
      // up. With null there is no answer at all, and the loop goes on until something else ends
      // the turn.
      const answer = answers && (answers[cards.length] ?? { behavior: "deny" });
      // Only a card whose answer was accepted is counted, so seeing the same one again on the next
      // round doesn't use up another answer.
      if (answer && pending && chat.respond(id, pending.id, PermissionAnswer.parse(answer))) {
        const { approver } = pending;
        cards.push({ ...PermissionRequest.parse(pending.payload), ...(approver && { approver }) });
      }
      // Gives the turn time to go on; without a pause between the rounds, polling would only
      // compete with it.
      await sleep(1);
    }
    const added = (await repo.branch(id)).messages.slice(before).flatMap(({ parts }) => parts);
    // Parts that aren't text become empty lines, so a result with an image still has its text in
    // order.
    const results = added
      .flatMap((part) => (part.type === "tool_result" ? [part.content] : []))
      .map((content) => content.map((part) => (part.type === "text" ? part.text : "")).join("\n"));
    return { results, cards };
  }
  return { ...trial, id, workspace, saved, hookErrors, run };
}

/**
 * Allows a single call; tests spread it and add `remember` for more.
 */
export const ALLOW: PermissionAnswer = { behavior: "allow" };
