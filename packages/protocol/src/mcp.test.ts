/*
 * Checks the rules for connectors: the form of their names, what a configuration needs to be
 * usable, and how the stored form of a personal connector differs from the one sent. It also
 * covers the tool names that models see and the recognition of this machine's own hosts. The
 * schema cases compare messages where the wording matters to the person who reads it.
 */
import { expect, test } from "vitest";
import {
  EnvName,
  HeaderName,
  isLoopbackHost,
  McpServerConfig,
  McpServerName,
  mcpToolName,
  PersonalConnector,
  PersonalConnectorInput,
} from "./mcp.ts";

/**
 * Empty when parsing succeeded, so one comparison covers both acceptance and the exact list of
 * complaints.
 */
function messages(result: { error?: { issues: { message: string }[] } }): string[] {
  return result.error?.issues.map((issue) => issue.message) ?? [];
}

const nameMessage = "Use up to 64 letters, digits, - and _.";
const envMessage = "Letters, digits and _, not starting with a digit.";
const headerMessage = "Not a header name.";

// Each row holds a schema, names it accepts, names it refuses and the one message for all
// refusals. The long names sit on both sides of the limits of 64, 200 and 256 characters.
test.each([
  [McpServerName, ["x".repeat(64)], ["x".repeat(65), "", "a.b", "a b"], nameMessage],
  [EnvName, ["_PATH", "x".repeat(200)], ["1A", "", "A-B", "x".repeat(201)], envMessage],
  [HeaderName, ["X-`Key~", "x".repeat(256)], ["a:", "a b", "", "x".repeat(257)], headerMessage],
])("names with a form of their own say it", (schema, right, wrong, message) => {
  for (const name of right) expect(messages(schema.safeParse(name)), name).toEqual([]);
  for (const name of wrong) expect(messages(schema.safeParse(name)), name).toEqual([message]);
});

test("a connector is a local program unless it says otherwise", () => {
  expect(McpServerConfig.parse({ command: "notes" })).toEqual({
    type: "stdio",
    command: "notes",
    args: [],
    env: {},
    headers: {},
    enabled: true,
    disabledTools: [],
  });
  const unreachable = "stdio servers need a command; http and sse servers need a url.";
  // A `url` alone doesn't make a server remote: without a `type` it counts as stdio and lacks its
  // command.
  expect(messages(McpServerConfig.safeParse({ url: "https://mcp.test" }))).toEqual([unreachable]);
  // Both checks report, because a failed one doesn't keep the next from running.
  expect(messages(McpServerConfig.safeParse({ auth: "oauth" }))).toEqual([
    unreachable,
    "Only http and sse servers can sign in with OAuth.",
  ]);
  expect(McpServerConfig.safeParse({ type: "sse", url: "https://a", auth: "oauth" }).success).toBe(
    true,
  );
});

// The input schema leaves out the checks across fields, so an http connector without a `url`
// passes there and is refused only as a `PersonalConnector`.
test("a personal connector is checked when it is stored, not when it is sent", () => {
  const connector = { id: "a1", name: "notes", type: "http" };
  expect(PersonalConnectorInput.safeParse(connector).success).toBe(true);
  expect(messages(PersonalConnector.safeParse(connector))).toEqual([
    "stdio connectors need a command; http and sse ones need a url.",
  ]);
  // Ids take lower-case letters and digits, at most 32.
  for (const id of ["A", "a-b", "x".repeat(33)]) {
    expect(PersonalConnectorInput.safeParse({ ...connector, id }).success, id).toBe(false);
  }
});

test("the values of a personal connector may be kept, and their names are checked", () => {
  const save = (fields: object) =>
    PersonalConnectorInput.safeParse({ name: "notes", type: "stdio", ...fields });
  // Null has to survive parsing, as it stands for the value saved before.
  expect(save({ env: { TOKEN: null } }).data?.env).toEqual({ TOKEN: null });
  expect(save({ env: { TOKEN: "x".repeat(65_537) } }).success).toBe(false);
  // The message is that of the name's own rule, which `keyedRecord` passes on in place of the
  // record's general one.
  expect(messages(save({ env: { "1A": "x" } }))).toEqual([envMessage]);
  expect(messages(save({ headers: { "a b": "x" } }))).toEqual([headerMessage]);
});

test("tool names fit what providers take", () => {
  // The emoji becomes two underscores because the replacement works on UTF-16 units, and it has
  // two.
  expect(mcpToolName("my notes", "find.all😀")).toBe("mcp__my_notes__find_all__");
  // The prefix "mcp__notes__" takes 12 characters, so 52 of the tool's 80 remain.
  expect(mcpToolName("notes", "x".repeat(80))).toHaveLength(64);
  expect(mcpToolName("notes", "")).toBe("mcp__notes__");
});

test("hosts that are this machine", () => {
  // Case and surrounding brackets don't matter, and names below `localhost` count as well.
  for (const host of ["LOCALHOST", "[::1]", "app.localhost", "0.0.0.0", "127.999.0.1"]) {
    expect(isLoopbackHost(host), host).toBe(true);
  }
  // A loopback name or address at the start of a longer host name isn't enough.
  for (const host of [
    "::ffff:127.0.0.1",
    "localhost.example.com",
    "127.0.0.1.nip.io",
    "10.0.0.1",
  ]) {
    expect(isLoopbackHost(host), host).toBe(false);
  }
});
