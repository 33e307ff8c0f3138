/*
 * Runs real share servers on loopback ports and checks what they answer, byte for byte where it
 * matters. `share` starts a server over one stubbed listener and closes it when the test ends;
 * `exchange` writes raw text to a TCP socket, so tests can send requests that an HTTP client would
 * refuse to make. Each WebSocket that gets through lands in `clients`, from where tests play the
 * backend's side. The mocks are shared by all tests and reset before each, so a test queues the
 * results of `login` itself.
 */
import { once } from "node:events";
import { mkdir, rm, writeFile } from "node:fs/promises";
import { connect } from "node:net";
import { dirname, join } from "node:path";
import { text } from "node:stream/consumers";
import type { MessageTransport } from "@velmora/protocol/rpc/jsonrpc";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import WebSocket from "ws";
import { AccountError } from "../accounts/account-error.ts";
import { trialFolder } from "../trial-folder.ts";
import type { ShareListener, SocketSender } from "./share-listener.ts";
import { type ShareOptions, startShareServer } from "./share-server.ts";

/**
 * Sixty-four hex digits, the length of a SHA-256; `blobSource` knows this one and answers
 * undefined for others.
 */
const sha256 = "ab".repeat(32);
/**
 * Each digit is its own offset, so a range can be read off the answer.
 */
const bytes = new TextEncoder().encode("0123456789");
const user = { id: "1", username: "ada" } as never;

const login = vi.fn<ShareListener["login"]>();
const logout = vi.fn();
const log = vi.fn();
const ended = vi.fn();
/**
 * In the order of connecting, which tests rely on when they pick one by index.
 */
let clients: { transport: MessageTransport; sender: SocketSender }[];

const listener: ShareListener = {
  connect: (transport, sender) => {
    // All connections share one `ended`, so its call count is the number of connections that are
    // over.
    clients.push({ transport, sender });
    return ended;
  },
  // The space makes sure that a cookie is decoded: `good%20one` has to arrive here as `good one`.
  authenticate: (token) => (token === "good one" ? { user, sessionId: "s1" } : null),
  login,
  logout,
  blobSource: async (_userId, wanted) =>
    wanted === sha256
      ? {
          mime: "image/png",
          size: bytes.length,
          whole: () => new Blob([bytes]).stream(),
          // The end is inclusive, as in an HTTP range, but `slice` leaves its end out: 2 to 4
          // becomes `slice(2, 5)`, which is `234`.
          slice: (start, end) => bytes.slice(start, end + 1),
        }
      : undefined,
};

beforeEach(() => {
  vi.resetAllMocks();
  clients = [];
});

async function share(options: Partial<ShareOptions> = {}) {
  const logger = { info: log, error: log };
  // Port 0 lets the system pick a free port, so servers don't collide.
  const given = { port: 0, uiDir: null, name: "studio", logger, ...options };
  const server = await startShareServer(listener, given);
  let closing: Promise<void> | undefined;
  const close = () => {
    // A test may close the server itself; the cleanup afterwards then waits for that same closing
    // instead of starting another.
    closing ??= server.close();
    return closing;
  };
  onTestFinished(close);

  /** Sends exactly this, and gives all that is answered until the connection ends. */
  const exchange = async (sent: string) => {
    const socket = connect(server.port, "127.0.0.1");
    socket.write(sent);
    return text(socket);
  };
  // `exchange` resolves only when the server ends the connection, hence `Connection: close`. The
  // given headers come later and can replace it, as `upgrade` does.
  const send = (line: string, headers: Record<string, string> = {}, body = "") =>
    exchange(requestText(line, { Connection: "close", ...headers }, body));
  return { port: server.port, close, exchange, send };
}

function requestText(line: string, headers: Record<string, string>, body = ""): string {
  // A given Host replaces the default, but the length is always that of the body. It counts
  // characters, so bodies have to be ASCII.
  const all = { Host: "studio", ...headers, "Content-Length": body.length };
  const head = Object.entries(all).map(([name, value]) => `${name}: ${value}\r\n`);
  return `${line} HTTP/1.1\r\n${head.join("")}\r\n${body}`;
}

/**
 * The parts must follow the status line in this order, with anything between them, line breaks
 * included. Two answers on one connection can thus be matched at once.
 */
const answered = (status: number, ...parts: string[]) =>
  expect.stringMatching(
    new RegExp([`^HTTP/1.1 ${status} `, ...parts.map(RegExp.escape)].join("[^]*")),
  );

const upgrade = {
  Connection: "Upgrade",
  Upgrade: "websocket",
  "Sec-WebSocket-Version": "13",
  "Sec-WebSocket-Key": "dGhlIHNhbXBsZSBub25jZQ==",
};

test("only who names this computer as its neighbours do is answered", async () => {
  const { send } = await share();
  for (const Host of ["192.168.1.20:7340", "studio.local:7340", "STUDIO", "[fe80::1]:7340"]) {
    expect(await send("PUT /api/health", { Host })).toEqual(answered(200, '"name":"studio"'));
  }
  // A page under a public name that resolves to this computer would be same-origin to the browser,
  // so only the Host gives it away. One of these merely begins like a local address.
  for (const Host of ["velmora.example", "192.168.1.20.evil.example:7340", "a b", ""]) {
    for (const line of ["GET /api/health", "POST /api/auth/login", "GET /"]) {
      expect(await send(line, { Host }), Host).toEqual(answered(421, "Open Velmora on this"));
    }
    // Upgrades bypass the request handler, so they get the bare 403 of `ShareSockets` and not the
    // 421 with its hint.
    expect(await send("GET /api/ws", { ...upgrade, Host })).toEqual(answered(403));
  }
  // The Host is judged before the route, although one of the lines was a sign-in.
  expect(login).not.toHaveBeenCalled();
});

test("signing in sets a cookie, and refusals say why", async () => {
  const { exchange, send } = await share();
  const signIn = (body: string, headers = {}) => send("POST /api/auth/login", headers, body);
  // The blanks and capitals are gone by the time `login` is called with `ada`.
  const body = JSON.stringify({ username: " ADA ", password: "secret" });
  expect(await signIn(body, { Origin: "http://evil.example" })).toEqual(
    answered(403, "bad_origin"),
  );
  // The second request follows on the same connection, so its 200 shows that the refused body was
  // not taken for the start of the next request. Only the second asks to close, which ends the
  // exchange.
  const tooLong = requestText("POST /api/auth/login", {}, "x".repeat(1_000_000));
  const next = requestText("GET /api/health", { Connection: "close" });
  expect(await exchange(tooLong + next)).toEqual(answered(413, "too_large", "HTTP/1.1 200"));
  for (const wrong of ["{}", "no JSON"]) {
    expect(await signIn(wrong)).toEqual(answered(400, "invalid_input"));
  }
  expect(login).not.toHaveBeenCalled();

  login.mockResolvedValueOnce({ token: "t0ken", user });
  // Max-Age is in seconds: 30 × 24 × 60 × 60, thirty days. The line break pins that no attribute
  // follows, such as Secure, which would not suit plain HTTP.
  const cookie = "velmora_session=t0ken; HttpOnly; SameSite=Lax; Path=/; Max-Age=2592000\r\n";
  const signedIn = await signIn(body, { Origin: "http://studio", "User-Agent": "Browser" });
  expect(signedIn).toEqual(answered(200, cookie, '{"user":{"id":"1","username":"ada"}}'));
  expect(login).toHaveBeenCalledWith(
    { username: "ada", password: "secret" },
    { clientKind: "web", ip: "127.0.0.1", userAgent: "Browser", network: true },
  );
  login.mockRejectedValueOnce(new AccountError("invalid_credentials", "Wrong."));
  expect(await signIn(body)).toEqual(answered(400, '{"code":"invalid_credentials"'));
  login.mockRejectedValueOnce(new AccountError("rate_limited", "Wait."));
  expect(await signIn(body)).toEqual(answered(429, '"message":"Wait."'));
  // Unlike an `AccountError`, any other error is answered with a fixed sentence, and its own
  // message goes to the log.
  login.mockRejectedValueOnce(new Error("disk full"));
  expect(await signIn(body)).toEqual(answered(500, "Something went wrong."));
  expect(log).toHaveBeenLastCalledWith(
    "A request to the shared computer failed",
    expect.any(Error),
  );
});

test("signing out ends the sign-in of the cookie, and clears it in any case", async () => {
  const { send } = await share();
  const signOut = (headers: Record<string, string>) => send("POST /api/auth/logout", headers);
  const cleared = answered(200, "velmora_session=; HttpOnly; SameSite=Lax; Path=/; Max-Age=0");
  // `authenticate` gives null for this token, yet the browser still gets rid of its cookie.
  expect(await signOut({ Cookie: "velmora_session=old" })).toEqual(cleared);
  // Of two cookies with the same name the first counts; `other` would belong to no session.
  const Cookie = "a=b; velmora_session=good%20one; velmora_session=other";
  // Browsers send the origin `null` for sandboxed pages, so it must not pass as a missing one.
  expect(await signOut({ Cookie, Origin: "null" })).toEqual(answered(403, "bad_origin"));
  expect(logout).not.toHaveBeenCalled();
  expect(await signOut({ Cookie })).toEqual(cleared);
  expect(logout).toHaveBeenCalledExactlyOnceWith("s1");
});

test("files are for people who signed in, whole or in part", async () => {
  const { send } = await share();
  // The scheme is taken only in this spelling: `bearer` in lower case gets a 401.
  const Authorization = "Bearer good one";
  const path = `/api/blobs/${sha256}`;
  // Ten bytes have the offsets 0 to 9, so a range from 10 can't be met, and the 416 tells the
  // size. A path with 63 digits is no blob route at all, which is why its 404 reads differently
  // from that of an unknown blob. `%E0` is no complete UTF-8 sequence; such a cookie counts as no
  // sign-in and must not end in a 500.
  for (const [line, headers, answer] of [
    [`GET ${path}`, {}, answered(401, "unauthenticated")],
    [`GET ${path}`, { Authorization: "bearer good one" }, answered(401)],
    [`GET ${path}`, { Authorization }, answered(200, "private, max-age=31536000", "0123456789")],
    [`GET ${path}`, { Authorization, Range: "bytes=2-4" }, answered(206, "2-4/10", "\r\n\r\n234")],
    [`GET ${path}`, { Authorization, Range: "bytes=10-" }, answered(416, "bytes */10")],
    [`GET /api/blobs/${"0".repeat(64)}`, { Authorization }, answered(404, "Not found")],
    [`GET ${path.slice(0, -1)}`, { Authorization }, answered(404, "not_found")],
    [`GET ${path.toUpperCase()}`, { Authorization }, answered(404)],
    [`POST ${path}`, { Authorization }, answered(404, "not_found")],
    [`GET ${path}`, { Cookie: "velmora_session=%E0" }, answered(401)],
  ] as const) {
    expect(await send(line, headers), line).toEqual(answer);
  }
  // The length is that of the whole file, while nothing follows the blank line.
  expect(await send(`HEAD ${path}`, { Authorization })).toMatch(
    /content-length: 10\r\n.*\r\n\r\n$/is,
  );
});

test("the web app's pages and files are served, and nothing beside them", async () => {
  const folder = trialFolder();
  const uiDir = join(folder, "ui");
  // `ui-secret` lies beside `ui` and begins with its name, so comparing paths as mere text
  // prefixes would let it out.
  const files = {
    "ui/index.html": "the index",
    "ui/artifact-runtime/index.html": "the runtime",
    "ui/inline-visual.html": "the visual",
    "ui/about.HTML": "about",
    "ui/assets/app.js": "script",
    "ui/logo.svg": "logo",
    "ui-secret/key.txt": "secret",
  };
  for (const [name, content] of Object.entries(files)) {
    await mkdir(dirname(join(folder, name)), { recursive: true });
    await writeFile(join(folder, name), content);
  }

  const { send } = await share({ uiDir });
  const index = answered(200, "default-src 'self'", "\r\n\r\nthe index");
  // Whatever isn't a file below the folder gets the index with a 200, be it an address of the app,
  // a folder or a way out. `/..%2fui-secret%2fkey.txt` names a file that exists, and still gets
  // the index. Only paths that can't be read at all are a 400.
  for (const [line, answer] of [
    ["GET /", index],
    ["GET /settings/general?tab=1", index],
    ["GET /assets", index],
    ["GET /../../etc/passwd", index],
    ["GET /..%2f..%2f..%2f..%2fetc%2fpasswd", index],
    ["GET /..%2fui-secret%2fkey.txt", index],
    ["GET /logo.svg%00", index],
    ["GET /about.HTML", answered(200, "text/html", "default-src 'self'", "about")],
    ["GET /artifact-runtime/x.js", answered(200, "sandbox allow-scripts", "the runtime")],
    ["GET /inline-visual.html", answered(200, "sandbox allow-scripts", "the visual")],
    [
      "GET /assets/app.js",
      answered(200, "text/javascript", "Allow-Origin: *", "immutable", "script"),
    ],
    ["GET /logo.svg", answered(200, "image/svg+xml", "nosniff", "logo")],
    ["GET /100%2", answered(400, "Bad request")],
    ["GET //", answered(400, "Bad request")],
    ["POST /", answered(405, "Allow: GET, HEAD")],
  ] as const) {
    expect(await send(line), line).toEqual(answer);
  }
  expect(await send("HEAD /logo.svg")).toMatch(/Content-Length: 4\r\n.*\r\n\r\n$/s);

  // All three pages are needed: with one gone, even `/` is a 404 although the index is still
  // there, while the API goes on.
  await rm(join(uiDir, "inline-visual.html"));
  const withoutPages = await share({ uiDir });
  expect(log).toHaveBeenCalledWith(expect.stringMatching("build is missing"), { folder: uiDir });
  expect(await withoutPages.send("GET /")).toEqual(answered(404, "Not found"));
  expect(await withoutPages.send("GET /api/health")).toEqual(answered(200));
});

test("a socket carries messages for the sign-in and the kind of client that opened it", async () => {
  const { port, close } = await share();
  const origin = `http://localhost:${port}`;
  // Each socket is open before the next one starts, which keeps `clients` in the order of these
  // calls.
  const open = async (headers: Record<string, string>) => {
    const socket = new WebSocket(`ws://localhost:${port}/api/ws`, { headers });
    await once(socket, "open");
    return socket;
  };
  const Authorization = "Bearer its own";
  // With both a cookie and a bearer token, the cookie wins and makes the client a web one.
  await open({ Cookie: "velmora_session=good%20one", Authorization, Origin: origin });
  await open({ Authorization, "User-Agent": "Velmora Mobile/2 (Android)" });
  await open({ "User-Agent": "Velmora CLI 1" });
  // `CLIent` must not count as `CLI`, so it falls back to desktop.
  const socket = await open({ "User-Agent": "Velmora CLIent" });
  expect(clients.map(({ sender }) => [sender.client.clientKind, sender.token])).toEqual([
    ["web", "good one"],
    ["mobile", "its own"],
    ["cli", undefined],
    ["desktop", undefined],
  ]);
  expect(clients[0]?.sender).toMatchObject({ origin, client: { network: true } });

  const heard: unknown[] = [];
  const transport = clients[3]?.transport;
  transport?.onMessage((message) => heard.push(message));
  // Messages arrive in order, so once the last is heard, the binary one and the one that isn't
  // JSON have been dropped. The binary one would be valid JSON as text.
  for (const message of [Buffer.from("{}"), "no JSON", '{"id":1}']) socket.send(message);
  await vi.waitFor(() => expect(heard).toEqual([{ id: 1 }]));
  transport?.send({ jsonrpc: "2.0", method: "hello" });
  expect(String((await once(socket, "message"))[0])).toBe('{"jsonrpc":"2.0","method":"hello"}');

  socket.close();
  // One socket closed by its client gives one call; closing the server ends the other three, four
  // in all.
  await vi.waitFor(() => expect(ended).toHaveBeenCalledTimes(1));
  await close();
  await vi.waitFor(() => expect(ended).toHaveBeenCalledTimes(4));
});

test("sockets from elsewhere are refused, and none keeps the server from closing", async () => {
  const { port, send, close } = await share();
  for (const [line, headers] of [
    ["GET /api/ws", { Origin: "http://evil.example" }],
    ["GET /api/other", {}],
    ["GET //", {}],
  ] as const) {
    // Compared as a whole, so no refusal tells more than another.
    const refused = "HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n";
    expect(await send(line, { ...upgrade, ...headers })).toBe(refused);
  }
  expect(clients).toEqual([]);

  // With `allowHalfOpen`, this side doesn't close in return when the server does. `silent` never
  // sends a request, and `refused` has left the HTTP server's care by its upgrade, so each needs
  // its own way of being cut off.
  const silent = connect({ port, host: "127.0.0.1", allowHalfOpen: true });
  await once(silent, "connect");
  const refused = connect({ port, host: "127.0.0.1", allowHalfOpen: true });
  refused.write("GET / HTTP/1.1\r\nHost: a\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n");
  await once(refused, "data");
  await close();
  // Half-open sockets don't close by themselves and would outlive the test.
  for (const socket of [silent, refused]) socket.destroy();
});

test("a port that another program has can't be shared", async () => {
  const { port } = await share();
  // The first server still listens. The second fails before its cleanup is registered, so there is
  // nothing more to close.
  await expect(share({ port })).rejects.toMatchObject({
    name: "ShareError",
    message: `Port ${port} is in use by another program on this computer. Choose another port.`,
  });
});

test("whoever hasn't signed in sends little", async () => {
  const { port } = await share();
  const open = async () => {
    const socket = new WebSocket(`ws://localhost:${port}/api/ws`);
    await once(socket, "open");
    return socket;
  };
  const [stranger, person] = [await open(), await open()];
  // Lifts the limit for the second socket alone.
  clients[1]?.sender.onSignIn(true);
  const heard = vi.fn();
  clients[1]?.transport.onMessage(heard);
  // With its quotes 1,000,002 bytes: more than the 262,144 that a stranger may send, but within
  // what a signed-in client may.
  const long = JSON.stringify("x".repeat(1_000_000));
  person.send(long);
  stranger.send(long);
  await once(stranger, "close");
  await vi.waitFor(() => expect(heard).toHaveBeenCalledOnce());
  person.close();
});
