import { homedir } from "node:os";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import type { CallInput } from "@velmora/protocol/rpc/jsonrpc";
import { startMediaServer } from "@velmora/testkit/media-server/media-server";
import { ReportCollector } from "@velmora/testkit/report-collector";
import { expect, onTestFinished, test } from "vitest";
import { call, madeMessage } from "../../sessions/made-message.ts";
import { trialBackend } from "./trial-backend.ts";

const key = `sk-ant-${"a1B2".repeat(10)}`;
const report: CallInput<AppContract, "reports.submit"> = {
  kind: "issue",
  title: "The window stays blank",
  description: "After I woke the computer up, the window stayed blank until I started it again.",
  app: { version: "1", surface: "desktop", mode: "desktop-local" },
  diagnostics: null,
  chat: null,
  screenshots: [],
};
const png = Buffer.from("\x89PNG\r\n\x1a\n and so on", "latin1").toString("base64");
const shot = { mime: "image/png", dataBase64: png, width: 4, height: 2 } as const;

async function trialReports() {
  const collector = new ReportCollector();
  const server = await startMediaServer(collector);
  onTestFinished(() => server.close());
  const backend = await trialBackend({
    surface: "web",
    env: { VELMORA_REPORTS_URL: `${server.url}/` },
  });
  return { ...backend, collector, server, root: await backend.person("root") };
}

test("what the person saw is what is sent, and it holds no secret", async () => {
  const { services, collector, person } = await trialReports();
  const provider = {
    ...{ id: "own", type: "openai", name: "Ours", baseUrl: "https://nas.fritz.example/v1" },
    ...{ apiKey: key, headers: { "X-Team": "team-secret" }, enabled: false },
  };
  await services.settings.set("global", ["providers"], [provider]);
  const ada = await person("ada");
  await ada.call("prefs.set", { path: ["callMe"], value: "Countess" });
  const { id } = await ada.call("sessions.create", { mode: "chat" });
  const child = await services.sessions.create({ mode: "chat", parentSessionId: id, title: "Sub" });
  const say = (sessionId: string, message: ReturnType<typeof madeMessage>) =>
    services.sessions.appendMessage({ ...message, sessionId });
  await say(child.id, madeMessage("assistant", "Found it", { id: "found" }));
  const env = `PORT=80\nDB_PASSWORD=hunter22\nKEY=${key}`;
  const work = { ...call("c1", "Task", { path: `${homedir()}/x`, env }), childSessionId: child.id };
  await say(id, madeMessage("assistant", [`Your key is ${encodeURIComponent(`/${key}`)}`, work]));

  const ask = { kind: "issue", diagnostics: true, chatSessionId: id } as const;
  const shown = await ada.call("reports.prepare", ask);
  expect(shown.diagnostics).toMatchObject({
    backend: { kind: "server", counts: { users: 2, sessions: 2, messages: 2 } },
    providers: [{ type: "openai", host: "other host", enabled: false, keySet: true }],
    settings: { providers: [{ apiKey: "<redacted>", headers: { "X-Team": "<redacted>" } }] },
  });
  const [said] = shown.chat?.messages ?? [];
  expect(said?.parts).toMatchObject([
    { text: "Your key is /<token>" },
    { name: "Task", child: { title: "Sub", messages: [{ parts: [{ text: "Found it" }] }] } },
  ]);

  // The person takes the settings out and adds a picture.
  const { settings: _, ...diagnostics } = shown.diagnostics ?? { collectedAt: 0 };
  const changed = { ...report, title: ` ${report.title} `, contact: " ", diagnostics };
  const receipt = await ada.call("reports.submit", {
    ...changed,
    ...{ chat: shown.chat, screenshots: [shot] },
  });
  const [sent] = collector.reports;
  expect(receipt.id).not.toBe("");
  expect(sent?.chat).toEqual(shown.chat);
  expect(sent?.envelope).toEqual({
    ...{ v: 1, kind: "issue", title: report.title, description: report.description },
    ...{ app: report.app, diagnostics, createdAt: expect.any(Number) },
    attachments: {
      chat: true,
      screenshots: [{ name: "shot0", mime: "image/png", width: 4, height: 2, bytes: 18 }],
    },
  });
  for (const secret of [key.slice(7), "hunter22", "team-secret", "nas.fritz", "Countess"]) {
    expect(sent?.text).not.toContain(secret);
  }
});

test("people are told why a report isn't sent", async () => {
  const { collector, server, root: ada } = await trialReports();
  const submit = (change: Partial<typeof report> = {}) =>
    ada.call("reports.submit", { ...report, ...change });
  const refused = [
    [{ title: "  ", description: "x" }, "Give it a title."],
    [{ description: "x" }, "Say a little more"],
    [{ screenshots: [shot, { ...shot, dataBase64: "" }] }, "A screenshot is empty."],
  ] as const;
  for (const [change, message] of refused) {
    await expect(submit(change as Partial<typeof report>)).rejects.toMatchObject({
      message: expect.stringContaining(message),
      data: { code: "invalid_request" },
    });
  }

  collector.most = 0;
  const busy = { message: expect.stringContaining("Too many"), data: { code: "rate_limited" } };
  await expect(submit()).rejects.toMatchObject(busy);
  collector.outage = () => new Response("<h1>Oops</h1>", { status: 500 });
  const failed = {
    message: "The report server answered HTTP 500.",
    data: { code: "report_failed" },
  };
  await expect(submit()).rejects.toMatchObject(failed);
  collector.outage = () => Response.json({ hello: "there" });
  await expect(submit()).rejects.toThrow("an answer Velmora does not understand. Try again later.");
  await server.close();
  await expect(submit()).rejects.toThrow("Couldn't reach the report server.");

  await ada.call("settings.set", { path: ["reports", "enabled"], value: false });
  const off = { data: { code: "forbidden" } };
  await expect(submit()).rejects.toMatchObject(off);
  const ask = { kind: "issue", diagnostics: true, chatSessionId: null } as const;
  await expect(ada.call("reports.prepare", ask)).rejects.toMatchObject(off);
});

test("a report's chat is one that the person may watch, with none but its own sub-agents", async () => {
  const { services, root, person } = await trialReports();
  const ada = await person("ada");
  const { id } = await ada.call("sessions.create", { mode: "chat" });
  const other = await services.sessions.create({ mode: "chat" });
  const work = { ...call("c1", "Task"), childSessionId: other.id };
  await services.sessions.appendMessage({ ...madeMessage("assistant", [work]), sessionId: id });
  const ask = { kind: "issue", diagnostics: false, chatSessionId: id } as const;
  await expect(root.call("reports.prepare", ask)).rejects.toThrow("no longer exists");
  const { chat } = await ada.call("reports.prepare", ask);
  expect(chat?.messages[0]?.parts).toEqual([
    { type: "tool_call", id: "c1", name: "Task", input: "{}" },
  ]);
});
