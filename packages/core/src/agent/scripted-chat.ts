import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { RunEvent } from "@velmora/protocol/domain";
import type { TextPart } from "@velmora/protocol/messages";
import { defaultUserPrefs } from "@velmora/protocol/prefs";
import { SettingsSchema } from "@velmora/protocol/settings";
import { ArtifactRepo } from "../artifacts/artifact-repo.ts";
import { Checkpoints } from "../checkpoints/checkpoints.ts";
import { FileRepo } from "../files/file-repo.ts";
import { ProjectRepo } from "../projects/project-repo.ts";
import type { ChatRequest, StreamEvent } from "../providers/model-adapter.ts";
import { SessionRepo } from "../sessions/session-repo.ts";
import { BlobStore } from "../store/blob-store.ts";
import type { Database } from "../store/database.ts";
import { openDatabase } from "../store/open-database.ts";
import type { AgentTool } from "../tools/agent-tool.ts";
import { madeModel } from "./chat/made-model.ts";
import { chatParts } from "./chat-parts.ts";
import { ChatService } from "./chat-service.ts";
import type { ChatServiceDeps, ToolsPort } from "./ports.ts";
import { scriptedServices } from "./scripted-services.ts";
import { outline } from "./turn/scripted-turn.ts";

export type Answer = (request: ChatRequest) => Iterable<StreamEvent> | AsyncIterable<StreamEvent>;

export interface ScriptedChatOptions extends Partial<ChatServiceDeps> {
  /** That of an earlier chat service, to go on after it. */
  readonly database?: Database;
  /** They may always run. Without any, and with `toolServices`, sessions have their real tools. */
  readonly agentTools?: readonly AgentTool[];
}

/** For tests: the chat service over a real store, with a model that answers as told. */
export async function scriptedChat(answer: Answer, options: ScriptedChatOptions = {}) {
  const { database = openDatabase(":memory:"), agentTools = [], ...more } = options;
  const folder = mkdtempSync(join(tmpdir(), "velmora-chat-"));
  const repo = new SessionRepo(database);
  const blobs = new BlobStore(database, folder);
  const settings = SettingsSchema.parse({});
  const events: { readonly sessionId: string; readonly seq: number; readonly event: RunEvent }[] =
    [];
  const requests: ChatRequest[] = [];
  const warnings: string[] = [];

  const model = madeModel((request) => {
    requests.push(request);
    return answer(request);
  });
  const deps: ChatServiceDeps = {
    ...scriptedServices,
    // Guesses of the next message would use up scripts that are written for the conversation.
    person: async () => ({ prefs: withoutSuggestions(), name: "", safeguards: "inherit" }),
    repo,
    blobs,
    artifacts: new ArtifactRepo(database),
    projects: new ProjectRepo(database),
    files: new FileRepo(database, blobs),
    checkpoints: new Checkpoints({ database, blobs, repo }),
    settings: () => settings,
    promptOverrides: () => new Map(),
    models: {
      resolve: async () => model,
      listModels: async () => [model.info],
      firstAvailable: async () => model.info.ref,
      avoidSwap: (ref) => ref,
      agentTurn: async () => () => {},
    },
    ...(!more.toolServices && { tools: scriptedTools(agentTools) }),
    sessionEvent: (sessionId, seq, event) => events.push({ sessionId, seq, event }),
    sessionChanged: () => {},
    warn: (message) => warnings.push(message),
    finishCheck: false,
    stopGraceMs: 20,
    ...more,
  };
  const parts = chatParts(deps);
  const chat = new ChatService(deps, parts);
  const { id: sessionId } = await repo.create({ mode: "chat", title: "Test" });

  const told = <Type extends RunEvent["type"]>(type: Type) =>
    events.flatMap(({ event }) => (isOfType(event, type) ? [event] : []));
  return {
    chat,
    parts,
    repo,
    blobs,
    database,
    sessionId,
    events,
    requests,
    warnings,
    /** Sends a text and answers the message's id; its turn goes on. */
    say: (text: string) => chat.send(sessionId, words(text)),
    /** The conversation, a line for each message, without the notes that every first turn gets. */
    lines: async (id = sessionId) => (await repo.branch(id)).messages.map(outline),
    status: async () => (await repo.getRow(sessionId))?.status,
    /** Waits until the session is free and no next turn has begun. */
    idle: async () => {
      while (chat.isRunning(sessionId)) await chat.settle(sessionId);
    },
    told,
    /** Waits until that has been told so often. */
    heard: async (type: RunEvent["type"], times = 1) => {
      while (told(type).length < times) await sleep(1);
    },
    end: async () => {
      await chat.stopAll();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

function withoutSuggestions() {
  const prefs = defaultUserPrefs();
  prefs.code.suggestions = false;
  return prefs;
}

/** They may always run. */
export const scriptedTools = (tools: readonly AgentTool[]): ToolsPort => ({
  list: async () => [...tools],
  authorize: async () => ({ allow: true }),
  release: async () => {},
  browserChanged: async () => {},
  closeSession: async () => {},
});

/** A reply that has begun, and goes on until it is stopped. */
export async function* endless({ signal }: ChatRequest): AsyncIterable<StreamEvent> {
  yield { type: "text", delta: "Well" };
  await new Promise((resolve) => signal.addEventListener("abort", resolve));
  yield { type: "finish", reason: "aborted" };
}

export const words = (text: string): TextPart[] => [{ type: "text", text }];

function isOfType<Type extends RunEvent["type"]>(
  event: RunEvent,
  type: Type,
): event is Extract<RunEvent, { type: Type }> {
  return event.type === type;
}
