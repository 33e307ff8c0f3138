import type { PermissionAnswer, PermissionRequest } from "@velmora/protocol/interactions";
import { expect, test } from "vitest";
import type { AddedConnector } from "../../agent/tool-services.ts";
import type { Approve } from "../approve.ts";
import { trialCall } from "../trial-call.ts";
import { createAddConnectorTool } from "./add-connector-tool.ts";
import { createAskUserTool } from "./ask-user-tool.ts";
import { createChangeDirectoryTool } from "./change-directory-tool.ts";
import { createExitPlanModeTool } from "./exit-plan-mode-tool.ts";

/** A person who gives this answer, and the cards that they saw. */
function person(answer: PermissionAnswer = { behavior: "allow" }) {
  const cards: PermissionRequest[] = [];
  const approve: Approve = async (_sessionId, card) => {
    cards.push(card);
    return answer;
  };
  return { cards, approve };
}

const QUESTION = {
  header: "Pick",
  options: [
    { label: "A", description: "" },
    { label: "B", description: "" },
  ],
  multiSelect: false,
};

test("answers come back by question, and a dismissed card is no error", async () => {
  const questions = ["One?", "Two?", "Three?"].map((question) => ({ ...QUESTION, question }));
  const ask = async (answers: Record<string, string>, about = questions) => {
    const tool = createAskUserTool(async () => ({ answers }));
    const { text, isError = false } = await trialCall([tool], "AskUser", { questions: about });
    return { text, isError };
  };
  expect(await ask({ "One?": "A", "Two?": " ", "Three?": "Neither" })).toEqual({
    isError: false,
    text: 'The person answered:\n"One?" = "A"\n"Three?" = "Neither"\nContinue with these answers in mind.',
  });
  expect(await ask({})).toMatchObject({
    isError: false,
    text: expect.stringMatching(/^The person dismissed the questions/),
  });
  expect(await ask({}, [questions, questions].flat().slice(0, 4))).toEqual({
    isError: true,
    text: "Each question must be different.",
  });
});

test.each<[object, PermissionAnswer, string, object]>([
  [{ path: " ../bank " }, { behavior: "allow" }, "Now in ../bank.", { from: "/shop" }],
  [{}, { behavior: "allow", path: "/bank" }, "Now in /bank.", { path: "", reason: "" }],
  [
    {},
    { behavior: "allow" },
    "No folder was chosen, so the session stays in /shop.",
    { host: null },
  ],
  [
    { path: "gone" },
    { behavior: "allow" },
    "Could not move to gone: It isn't there. The session stays in /shop.",
    {},
  ],
  [
    { path: "x" },
    { behavior: "deny", message: "Stay" },
    "The person declined to change the folder and said: Stay",
    {},
  ],
])("moving with %j, answered with %j", async (input, answer, text, card) => {
  const { cards, approve } = person(answer);
  const tool = createChangeDirectoryTool({
    approve,
    current: async () => ({ root: "/shop", host: null, scratch: false }),
    move: async (_sessionId, path) => {
      if (path === "gone") throw new Error("It isn't there.");
      return `Now in ${path}.`;
    },
  });
  expect((await trialCall([tool], "ChangeDirectory", input)).text).toBe(text);
  expect(cards).toMatchObject([{ input: card, suggestedRule: "" }]);
});

test("a card doesn't name a folder that was made for the conversation", async () => {
  const { cards, approve } = person();
  const current = async () => ({ root: "/tmp/scratch-1", host: null, scratch: true });
  const tool = createChangeDirectoryTool({ approve, current, move: async () => "" });
  await trialCall([tool], "ChangeDirectory", { path: "/shop" });
  expect(cards).toMatchObject([{ input: { from: "", noFolder: true } }]);
});

test("a plan is approved into the mode that the person picked, and only in plan mode", async () => {
  const present = async (mode: "planAuto" | "default", answer?: PermissionAnswer) => {
    const { cards, approve } = person(answer);
    const modes: string[] = [];
    const setMode = async (_sessionId: string, chosen: string) => void modes.push(chosen);
    const tool = createExitPlanModeTool({ approve, setMode, mode: async () => mode });
    const { text } = await trialCall([tool], "ExitPlanMode", { plan: "Bake." });
    return { text, modes, asked: cards.length };
  };
  expect(await present("planAuto")).toMatchObject({
    modes: ["default"],
    text: expect.stringContaining(
      "is now Ask. Edits and commands still ask for approval. Start implementing",
    ),
  });
  expect(await present("default")).toMatchObject({
    asked: 0,
    text: expect.stringMatching(/^Plan mode is off/),
  });
  expect(await present("planAuto", { behavior: "deny", message: "Less sugar" })).toMatchObject({
    modes: [],
    text: "The person wants changes to the plan: Less sugar\nStay in plan mode, revise the plan and present it again.",
  });
});

const READY: AddedConnector = {
  where: "Settings › Connectors",
  state: "ready",
  tools: ["mcp__a__b"],
};

test.each<[object, Partial<AddedConnector>, object, string]>([
  [
    { url: "https://a.example/mcp" },
    {},
    { type: "http", url: "https://a.example/mcp" },
    "Added a to Settings › Connectors. Its tools are offered from your next step: mcp__a__b.",
  ],
  [
    { url: " http://localhost:80/sse/ " },
    { tools: [] },
    { type: "sse", url: "http://localhost/sse/" },
    "Added a to Settings › Connectors. It offers no tools.",
  ],
  [
    { url: "https://a.example/sse", transport: "http" },
    { state: "error", error: "No answer." },
    { type: "http" },
    "Added a to Settings › Connectors, but it can't connect: No answer. Tell the person; they find it there.",
  ],
  [
    { url: "https://a.example" },
    { state: "connecting" },
    { url: "https://a.example/" },
    "Added a to Settings › Connectors, but it can't connect: it is still connecting. Tell the person; they find it there.",
  ],
])("a connector is added from %j", async (input, added, card, text) => {
  const { cards, approve } = person();
  const tool = createAddConnectorTool({ approve, add: async () => ({ ...READY, ...added }) });
  expect((await trialCall([tool], "AddConnector", { name: "a", ...input })).text).toBe(text);
  expect(cards).toMatchObject([{ input: { name: "a", reason: "", ...card } }]);
});

test.each([
  ["ftp://a.example", "Give the http or https address of the MCP server."],
  ["a.example", "Give the http or https address of the MCP server."],
  [
    "https://ada@a.example",
    "Don't put credentials in the address: add it without them, and the person can add a key in Customize › Connectors.",
  ],
])("the person isn't asked about the address %s", async (url, text) => {
  const { cards, approve } = person();
  const tool = createAddConnectorTool({ approve, add: async () => READY });
  expect((await trialCall([tool], "AddConnector", { name: "a", url })).text).toBe(text);
  expect(cards).toEqual([]);
});
