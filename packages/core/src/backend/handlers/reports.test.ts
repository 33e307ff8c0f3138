import type { AppContract } from "@velmora/protocol/rpc/contract";
import type { CallInput } from "@velmora/protocol/rpc/jsonrpc";
import { expect, test, vi } from "vitest";
import { ReportSendError } from "../../reports/report-send-error.ts";
import type { ChatFacts, DiagnosticsFacts, Report } from "../areas/reports.ts";
import { trialBackend } from "./trial-backend.ts";

const title = "The window stays blank";
const description =
  "After I woke the computer up, the window stayed blank until I started it again.";
const report: CallInput<AppContract, "reports.submit"> = {
  kind: "issue",
  title,
  description,
  app: { version: "1", surface: "desktop", mode: "desktop-local" },
  diagnostics: null,
  chat: null,
  screenshots: [],
};

test("a report goes out trimmed and checked, and its refusal comes back as it was said", async () => {
  const { person, services } = await trialBackend({ env: { VELMORA_REPORTS_URL: "http://own" } });
  const ada = await person("ada");
  const sent: Report[] = [];
  const submit = vi.fn(async (one: Report) => {
    sent.push(one);
    return { id: "r1", receivedAt: 5 };
  });
  const screenshot = (
    name: string,
    {
      mime,
      width,
      height,
      dataBase64,
    }: { mime: "image/png"; width: number; height: number; dataBase64: string },
  ) => (dataBase64 ? { name, mime, width, height, bytes: new Uint8Array(3) } : `${name} is empty.`);
  Object.assign(services.reports, { submit, screenshot });

  const refused = [
    [{ title: "  ", description: "x" }, "Give it a title."],
    [{ description: "x" }, "Say a little more"],
  ] as const;
  for (const [change, message] of refused) {
    const answer = ada.call("reports.submit", { ...report, ...change });
    await expect(answer).rejects.toMatchObject({
      message: expect.stringContaining(message),
      data: { code: "invalid_request" },
    });
  }
  const shot = { mime: "image/png", dataBase64: "AAAA", width: 4, height: 2 } as const;
  const empty = { ...report, screenshots: [shot, { ...shot, dataBase64: "" }] };
  await expect(ada.call("reports.submit", empty)).rejects.toThrow("shot1 is empty.");

  const full = { ...report, title: ` ${title} `, contact: " ", screenshots: [shot] };
  expect(await ada.call("reports.submit", full)).toEqual({ id: "r1", receivedAt: 5 });
  expect(submit.mock.calls[0]).toMatchObject([{}, { baseUrl: "http://own" }, {}]);
  expect(sent[0]?.envelope).toEqual({
    v: 1,
    kind: "issue",
    title,
    description,
    app: report.app,
    attachments: {
      chat: false,
      screenshots: [{ name: "shot0", mime: "image/png", width: 4, height: 2, bytes: 3 }],
    },
    createdAt: expect.any(Number),
  });

  submit.mockRejectedValueOnce(new ReportSendError("Too many today.", 429));
  const limited = { message: "Too many today.", data: { code: "rate_limited" } };
  await expect(ada.call("reports.submit", report)).rejects.toMatchObject(limited);
  await ada.call("settings.set", { path: ["reports", "enabled"], value: false });
  const off = { data: { code: "forbidden" } };
  await expect(ada.call("reports.submit", report)).rejects.toMatchObject(off);
});

test("a report's chat is one that the person may watch", async () => {
  const { person, services } = await trialBackend({ surface: "web" });
  const root = await person("root");
  const ada = await person("ada");
  const { id } = await ada.call("sessions.create", { mode: "chat" });
  const child = await services.sessions.create({ mode: "chat", parentSessionId: id, title: "Sub" });
  const other = await services.sessions.create({ mode: "chat" });
  const diagnostics = vi.fn(async (_facts: DiagnosticsFacts) => null);
  const chatExcerpt = vi.fn(async (_facts: ChatFacts) => null);
  Object.assign(services.reports, { diagnostics, chatExcerpt });
  const ask = { kind: "issue", diagnostics: true, chatSessionId: id } as const;
  await expect(root.call("reports.prepare", ask)).rejects.toThrow("no longer exists");

  diagnostics.mockClear();
  expect(await ada.call("reports.prepare", ask)).toEqual({ diagnostics: null, chat: null });
  const about = diagnostics.mock.calls[0]?.[0];
  expect(about).toMatchObject({ kind: "server", providerStatus: [], connectors: [] });
  expect(about?.counts()).toEqual({ users: 2, sessions: 3, messages: 0, workspaces: 0 });
  expect(about?.dataBytes()).toBeGreaterThan(10_000);
  const chat = chatExcerpt.mock.calls[0]?.[0];
  expect(chat).toMatchObject({
    session: { id, coop: false },
    messages: [],
    usage: { requests: 0 },
  });
  expect(await chat?.child(child.id)).toMatchObject({ title: "Sub", messages: [] });
  expect(await chat?.child(other.id)).toBeUndefined();
});
