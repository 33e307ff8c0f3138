/*
 * Checks the schemas of a problem report and its proof of work from both sides: valid samples come
 * back from parsing unchanged or with their defaults filled in, and samples with one fault are
 * refused. The fixtures hold little beyond the required fields, so a new required field breaks
 * them.
 */
import { expect, test } from "vitest";
import { ReportChat } from "./report-chat.ts";
import { ReportDiagnostics } from "./report-diagnostics.ts";
import { contentHashInput, leadingZeroBits, powInput } from "./report-proof.ts";
import { ReportChallenge, ReportEnvelope } from "./reports.ts";

const shot = { name: "shot0", mime: "image/webp", width: 1, height: 1, bytes: 1 };
/**
 * Its texts are already trimmed, which lets the parsed result equal it exactly.
 */
const envelope = {
  v: 1,
  kind: "issue",
  title: "App crashes",
  description: "It closes",
  app: { version: "1.0.0", surface: "web", mode: "web" },
  attachments: { chat: false, screenshots: [shot] },
  createdAt: 0,
};

test("an envelope passes as it is", () => {
  expect(ReportEnvelope.parse(envelope)).toEqual(envelope);
});

// Each row replaces one top-level field of the valid envelope, so that field alone can cause the
// refusal. The blank title is empty once trimmed, five screenshots exceed the limit of four, and
// the names end at shot3.
test.each([
  { v: 2 },
  { title: "  " },
  { attachments: { chat: false, screenshots: Array(5).fill(shot) } },
  { attachments: { chat: false, screenshots: [{ ...shot, name: "shot4" }] } },
])("an envelope with %j is refused", (fault) => {
  expect(ReportEnvelope.safeParse({ ...envelope, ...fault }).success).toBe(false);
});

// Missing `hardware` and `runtime` become empty objects, while other missing fields stay absent
// rather than null.
test("diagnostics hold at most 200 log lines, and nothing that wasn't found out", () => {
  const client = { os: { platform: "linux" } };
  expect(ReportDiagnostics.parse({ collectedAt: 0, client })).toEqual({
    collectedAt: 0,
    client: { ...client, hardware: {}, runtime: {} },
  });
  const log = Array(201).fill("line");
  expect(ReportDiagnostics.safeParse({ collectedAt: 0, log }).success).toBe(false);
});

test("an excerpt holds the messages of sub-agents", () => {
  const message = (parts: object[]) => ({
    index: 0,
    role: "assistant",
    kind: "message",
    createdAt: 0,
    parts,
  });
  const call = (messages: object[]) => ({
    type: "tool_call",
    id: "1",
    name: "Agent",
    input: "{}",
    child: { title: "Look", mode: "code", status: "done", messageCount: 1, messages },
  });
  // Puts a part two levels deep: message, tool call, the sub-agent's message, part. An unknown
  // type there must fail the whole excerpt, which shows that the recursive schemas check the inner
  // messages too.
  const chat = (innermost: object) => ({
    session: { mode: "code", title: "Fix", status: "idle", createdAt: 0, updatedAt: 0 },
    coverage: { total: 1, included: 1, omitted: [], shortened: 0 },
    messages: [message([call([message([innermost])])])],
  });
  const text = chat({ type: "text", text: "Found" });
  expect(ReportChat.parse(text)).toEqual(text);
  expect(ReportChat.safeParse(chat({ type: "video" })).success).toBe(false);
});

test("the proof of work counts the hash's leading zero bits", () => {
  // Two zero bytes give 16 bits and 0x1f, binary 00011111, adds three: 19. A hash of 32 zero bytes
  // runs to its end and gives 256.
  expect([[0, 0, 0x1f, 0], [0x80], [1], Array(32).fill(0)].map(leadingZeroBits)).toEqual([
    19, 0, 7, 256,
  ]);
  // A challenge may ask for at most 30 bits.
  expect(ReportChallenge.safeParse({ challenge: "c", bits: 31, expiresAt: 0 }).success).toBe(false);
});

// The order and the separators are part of what is hashed, so changing either would make the two
// sides compute different hashes.
test("the proof of work covers the parts in their order", () => {
  const parts = [
    { name: "report", sha256: "abc" },
    { name: "shot0", sha256: "def" },
  ];
  expect(contentHashInput(parts)).toBe("report:abc\nshot0:def");
  expect(powInput("c", "h", "0")).toBe("c:h:0");
});
