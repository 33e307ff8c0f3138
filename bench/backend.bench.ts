/*
 * Runs real backend processes and measures them from outside: start time, idle memory, calls per
 * second and how late streamed pieces arrive. Each measurement works in a temporary folder and
 * sets up its own processes, in most cases next to a bare counterpart whose result gives the
 * ratio. In the streaming figures a model server sends pieces whose text is the time they were
 * sent, so a reader gets the delay by subtracting that from its own clock. Accounts, connections
 * and the provider have to be in place before the first chat is sent.
 */
import { execFileSync, fork } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { type AddressInfo, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { type AppContract, contract } from "@velmora/protocol/rpc/contract";
import { createRpcClient, type RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import { socketTransport } from "@velmora/protocol/rpc/socket-transport";
import { BackendHost } from "@velmora/testkit/backend-host";
import { WebSocket } from "ws";
import { MessageTree } from "../packages/core/src/sessions/message-tree.ts";
import { openDatabase } from "../packages/core/src/store/open-database.ts";
import { bestOf, connect, echoTask, perSecond, startServer } from "./call-rate.ts";
import type { Figure } from "./figure.ts";

const program = new URL("../src/backend/main.ts", import.meta.url);
const starts = 5;
const people = 50;

/**
 * The folder is removed once the work settles, whether it returned or threw, so the work has to
 * end whatever still writes there before it returns.
 */
async function inNewFolder<Result>(work: (folder: string) => Promise<Result>): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), "velmora-bench-"));
  try {
    return await work(folder);
  } finally {
    await rm(folder, { recursive: true });
  }
}

type Browser = RpcClientInterface<AppContract>;

/** The backend of a person's own computer, and a browser that reaches it over the network. */
async function startShared(folder: string) {
  const host = await BackendHost.start({ program, folder });
  const window = host.connect();
  await window.call("auth.setupLocal", { name: "Ada", clientKind: "desktop" });
  const password = "correct horse battery";
  const port = await freePort();
  // The account is made first; this call then opens the port and gives the username that the login
  // below needs.
  const { username } = await window.call("network.set", { enabled: true, port, password });
  const address = `ws://127.0.0.1:${port}/api/ws`;
  // The token travels in a header of the WebSocket handshake, so this first connection, opened
  // without one, just logs in, and a second one carries the token.
  const stranger = createRpcClient(contract, socketTransport(await connect(address)));
  const { token } = await stranger.call("auth.login", { username, password, clientKind: "web" });
  return { host, browser: await openBrowser(address, token) };
}

async function openBrowser(address: string, token: string): Promise<Browser> {
  const socket = new WebSocket(address, { headers: { authorization: `Bearer ${token}` } });
  // `once` also rejects when the socket emits an error first, so a refused connection fails here
  // instead of waiting forever.
  await once(socket, "open");
  return createRpcClient(contract, socketTransport(socket));
}

/** A server on which each of so many people has an account, and a browser of each. */
async function startForSeveral(folder: string, people: number) {
  const server = fork(new URL("server-for-several.ts", import.meta.url), [folder, String(people)]);
  // The first message tells that the server is ready. Nothing is awaited between the fork and this
  // listener, so the message cannot slip by.
  const [{ address, tokens }] = (await once(server, "message")) as [
    { readonly address: string; readonly tokens: readonly string[] },
  ];
  // `Promise.all` keeps the order, so `browsers[i]` belongs to `tokens[i]`; the last figure relies
  // on that for its first person.
  const browsers = await Promise.all(tokens.map((token) => openBrowser(address, token)));
  return { server, browsers, address, tokens };
}

async function freePort(): Promise<number> {
  // Without a port given, the system picks an unused one, which is known only once the server
  // listens. It is read before `close`, after which there is no address any more.
  const server = createServer().listen();
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  server.close();
  return port;
}

async function startBare() {
  const child = fork(new URL("bare-process.ts", import.meta.url));
  // Waiting for the child's message makes the time cover Node's own start up to the first code
  // that runs.
  await once(child, "message");
  return child;
}

/** In milliseconds, the shortest of several: what else the computer does only makes them longer. */
async function shortest(start: () => Promise<() => unknown>): Promise<number> {
  const times: number[] = [];
  for (let count = 0; count < starts; count++) {
    const began = performance.now();
    // `start` answers with the function that ends what it started, so that ending can stay outside
    // the measured time.
    const end = await start();
    times.push(performance.now() - began);
    // Awaited before the next round, so that a backend that is shutting down does not slow the
    // next start or share the folder with it.
    await end();
  }
  return Math.min(...times);
}

/** In MiB. */
function residentMemory(pid: number | undefined): number {
  // `ps` gives the resident size in KiB: "51200" becomes 50 MiB. `Number` ignores the blanks and
  // the line break around it.
  return Number(execFileSync("ps", ["-o", "rss=", "-p", String(pid)], { encoding: "utf8" })) / 1024;
}

type Hear = (text: string) => void;

/** The delay in milliseconds that half of the pieces stay under: each piece is the time it was sent. */
async function middleDelay(
  readers: number,
  read: (hear: Hear, index: number) => Promise<void>,
): Promise<number> {
  const delays: number[] = [];
  const hear: Hear = (text) => {
    // Time since the epoch with fractions of a millisecond, which compares between processes;
    // `performance.now()` alone counts from each process's own start.
    const now = performance.timeOrigin + performance.now();
    // One text may hold several pieces: "1000 1003 " heard at 1010 gives the delays 10 and 7.
    // Without `trim` the blank at the end would count as a piece sent at time 0.
    for (const sent of text.trim().split(" ")) delays.push(now - Number(sent));
  };
  await Promise.all(Array.from({ length: readers }, (_, index) => read(hear, index)));
  // Delays of all readers go into one list. The comparison function is needed, since `sort`
  // otherwise orders numbers as text. Five delays give the one at index 2, four the upper of the
  // middle two.
  const middle = delays.sort((a, b) => a - b)[Math.floor(delays.length / 2)];
  if (middle === undefined) throw new Error("Nothing was streamed.");
  return middle;
}

/** What the model's server streams, read without a backend in between. */
async function readBare(baseUrl: string, hear: Hear): Promise<void> {
  const response = await fetch(`${baseUrl}/chat/completions`, { method: "POST", body: "{}" });
  for await (const chunk of response.body?.pipeThrough(new TextDecoderStream()) ?? []) {
    // Takes the content out of the raw text by a pattern instead of parsing each event. A response
    // without a body yields nothing, which `middleDelay` reports as an error.
    for (const [, text = ""] of chunk.matchAll(/"content":"([^"]*)"/g)) hear(text);
  }
}

async function readAnswer(browser: Browser, hear: Hear): Promise<void> {
  // The figures save a provider with the id "timed" before anybody gets here.
  const { id } = await browser.call("sessions.create", { mode: "chat", model: "timed/timed" });
  // Subscription and listener both come before `chat.send`, so that not even the first piece is
  // missed.
  await browser.call("sessions.subscribe", { id });
  const ended = new Promise<void>((resolve) => {
    browser.on("session.event", ({ sessionId, event }) => {
      if (sessionId !== id) return;
      if (event.type === "delta" && event.kind === "text") hear(event.text);
      if (event.type === "done") resolve();
    });
  });
  await browser.call("chat.send", { sessionId: id, parts: [{ type: "text", text: "Go" }] });
  await ended;
}

export const figures: readonly Figure[] = [
  {
    name: "backend start",
    unit: "ms",
    better: "lower",
    measure: () =>
      inNewFolder(async (folder) => {
        // The starts share one folder, so only the first is sure to find it empty.
        const value = await shortest(async () => {
          const host = await BackendHost.start({ program, folder });
          return () => host.shutDown();
        });
        const bare = await shortest(async () => {
          const child = await startBare();
          return () => child.kill();
        });
        return { value, ratio: value / bare };
      }),
  },
  {
    name: "backend memory when idle",
    unit: "MiB",
    better: "lower",
    measure: () =>
      inNewFolder(async (folder) => {
        const host = await BackendHost.start({ program, folder });
        const bare = await startBare();
        // Gives both processes time to finish their start before their memory is read; both must
        // still be alive for `ps` to find them.
        await sleep(2_000);
        const value = residentMemory(host.pid);
        const ratio = value / residentMemory(bare.pid);
        bare.kill();
        await host.shutDown();
        return { value, ratio };
      }),
  },
  {
    name: "backend calls",
    unit: "per s",
    better: "higher",
    measure: () =>
      inNewFolder(async (folder) => {
        const { host, browser } = await startShared(folder);
        const echo = echoTask(await connect(`${await startServer()}/echo`));
        // The two sides take turns inside `bestOf`. With 30,000 calls and 60,000 echoes a second
        // the ratio is 0.5, and 1 would mean that the backend costs nothing beyond the bare
        // exchange.
        const [calls = 0, echoes = 0] = await bestOf([
          () => perSecond(() => browser.call("app.info", {})),
          () => perSecond(echo),
        ]);
        await host.shutDown();
        return { value: calls, ratio: calls / echoes };
      }),
  },
  {
    name: "backend delay of a piece while 50 people stream",
    unit: "ms",
    better: "lower",
    measure: () =>
      inNewFolder(async (folder) => {
        const { server, browsers } = await startForSeveral(folder, people);
        const models = fork(new URL("timed-model-server.ts", import.meta.url));
        const [baseUrl] = (await once(models, "message")) as [string];
        // As many readers as below, but finished before the backend gets its first chat, so the
        // two sides do not disturb each other.
        const bare = await middleDelay(people, (hear) => readBare(baseUrl, hear));
        // Saved once, by the first person; everybody's chats then use it, with as many parallel
        // requests as there are people.
        await browsers[0]?.call("providers.save", {
          id: "timed",
          type: "openai-compatible",
          name: "Timed",
          baseUrl,
          parallelRequests: people,
        });
        const value = await middleDelay(people, (hear, index) => {
          const browser = browsers[index];
          if (!browser) throw new Error("Each person has a browser.");
          return readAnswer(browser, hear);
        });
        models.kill();
        server.kill();
        // The server works in the folder that `inNewFolder` is about to remove, so its end is
        // awaited.
        await once(server, "exit");
        return { value, ratio: value / bare };
      }),
  },
  {
    name: "backend longest pause of 20 streaming people while one person does the worst",
    unit: "ms",
    better: "lower",
    measure: () =>
      inNewFolder(async (folder) => {
        // Has to be done before the server starts, so that the messages are there when the first
        // account is made.
        fillWithMessages(folder, 75_000);
        const { server, browsers, address, tokens } = await startForSeveral(folder, 21);
        const models = fork(new URL("timed-model-server.ts", import.meta.url));
        const [baseUrl] = (await once(models, "message")) as [string];
        // Of the 21 people the first does the worst and 20 read. That person's token, `tokens[0]`,
        // is handed to the other process below.
        const [worst, ...readers] = browsers;
        if (!worst) throw new Error("Somebody has to do the worst.");
        const provider = { id: "timed", type: "openai-compatible", name: "Timed" } as const;
        await worst.call("providers.save", { ...provider, baseUrl, parallelRequests: 20 });
        // Collected here instead of by `middleDelay`, because this figure wants the largest delay
        // and not the middle one.
        const delays: number[] = [];
        const hear: Hear = (text) => {
          const now = performance.timeOrigin + performance.now();
          for (const sent of text.trim().split(" ")) delays.push(now - Number(sent));
        };
        const reading = readers.map((browser) => readAnswer(browser, hear));
        // The answers are under way, but not awaited yet: the worst has to happen while they
        // stream.
        await sleep(500);
        // In a process of their own: what they prepare must not hold up the readers here.
        const program = new URL("worst-person.ts", import.meta.url);
        // The exit tells that the worst is over; the readers then go on to the end of their
        // answers.
        await once(fork(program, [address, tokens[0] ?? ""]), "exit");
        await Promise.all(reading);
        models.kill();
        server.kill();
        await once(server, "exit");
        // A single late piece decides the value. There is no bare side, hence no ratio.
        return { value: Math.max(...delays) };
      }),
  },
];

/** Owned by the first account, once there is one. */
function fillWithMessages(folder: string, count: number): void {
  const database = openDatabase(join(folder, "velmora.db"));
  const tree = new MessageTree(database);
  // One transaction for all of them, since a commit for each of 75,000 rows would take far longer.
  database.transaction(() => {
    database.run(
      "INSERT INTO sessions (id, mode, title, created_at, updated_at) VALUES ('old', 'chat', '', 0, 0)",
    );
    for (let place = 0; place < count; place++) {
      // The last word repeats every 500 messages: message 1,234 ends in w234, and with 75,000
      // messages each such word occurs 150 times.
      const text = `a word and another, w${place % 500}`;
      // The cast to `never` turns off type checking for this object, so a changed message type
      // will not show up here as a compile error.
      tree.insert({
        ...{ id: `m${place}`, sessionId: "old", parentId: null, role: "user", kind: "normal" },
        ...{ parts: [{ type: "text", text }], createdAt: place },
      } as never);
    }
  });
  database.close();
}
