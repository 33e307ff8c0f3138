// biome-ignore-all lint/suspicious/noTemplateCurlyInString: references look like that.
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { trialFolder } from "../trial-folder.ts";
import { looksLikeCredential } from "./credential-like.ts";
import { importClaudeCode } from "./import-claude-code.ts";

// Covers the order of the result: the home file's own connectors, then those of its projects, then
// the folders as given. `odd` and `broken` drop out, one for a type the schema refuses, the other
// for being no object.
test("connectors come from the home folder, its projects and the folders given", async () => {
  const home = trialFolder();
  const [one, two] = [join(home, "one"), join(home, "two")];
  for (const folder of [one, two]) mkdirSync(folder);
  // Two keys of 70 and 71 characters are alike in their first 60, so they collide once cut.
  const long = "x".repeat(70);
  const write = (path: string, content: unknown) =>
    writeFileSync(path, typeof content === "string" ? content : JSON.stringify(content));
  // `abc` is shorter than eight characters, so `API_KEY` isn't marked although its name fits.
  write(join(home, ".claude.json"), {
    mcpServers: {
      "my server": { command: "npx", env: { API_KEY: "abc", GITHUB_TOKEN: "ghp_0123456789" } },
      odd: { type: "socket", url: "http://a" },
      broken: "no entry",
    },
    projects: {
      "/work": { mcpServers: { web: { url: "https://a/?api_key=0123456789&token=0123456789" } } },
      "/other": {},
    },
  });
  // A value with `${` refers to a credential kept elsewhere and isn't marked.
  const headers = { Authorization: "Bearer 0123456789", "X-Token": "${TOKEN_OF_MINE}" };
  write(join(one, ".mcp.json"), {
    mcpServers: {
      "my.server": { type: "sse", url: "https://b", headers },
      [long]: { type: "streamable-http", url: "c" },
    },
  });
  write(join(two, ".mcp.json"), { mcpServers: { [`${long}2`]: { command: "d" } } });

  // The folder `none` doesn't exist, and adds nothing instead of failing the import.
  const found = await importClaudeCode(home, [one, join(home, "none"), two]);
  const sixty = "x".repeat(60);
  expect(found.map(({ name, config, secrets }) => [name, config.type, secrets])).toEqual([
    ["my-server", "stdio", [["env", "GITHUB_TOKEN"]]],
    ["web", "http", [["url"]]],
    ["my-server-2", "sse", [["headers", "Authorization"]]],
    [sixty, "http", []],
    [`${sixty}-2`, "stdio", []],
  ]);
  const sources = ["~/.claude.json", "~/.claude.json (/work)", join(one, ".mcp.json")];
  expect(found.slice(0, 3).map(({ source }) => source)).toEqual(sources);
  // Broken JSON counts as an empty file too.
  write(join(home, ".claude.json"), "{");
  expect(await importClaudeCode(home, [])).toEqual([]);
});

test("credentials among a program's arguments are found", async () => {
  const home = trialFolder();
  // Credentials sit in the query of an address and behind a header's name.
  const args = ["-y", "mcp-remote", "https://a/?key=0123456789", "--header", "X-Token: 0123456789"];
  args.push(
    "--api-key",
    "0123456789",
    "--token=0123456789",
    "--token=${TOKEN_OF_MINE}",
    "sk-12345",
  );
  const mcpServers = { remote: { command: "npx", args } };
  writeFileSync(join(home, ".claude.json"), JSON.stringify({ mcpServers }));
  const [found] = await importClaudeCode(home, []);
  // Each mark holds the argument's index as a string, here turned back into the argument.
  const marked = found?.secrets.map(([, index]) => args[Number(index)]);
  expect(marked).toEqual([args[2], args[4], args[6], "--token=0123456789", "sk-12345"]);
});

// `PATTERN` shows that `pat` counts at the end of a name alone. `token xoxb-1234` is recognised
// once its scheme is taken off, and seven characters are too few under any name.
test.each([
  ["DB_PASSWORD", "12345678", true],
  ["GITHUB_PAT", "12345678", true],
  ["PATTERN", "12345678", false],
  ["X-Value", "token xoxb-1234", true],
  ["X-Value", "eyJhbGciOi", true],
  ["X-Value", "something", false],
  ["API_KEY", "1234567", false],
  ["API_KEY", "${secret:key}", false],
])("%s=%s holds a credential: %s", (name, value, is) => {
  expect(looksLikeCredential(name, value)).toBe(is);
});
