/*
 * Runs the backend as a process of its own and takes one conversation through retry, stop, edit,
 * compaction, a kill in mid-answer and a restart. A desktop window sets up the account and opens
 * the network port; from then on a second client on a plain WebSocket does the work. Both starts
 * use the same folder, so whatever the second one knows it must have read from there. The scripted
 * model falls silent in the middle of some answers, which gives the test a moment to stop or kill
 * at.
 */
import { once } from "node:events";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import type { SessionSnapshot } from "@velmora/protocol/domain";
import type { Part } from "@velmora/protocol/messages";
import { type AppContract, contract } from "@velmora/protocol/rpc/contract";
import type { RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import { socketTransport } from "@velmora/protocol/rpc/socket-transport";
import { BackendHost } from "@velmora/testkit/backend-host";
import { checkedClient } from "@velmora/testkit/checked-client";
import { freePort } from "@velmora/testkit/free-port";
import { startModelServer } from "@velmora/testkit/model-server/model-server";
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { WebSocket } from "ws";
import { followSession } from "./follow-session.ts";

const program = new URL("../src/backend/main.ts", import.meta.url);
const password = "correct horse battery";

type Client = RpcClientInterface<AppContract>;

let folder: string;
// A new folder for each test, but the same one for every start within it, because `startBackend`
// reads the variable when it is called.
beforeEach(() => {
  folder = trialFolder();
});

/** Starts the backend in the test's folder, where it finds what an earlier one left. */
async function startBackend(): Promise<BackendHost> {
  const host = await BackendHost.start({ program, folder });
  onTestFinished(() => host.kill());
  return host;
}

/** Opens the shared backend as a browser on the network does. */
async function openBrowser(port: number): Promise<Client> {
  const socket = new WebSocket(`ws://127.0.0.1:${port}/api/ws`);
  // `once` also rejects when the socket reports an error first, so a refused connection fails here
  // and doesn't hang.
  await once(socket, "open");
  return checkedClient(contract, socketTransport(socket));
}

/**
 * Used with `toMatchObject`, so the error may carry more than the code.
 */
const refused = (code: string) => ({ data: { code } });

const words = (text: string): Part[] => [{ type: "text", text }];

/** The conversation as one line for each message. */
const linesOf = ({ messages }: SessionSnapshot) =>
  messages.map(({ role, parts }) => {
    const text = parts.flatMap((part) => (part.type === "text" ? part.text : []));
    return `${role}: ${text.join("")}`;
  });

// Two starts of the whole backend take their time where all other tests run as well.
const patient = { timeout: 90_000 };

test("a conversation outlives the process that was killed in mid-answer", patient, async () => {
  // Both long stories contain "endless"; `use` tells them apart, giving "Once upon" to the first
  // and "Once more" to the second. The edited prompt says "short" and so falls through to the last
  // rule, as does the "Continue" after the restart.
  const models = await startModelServer({
    rules: [
      ...quietSideRequests,
      { match: { last: "endless", use: 1 }, reply: [{ text: "Once upon" }, { fault: "silence" }] },
      { match: { last: "endless", use: 2 }, reply: [{ text: "Once more" }, { fault: "silence" }] },
      { match: { kind: "summary" }, reply: [{ text: "They greeted each other." }] },
      { match: { last: "Hello" }, reply: [{ text: "Hello, Ada!", pieces: 3 }] },
      { reply: [{ text: "And so it ended." }] },
    ],
  });
  onTestFinished(() => models.close());
  const first = await startBackend();
  const window = first.connect();
  await window.call("auth.setupLocal", { name: "Ada", clientKind: "desktop" });
  // Two backends would undo each other's work in one folder.
  await expect(startBackend()).rejects.toThrow("ended with 1");
  const port = await freePort();
  const { username } = await window.call("network.set", { enabled: true, port, password });

  const browser = await openBrowser(port);
  // Before signing in, the same connection is refused in two ways: one method is forbidden to it,
  // the other asks for a login. After the login below it may list the models.
  await expect(browser.call("network.status", {})).rejects.toMatchObject(refused("forbidden"));
  await expect(browser.call("models.list", {})).rejects.toMatchObject(refused("unauthenticated"));
  await browser.call("auth.login", { username, password, clientKind: "web" });
  await browser.call("providers.save", {
    id: "local",
    type: "openai-compatible",
    name: "Our server",
    baseUrl: models.url("openai-compatible"),
    apiKey: "sk-very-secret",
  });
  const [model] = await browser.call("models.list", {});
  if (!model) throw new Error("The provider has no models.");

  const { id } = await browser.call("sessions.create", { mode: "chat", model: model.ref });
  const { idle, streaming } = await followSession(browser, id);
  const send = (text: string) => browser.call("chat.send", { sessionId: id, parts: words(text) });
  // Subscribing again fetches a new snapshot, so this compares what the backend holds and not what
  // the client pieced together from events.
  const stored = async () => linesOf(await browser.call("sessions.subscribe", { id }));

  const hello = await send("Hello");
  await idle();
  expect(await stored()).toEqual(["user: Hello", "assistant: Hello, Ada!"]);
  await browser.call("chat.retry", { sessionId: id, messageId: hello.userMessageId });
  await idle();

  const story = await send("Tell an endless story");
  // The answer must have begun before it is stopped, or there would be no partial text to keep.
  await streaming();
  await browser.call("chat.stop", { sessionId: id });
  await idle();
  expect(await stored()).toContain("assistant: Once upon");
  // Editing replaces the message and all that followed it: neither the first prompt nor "Once
  // upon" may be among the lines checked at the end.
  await browser.call("chat.edit", {
    sessionId: id,
    messageId: story.userMessageId,
    parts: words("Tell a short story"),
  });
  await idle();
  await browser.call("chat.compact", { sessionId: id });
  await idle();

  await send("Tell another endless story");
  await streaming();
  // The process gets no chance to save anything on its way out, so only what was written while it
  // streamed can come back.
  await first.kill();

  const second = await startBackend();
  const reopened = await openBrowser(port);
  await reopened.call("auth.login", { username, password, clientKind: "web" });
  // Following comes before continuing, both to see the interrupted status and to have `idle` ready
  // for the new answer.
  const cut = await followSession(reopened, id);
  expect(cut.snapshot.session.status).toBe("interrupted");
  await reopened.call("chat.continue", { sessionId: id });
  await cut.idle();
  const lines = linesOf(await reopened.call("sessions.subscribe", { id }));
  // The first and last four lines are checked separately, which leaves open what the compaction
  // put between them. "Hello, Ada!" stands here once, so the retry replaced the first answer and
  // didn't add another.
  expect(lines.slice(0, 4)).toEqual([
    "user: Hello",
    "assistant: Hello, Ada!",
    "user: Tell a short story",
    "assistant: And so it ended.",
  ]);
  // The cut answer may be empty or hold "Once more", depending on whether its text was stored
  // before the kill.
  expect(lines.slice(-4)).toEqual([
    "user: Tell another endless story",
    expect.stringMatching(/^assistant: (Once more)?$/),
    "user: Continue",
    "assistant: And so it ended.",
  ]);
  models.assertClean();
  // The system and the shell both say so when the computer shuts down.
  process.kill(second.pid ?? 0, "SIGTERM");
  expect(await second.shutDown()).toBe(0);
  // Reading as latin1 turns each byte into one character, so a binary file can be searched for
  // plain text. The database must not contain the provider's key as it was typed.
  expect(await readFile(join(folder, "data", "velmora.db"), "latin1")).not.toContain("very-secret");
});
