/*
 * Wires a real `MemoryService` to an in-memory database, a held clock and a made model, so that
 * tests can drive it without a provider. Each model request is recorded, handed as text to the
 * test's `reply`, and answered with what that returns. The callbacks given to the service either
 * read `told` at the moment of the call or push into arrays that a test can look at. `chat` opens
 * a conversation and returns helpers that work in it.
 */
import { defaultUserPrefs } from "@velmora/protocol/prefs";
import { SettingsSchema } from "@velmora/protocol/settings";
import { madeModel } from "../agent/chat/made-model.ts";
import { says } from "../agent/turn/scripted-turn.ts";
import type { ChatRequest } from "../providers/model-adapter.ts";
import { HeldClock } from "../scripted-clock.ts";
import { madeMessage } from "../sessions/made-message.ts";
import type { NewMessage } from "../sessions/message-tree.ts";
import { type NewSession, SessionRepo } from "../sessions/session-repo.ts";
import { newId } from "../store/new-id.ts";
import { openDatabase } from "../store/open-database.ts";
import { MemoryService } from "./memory-service.ts";

/**
 * For tests: the memory of Ada and Ben over a real store. The model's reply is a text, or a list of
 * changes; whatever else the service is told can be changed while it runs.
 */
export function scriptedMemory(
  reply: (material: string) => string | object[] | Promise<string | object[]> = () => [],
) {
  const database = openDatabase(":memory:");
  database.exec(`
    INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
      VALUES ('ada', 'ada', 'user', '', 1, 1), ('ben', 'ben', 'user', '', 1, 1);
    INSERT INTO projects (id, user_id, name, created_at, updated_at)
      VALUES ('boat', 'ada', 'Boat', 1, 1), ('loft', 'ada', 'Loft', 1, 1), ('bens', 'ben', 'Ben’s', 1, 1)`);
  const clock = new HeldClock();
  // The repo and the service share one database and one clock, so their times agree and move only
  // as the held clock does.
  const sessions = new SessionRepo(database, clock.now);
  // The callbacks below look these fields up on each call, so setting `told.limit` to a sentence
  // holds from the next call on. A null limit means that there is none.
  const told = {
    prefs: defaultUserPrefs(),
    settings: SettingsSchema.parse({}),
    limit: null as string | null,
    worthIt: null as false | null,
    shared: false,
  };
  const asked: ChatRequest[] = [];
  const changed: string[] = [];
  const errors: string[] = [];
  const model = madeModel(async function* (request) {
    // Recorded before the reply is awaited, so a request whose reply fails is still in `asked`.
    asked.push(request);
    const answer = await reply(materialOf(request));
    // A list is wrapped, so the default reply goes out as `{"ops":[]}`. A string goes out as it
    // is, which lets a test send malformed JSON.
    const text = typeof answer === "string" ? answer : JSON.stringify({ ops: answer });
    yield* says(text);
  });
  const memory = new MemoryService({
    database,
    sessions,
    clock: {
      now: clock.now,
      sleep: clock.sleep,
      // Nobody keeps the controller, so this signal never aborts and can't end a call.
      timeout: () => new AbortController().signal,
    },
    prefs: () => told.prefs,
    name: (userId) => (userId === "ada" ? "Ada" : "Ben"),
    settings: () => told.settings,
    promptOverrides: () => new Map(),
    models: {
      resolve: async () => model,
      listModels: async () => [model.info],
      firstAvailable: async () => model.info.ref,
      avoidSwap: (ref) => ref,
      agentTurn: async () => () => {},
    },
    isShared: () => told.shared,
    worthRemembering: async () => told.worthIt,
    limit: async () =>
      told.limit === null ? null : { code: "limit_reached", message: told.limit, retryable: false },
    recordUsage: () => {},
    changed: (userId) => changed.push(userId),
    onError: (message, error) => errors.push(`${message}: ${error}`),
  });

  const chat = async (more: Partial<NewSession> = {}) => {
    // Ada owns the conversation unless `more` names another `userId`, because the spread comes
    // last.
    const { id } = await sessions.create({ mode: "chat", userId: "ada", ...more });
    // Reads the row again each time, so `use` works with the access that the conversation has now,
    // not the one it began with.
    const row = async () => {
      const session = await sessions.getRow(id);
      if (!session) throw new Error("The conversation is gone.");
      return session;
    };
    // `more` may replace the made id, time and role, but `sessionId` follows it, so the message
    // always lands in this conversation.
    const say = (
      text: Parameters<typeof madeMessage>[1],
      more: Partial<NewMessage> = {},
    ): Promise<NewMessage> =>
      sessions.appendMessage({
        ...madeMessage(more.role ?? "user", text),
        id: newId(),
        createdAt: clock.now(),
        ...more,
        sessionId: id,
      });
    /** The tool's answer in this conversation, or null when it isn't offered. */
    const use = async (name: string, input: unknown): Promise<string | null> => {
      const session = await row();
      // The tools are built anew for each use, from the current row. A name that isn't among them
      // leaves `tool` undefined, and the optional chains below carry that through to null.
      const tool = memory.tools(session, memory.access(session)).find((each) => each.name === name);
      const context = {
        sessionId: id,
        messageId: "",
        callId: "",
        signal: new AbortController().signal,
        emit: () => {},
      };
      const answer = await tool?.run(input, context);
      // Parts other than text count as empty, so an answer without text gives an empty string, not
      // null.
      const texts = answer?.content.map((part) => (part.type === "text" ? part.text : ""));
      return texts?.join("") ?? null;
    };
    return { id, row, say, use };
  };
  return {
    memory,
    repo: memory.repo,
    sessions,
    database,
    clock,
    told,
    asked,
    changed,
    errors,
    chat,
  };
}

export type ScriptedMemory = ReturnType<typeof scriptedMemory>;
export type ScriptedChat = Awaited<ReturnType<ScriptedMemory["chat"]>>;

/** What the model was given to work on. */
export const materialOf = ({ messages }: ChatRequest): string =>
  messages.flatMap(({ parts }) => parts.map((part) => ("text" in part ? part.text : ""))).join("");
