/*
 * Feeds sample inputs to the contract's input schemas and checks what comes out; no procedure is
 * carried out. The tables cover filled-in defaults and trimming, changes that must come through
 * untouched, and the values at and just beyond each limit. The last test covers an answer that
 * fits more than one kind. They all go through `read`, which finds the schema by method name in
 * one merged table.
 */
import { expect, test } from "vitest";
import type { Procedures } from "../contract-frame.ts";
import { libraryProcedures } from "./library.ts";
import { sessionsProcedures } from "./sessions.ts";
import { sharingProcedures } from "./sharing.ts";
import { workspacesProcedures } from "./workspaces.ts";

/**
 * The wide type lets `read` look a method up by any string. In the spreads, a later group would
 * silently win over an earlier one with the same key.
 */
const procedures: Procedures = {
  ...sessionsProcedures,
  ...workspacesProcedures,
  ...libraryProcedures,
  ...sharingProcedures,
};

function read(method: string, input: unknown) {
  const procedure = procedures[method];
  // A misspelt method stops the test with its name, so it can't pass for an input that was
  // refused.
  if (!procedure) throw new Error(`There is no ${method}.`);
  // `safeParse` reports a refusal as `success: false` without `data` instead of throwing, which
  // lets the limits test count refusals.
  return procedure.input.safeParse(input);
}

test.each([
  ["sessions.list", {}, { archived: "active", limit: 200 }],
  ["projects.create", { name: "Garden" }, { name: "Garden", description: "" }],
  ["artifacts.listAll", {}, { limit: 60 }],
  ["coop.join", { invite: "v1" }, { invite: "v1", models: "host" }],
  ["groups.create", { name: "  Trips " }, { name: "Trips" }],
])("%s hands on a whole, trimmed input", (method, input, handled) => {
  expect(read(method, input).data).toStrictEqual(handled);
});

// In an update, a field that wasn't sent must stay absent. If the description in `projects.update`
// had the default that `projects.create` gives it, pinning a project would also hand on an empty
// description. The rows with `null`, `false` and empty text show that such values survive as real
// changes.
test.each([
  ["sessions.update", { id: "s", archived: true }],
  ["sessions.update", { id: "s", groupId: null, effort: null }],
  ["groups.update", { id: "g", collapsed: false }],
  ["projects.update", { id: "p", pinned: true }],
  ["memory.update", { id: "m", details: "" }],
  ["coop.settings", { sessionId: "s", settings: { shareModels: false } }],
  ["coop.settings", { sessionId: "s", settings: { navigator: null } }],
])("%s adds nothing to a change: %j", (method, change) => {
  expect(read(method, change).data).toStrictEqual(change);
});

const inSession = { sessionId: "s" };
const inWorkspace = { workspaceId: "w" };
/**
 * Builds text of an exact length for the limits. With a space on each side, `text(80)` has 82
 * characters and still fits a group's name, because trimming comes before the length check.
 */
const text = (length: number) => "x".repeat(length);
const message = [{ type: "text", text: "Hello" }];
const uuid = "5f0c1f6e-8f3b-4f0e-9a52-0c6d1f2b7a11";

/** Each row: what is always sent, then for one field the values at its limits and those beyond. */
test.each<[string, object, string, unknown[], unknown[]]>([
  ["sessions.list", {}, "limit", [1, 500], [0, 501, 2.5]],
  ["sessions.create", { mode: "code" }, "scratch", [{}], [{ sshHost: text(256) }, true]],
  ["groups.create", {}, "name", [` ${text(80)} `], ["  ", text(81)]],
  ["chat.send", inSession, "parts", [message], [[], undefined]],
  ["chat.send", { ...inSession, parts: message }, "clientMutationId", [uuid], ["again"]],
  ["chat.goal", inSession, "goal", [null, ` ${text(4_000)} `], ["   ", text(4_001), undefined]],
  ["chat.react", { ...inSession, messageId: "m", on: true }, "emoji", [text(16)], ["", text(17)]],
  ["terminals.open", { ...inWorkspace, rows: 24 }, "cols", [2, 1_000], [1, 1_001]],
  ["git.stage", { ...inWorkspace, staged: true }, "paths", [[]], [Array(10_001).fill("a"), [""]]],
  [
    "codespaces.machines",
    {},
    "repo",
    ["a.b/c-d_e"],
    ["a", "a/", "a/b/c", "a/b?c", "../user", "a/.."],
  ],
  ["codespaces.delete", {}, "name", ["a-b1"], ["..", "a/b", "", "-a"]],
  [
    "codespaces.create",
    { repo: "a/b", machine: "m" },
    "idleTimeoutMinutes",
    [5, 240, undefined],
    [4, 241],
  ],
  ["loops.start", { ...inSession, prompt: "Go" }, "intervalMs", [1, 86_400_000], [0, 86_400_001]],
  ["loops.stop", inSession, "target", [null, "2"], [text(201), undefined]],
  ["artifacts.listAll", {}, "cursor", ["1700:a-b_c"], ["abc", "1700:", "1:a b"]],
  ["artifacts.setState", { id: "a", version: 1 }, "state", [text(20_000)], [text(20_001)]],
  ["coop.add", { ...inSession, role: "viewer" }, "userIds", [["a", "b", "c"]], [[], [..."abcd"]]],
  ["coop.add", { ...inSession, userIds: ["a"] }, "role", ["editor"], ["host"]],
  ["stats.summary", { mode: "chat", timezoneOffset: -840 }, "days", [7, 30, null, undefined], [14]],
  ["usage.summary", { timezoneOffset: 840 }, "days", [1, 366], [0, 367]],
])("%s %j keeps the limits of %s", (method, others, field, accepted, refused) => {
  // Each value is tried alone on top of the fields that are always sent. An `undefined` stands for
  // a field left out: accepted where it is optional, refused where it is required.
  const passes = (value: unknown) => read(method, { ...others, [field]: value }).success;
  // Comparing the leftover values with an empty list makes a failure show which values broke the
  // rule, not just that one did.
  expect(accepted.filter((value) => !passes(value))).toEqual([]);
  expect(refused.filter(passes)).toEqual([]);
});

// The sample fits the kind with `behavior` and also carries `answers`. The first matching kind
// wins and drops keys it doesn't know, so `answers` disappears; reordering the kinds in
// `InteractionAnswer` could change which one is read.
test("an answer is read as the first kind that it fits", () => {
  const answer = { behavior: "allow", answers: { Why: "Because" } };
  const respond = { sessionId: "s", interactionId: "i", answer };
  expect(read("chat.respond", respond).data).toMatchObject({ answer: { behavior: "allow" } });
  expect(read("chat.respond", respond).data).not.toHaveProperty("answer.answers");
});
