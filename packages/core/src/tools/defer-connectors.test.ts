/*
 * Tests when connectors' tools are held back and how they are let out again. The tools are echo
 * tools with a chosen name and description, which lets a test set their size exactly. The second
 * test starts from a history with one good and one failed load, then reads `available` again after
 * each run, since a load changes its answer.
 */
import { expect, test } from "vitest";
import { echoTool } from "../agent/turn/scripted-turn.ts";
import { call, madeMessage, result } from "../sessions/made-message.ts";
import type { ToolCallContext } from "./agent-tool.ts";
import { deferConnectors, shouldDeferConnectors } from "./defer-connectors.ts";

const tool = (name: string, description = "Does it.") => ({ ...echoTool, name, description });
const context: ToolCallContext = {
  sessionId: "s",
  messageId: "m",
  callId: "c",
  signal: new AbortController().signal,
  emit: () => {},
};

test("connectors' tools are held back when they take more than 24,000 characters", () => {
  const { name, inputSchema } = tool("mcp__a__b");
  // Name, schema and description then add up to exactly 24,000, which is not yet too much. `Read`
  // adds nothing to the sum, as it isn't a connector's tool.
  const room = 24_000 - name.length - JSON.stringify(inputSchema).length;
  expect(shouldDeferConnectors([tool(name, "x".repeat(room)), tool("Read")])).toBe(false);
  expect(shouldDeferConnectors([tool(name, "x".repeat(room + 1))])).toBe(true);
});

test("a tool can be called once it was loaded, also in an earlier run", async () => {
  const history = [
    madeMessage("assistant", [
      call("1", "ToolSearch", { names: ["mcp__a__old"] }),
      call("2", "ToolSearch", { names: ["mcp__a__failed"] }),
    ]),
    madeMessage("tool", [result("1", "Loaded"), result("2", "Unknown", true)]),
  ];
  const names = ["Read", "mcp__a__old", "mcp__a__failed", "mcp__a__new"];
  const { tools, available } = deferConnectors(
    names.map((name) => tool(name, `Does\n  ${name}.`)),
    history,
  );
  const search = tools.at(-1);
  const offered = () => available().map(({ name }) => name);
  expect(search?.description).toMatch(/\nmcp__a__new: Does mcp__a__new\.$/);
  expect(offered()).toEqual(["Read", "mcp__a__old", "ToolSearch"]);

  // `Read` isn't in the catalog, and one such name fails the whole call: `mcp__a__new` stays
  // unloaded and three tools remain.
  expect(await search?.run({ names: ["mcp__a__new", "Read"] }, context)).toMatchObject({
    isError: true,
  });
  expect(offered()).toHaveLength(3);
  await search?.run({ names: ["mcp__a__new"] }, context);
  expect(offered()).toEqual(["Read", "mcp__a__old", "mcp__a__new", "ToolSearch"]);
});
