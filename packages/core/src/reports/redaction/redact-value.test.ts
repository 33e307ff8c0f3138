import { expect, test } from "vitest";
import { scrubError } from "./hide-addresses.ts";
import { redactPrefs, redactValue } from "./redact-value.ts";

const who = { home: "/home/ada", words: ["ada"] };

test("settings keep what helps and lose what is private", () => {
  const settings = {
    ...{ apiKey: `\${secret:own}`, token: `\${MY_TOKEN}`, password: "", secretKey: "abc" },
    addresses: [
      "http://192.168.1.5:11434/v1",
      "http://127.0.0.1:11434",
      "https://api.openai.com/v1",
    ],
    ...{
      host: "10.0.0.5",
      search: "searx.lan:8080",
      contact: "ada@home.example",
      version: "1.2.3",
    },
    ...{ folder: "/srv/x", drive: "C:\\x", prompt: "Be kind", note: "a ".repeat(13) },
    rules: [
      "Read(/srv/x/**)",
      "Read(~/a/b)",
      "Bash(type C:\\x\\y)",
      "Edit(src/a/b)",
      "run /compact",
    ],
    headers: { "X-Key": "abc" },
    command: `/usr/bin/node ${"x".repeat(20)}`,
    commands: ["KEY=abc/secret node"],
    args: ["--api-key", "abc", "--plain", "--key=a", "--dir=/srv/x", "/srv/x", random("a1"), "on"],
    ...{ ada: 5, off: null, list: Array.from({ length: 150 }, (_, index) => index) },
  };
  expect(redactValue(settings, who)).toEqual({
    ...{ apiKey: "<secret ref>", token: "<env ref>", password: "", secretKey: "<redacted>" },
    addresses: ["http://private network", "http://localhost:11434", "https://api.openai.com"],
    ...{ host: "<address>", search: "<address>", contact: "<email>", version: "1.2.3" },
    ...{ folder: "<path>", drive: "<path>", prompt: "<7 characters>", note: "<26 characters>" },
    rules: ["Read(<path>)", "Read(<path>)", "Bash(type <path>)", "Edit(src/a/b)", "run /compact"],
    headers: { "X-Key": "<redacted>" },
    command: "node <21 characters of arguments>",
    commands: ["command <5 characters of arguments>"],
    args: [
      ...["--api-key", "<redacted>", "--plain", "--key=<redacted>", "--dir=<path>", "<path>"],
      ...["<redacted>", "on"],
    ],
    ...{ "<private>": 5, off: null, list: [...settings.list.slice(0, 100), "<50 more>"] },
  });
});

const random = (piece: string) => piece.repeat(12);

test("what is nested too deep, or personal, is left out", () => {
  const nested = (levels: number): unknown => (levels === 0 ? 1 : { in: nested(levels - 1) });
  expect(JSON.stringify(redactValue(nested(12), who))).not.toContain("deep");
  expect(JSON.stringify(redactValue(nested(13), who))).toContain('"<too deep>"');
  expect(redactPrefs({ callMe: "A", git: {}, ssh: {}, language: "en" }, who)).toEqual({
    language: "en",
  });
  expect(redactPrefs(null, who)).toBeUndefined();
});

test.each([
  ["getaddrinfo ENOTFOUND shop.example", "getaddrinfo ENOTFOUND other host"],
  ["connect ECONNREFUSED 10.0.0.3:80, fd00::3:80", "connect ECONNREFUSED <address>, <address>"],
  [
    "connect ECONNREFUSED 127.0.0.1:80 at 12:30:45",
    "connect ECONNREFUSED 127.0.0.1:80 at 12:30:45",
  ],
  ["https://a:b@nas.corp/?key=abc&b for ada@a.example", "https://private network for <email>"],
  ["x".repeat(500), "x".repeat(400)],
])("the error %j becomes %j", (message, scrubbed) => {
  expect(scrubError(message, who)).toBe(scrubbed);
});
