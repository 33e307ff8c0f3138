/*
 * Checks the verdict `decide` gives a tool call and, in places, the reason, rule and warning that
 * come with it. The `judge` helper lays a few changes over one shared POSIX context, so a test
 * names just what differs from an ordinary session in /w. Tables of cases cover modes, working
 * folders and Windows paths, and smaller tests take guests, rules and connectors. One test bounds
 * the processor time spent on shell lines built to be slow. Two others put a chat's sandbox
 * through `sandboxDecide` and a plain chat through the context that `connectorContext` builds.
 */
import type { PermissionMode } from "@velmora/protocol/settings";
import { expect, test } from "vitest";
import { connectorContext } from "./connector-context.ts";
import { decide, PLAN_AUTO_NOTE } from "./decide.ts";
import type { JudgedCall, PermissionContext } from "./permission-decision.ts";
import { sandboxDecide } from "./sandbox-decide.ts";

/**
 * A connector's tool is listed here too, so the tables can show that being called read-only gets
 * it past Plan mode but doesn't get it allowed.
 */
const READ_ONLY = new Set("Read Glob Grep WebFetch Screenshot mcp__files__read".split(" "));

const context: PermissionContext = {
  mode: "default",
  rules: { allow: [], ask: [], deny: [] },
  cwd: "/w",
  home: "/home/u",
  projectRoot: "/w",
  roots: ["/w"],
  flavor: "posix",
  isReadOnly: (name) => READ_ONLY.has(name),
};

/**
 * The spread is shallow: a `rules` given in `change` replaces all three lists, so a test has to
 * pass allow, ask and deny together.
 */
const judge = (name: string, input: JudgedCall["input"], change: Partial<PermissionContext> = {}) =>
  decide({ name, input }, { ...context, ...change });

test("each mode treats each kind of tool its own way", () => {
  // The order counts: the six words of each verdict string below are matched with these modes by
  // position.
  const modes = [
    "default",
    "acceptEdits",
    "auto",
    "plan",
    "planAuto",
    "bypassPermissions",
  ] as const;
  // Writing /w/src/a.c, for example, is asked about in default, allowed in acceptEdits and auto,
  // denied in both Plan modes and allowed in bypass. Some paths hide their target:
  // `~/../../home/u/.ssh` climbs from /home/u to / and comes back to /home/u/.ssh, while
  // `.velmora/a/..//settings.json` is .velmora/settings.json. The Glob row also carries a harmless
  // `file_path`, to show that its `path` is what gets judged.
  const cases: [verdicts: string, name: string, input?: JudgedCall["input"]][] = [
    ["allow allow allow allow allow allow", "Read", { file_path: "src/a.c" }],
    ["allow allow allow allow allow allow", "Grep", { pattern: "x" }],
    ["ask ask allow ask allow allow", "Read", { file_path: "/usr/share/doc/x" }],
    ["ask ask review ask review allow", "Read", { file_path: "/home/u/.SSH/config" }],
    ["ask ask review ask review allow", "Glob", { path: "~/../../home/u/.ssh", file_path: "a" }],
    ["ask allow allow deny deny allow", "Write", { file_path: "/w/src/a.c" }],
    ["ask ask review deny deny allow", "Write", { file_path: "/w/.GIT/hooks/pre-commit" }],
    ["ask ask review deny deny allow", "Write", { file_path: "sub/.git" }],
    ["ask ask review deny deny allow", "Edit", { file_path: ".git./config" }],
    ["ask allow review deny deny allow", "Edit", { file_path: "app/.envrc" }],
    ["ask ask review deny deny allow", "Write", { file_path: ".velmora/a/..//settings.json" }],
    ["ask ask review deny deny allow", "Edit", { file_path: "../x" }],
    ["ask ask review deny deny allow", "NotebookEdit", { file_path: "a", notebook_path: "/x" }],
    ["ask ask review deny deny allow", "mcp__files__write"],
    ["ask ask review ask review allow", "mcp__files__read"],
    ["ask ask allow deny deny allow", "GenerateVideo"],
    ["allow allow allow deny deny allow", "ComputerAction", { actions: [{ action: "zoom" }] }],
    ["ask ask review deny deny allow", "ComputerAction", { actions: [{ action: "click" }] }],
    ["allow allow allow deny deny allow", "Browser", { action: "click" }],
    ["allow allow allow allow allow allow", "AddConnector"],
    ["allow allow review allow review allow", "FullControl", { action: "request" }],
    ["allow allow allow allow allow allow", "ExitPlanMode"],
    ["allow allow allow allow allow allow", "SendMessage", { to: "parent" }],
    ["ask ask review deny deny allow", "SendMessage", { to: "another session" }],
    ["allow allow allow allow allow allow", "TaskStop"],
  ];
  // The slice drops the input and keeps verdicts and name. The table is compared as one array, so
  // a failure shows all the wrong rows together.
  const judged = cases.map(([, name, input = {}]) =>
    [modes.map((mode) => judge(name, input, { mode }).behavior).join(" "), name, input].slice(0, 2),
  );
  expect(judged).toEqual(cases.map(([verdicts, name]) => [verdicts, name]));
});

test("a decision says why", () => {
  const auto = { mode: "auto" } as const;
  // With `offers` answering false for every tool, the refusal must not send the model to
  // ExitPlanMode, a tool it doesn't have.
  const bare = { mode: "plan", offers: () => false } as const;
  // Looking at the screen is normally allowed at once. With the whole screen in view, Auto mode
  // has to catch it before that step.
  const whole = { ...auto, screen: "whole" } as const;
  const look = { actions: [{ action: "screenshot" }] };
  const cases: [reason: string, name: string, JudgedCall["input"], Partial<PermissionContext>?][] =
    [
      [
        "Read reads /home/u/.ssh/config, which holds credentials or keys.",
        ...(["Read", { file_path: "/home/u/.ssh/config" }, auto] as const),
      ],
      ["Read wants to access /x, outside the workspace.", "Read", { file_path: "/x" }],
      [
        "Write changes .git/, which configures tools or the agent itself.",
        ...(["Write", { file_path: "/w/.git/hooks/x" }, auto] as const),
      ],
      [
        "Plan mode is on, so this can't run yet. Reading, searching, the web tools and sub-agents still work; present your plan with ExitPlanMode to start making changes.",
        ...(["Edit", {}, { mode: "plan" }] as const),
      ],
      [
        "Plan mode is on, so this can't run yet. Reading and searching still work; describe the changes you would make instead of making them.",
        ...(["Edit", {}, bare] as const),
      ],
      [PLAN_AUTO_NOTE, "Bash", { command: "ls" }, { mode: "planAuto" }],
      [
        "ComputerAction looks at the whole screen, not one app’s window.",
        "ComputerAction",
        look,
        whole,
      ],
      ["It only reads the page.", "Browser", { action: "read" }],
      ["It works in a tab of Velmora’s own.", "Browser", { action: "click" }],
    ];
  for (const [reason, name, input, change] of cases) {
    // The full sentence is compared, so rewording a reason in `decide` or in a helper it calls
    // means changing it here as well.
    expect(judge(name, input, change).reason).toBe(reason);
  }
  expect(decide({ name: "Read", input: {} }, null).behavior).toBe("deny");
});

test("in a guest's turn, the host approves what reaches beyond the folder", () => {
  // Auto is the default mode here because it is the one that would otherwise settle most of these
  // calls without asking a person.
  const guest = (name: string, input: JudgedCall["input"], mode: PermissionMode = "auto") =>
    judge(name, input, { mode, guest: true });
  expect(guest("GenerateVideo", {}).reason).toBe(
    "A guest’s turn uses the host’s provider for GenerateVideo.",
  );
  // Without a guest, Auto mode would allow the Read of /x and send the connector and the .git edit
  // to the reviewer. The acceptEdits row shows that the guest rule isn't tied to Auto mode.
  for (const decision of [
    guest("mcp__files__read", {}),
    guest("Read", { file_path: "/x" }),
    guest("Write", { file_path: ".git/config" }),
    guest("Write", { file_path: ".git/config" }, "acceptEdits"),
  ]) {
    expect(decision).toMatchObject({
      behavior: "ask",
      reason: expect.stringMatching(/the host approves that\.$/),
    });
  }
  // The same push in the host's own turn only gets a review; any warning in a guest's Auto turn
  // goes to a person.
  expect(guest("Bash", { command: "git push --force" }).behavior).toBe("ask");
});

test("a warning outlives the rule that allows or asks, and names it", () => {
  const command = "git push --force";
  const reason = "This command force-pushes, rewriting remote history.";
  const warning = "force-pushes, rewriting remote history";
  const rule = "Bash(git push *)";
  const allow = { mode: "auto", rules: { allow: [rule], ask: [], deny: [] } } as const;
  const ask = { mode: "auto", rules: { allow: [], ask: [rule], deny: [] } } as const;
  // The allow rule matches, yet the warning turns its "allow" into "review". The rule is still
  // reported, so the reader can see what would have let the command through.
  expect(judge("Bash", { command }, allow)).toEqual({ behavior: "review", reason, rule, warning });
  // An ask rule is stronger than Auto mode's reviewer: the verdict stays "ask" even though the
  // warning alone would give "review".
  expect(judge("Bash", { command }, ask)).toEqual({ behavior: "ask", reason, rule, warning });
});

test("Auto mode doesn't take rules that let anything run", () => {
  // Different spellings of a rule that covers any command, or any script of an interpreter or
  // runner. Spaces around the tool name make no difference.
  const broad = ["Bash", "Bash(*)", " Bash (:*)", "Bash(**)", "Bash(python3 *)", "Bash(npm run:*)"];
  const rules = { allow: [...broad, "Bash(node*)", "Agent"], ask: [], deny: [] };
  for (const command of ["python3 x.py", "node x.js", "npm run x"]) {
    expect(judge("Bash", { command }, { rules }).behavior).toBe("allow");
    // The expected object has no `rule`: in Auto mode the broad rules are dropped before matching,
    // so the call falls through to the general answer.
    expect(judge("Bash", { command }, { rules, mode: "auto" })).toEqual({
      behavior: "review",
      reason: "Bash needs your approval.",
    });
  }
});

test("relative paths in commands are read where the shell stands", () => {
  // A null `shellCwd` means nobody knows where the shell stands. Then `build` could be anywhere
  // and a person is asked, while the absolute /w/build can still be placed. From /w/packages/a,
  // `../b/dist` is /w/packages/b/dist, inside the workspace, but `../../..` climbs to /.
  const cases: [verdict: string, shellCwd: string | null, command: string][] = [
    ["ask", "/", "rm -rf build"],
    ["ask", null, "rm -rf build"],
    ["review", null, "rm -rf /w/build"],
    ["allow", "/w/packages/a", "rm -rf ../b/dist"],
    ["ask", "/w/packages/a", "rm -rf ../../.."],
    ["review", "/tmp/x", "rm -rf build"],
    ["allow", "/w/src", "cd /w && rm -rf dist"],
  ];
  for (const [verdict, shellCwd, command] of cases) {
    // The command is passed as the message, so a failure names its row.
    expect(judge("Bash", { command }, { mode: "auto", shellCwd }).behavior, command).toBe(verdict);
  }
  // Here the workspace itself lies in a scratch folder. Deleting something in it gets a review,
  // but deleting its root still has to reach a person.
  const inScratch = { mode: "auto", cwd: "/tmp/w", roots: ["/tmp/w"] } as const;
  expect(judge("Bash", { command: "rm -rf src" }, inScratch).behavior).toBe("review");
  expect(judge("Bash", { command: "rm -rf /tmp/w" }, inScratch).behavior).toBe("ask");
});

test("a Windows folder is judged by Windows' rules", () => {
  const windows = { cwd: "C:\\w", roots: ["C:\\w"], home: "C:\\u", flavor: "win32" } as const;
  const warnings = ["rm -r 'c:\\W\\Sub'", "rm -r '..\\x'", "rm -r '~\\x'"].map(
    (command) => judge("Bash", { command }, { ...windows, mode: "auto" }).warning,
  );
  expect(warnings).toEqual([
    undefined,
    "recursively deletes ..\\x, outside the workspace",
    "recursively deletes ~\\x, outside the workspace",
  ]);
});

test("lines made to overload the analysis are judged within moments", { timeout: 60_000 }, () => {
  const overloads = [
    "sudo ",
    "A=1 nohup ",
    '"$(',
    "$(",
    "`",
    "(",
    "a=(",
    "f() ",
    "<<a ",
    "cd a;",
    "-exec a ",
  ];
  // Each variable holds the one before it twice. Starting from 8 characters, V20 would be 8 ×
  // 2^20, over 8 million, if it were expanded without a limit.
  const doubling = Array.from({ length: 20 }, (_, at) => `V${at + 1}=$V${at}$V${at}`).join(";");
  // Sixty layers of `sh -c` around a command substitution, each of which opens a new level of
  // quoting.
  const nested = Array.from({ length: 60 }).reduce((inner: string) => `sh -c "$(${inner})"`, "x");
  const lines = [...overloads.map((each) => `find ${each.repeat(1_000)}`), nested];
  lines.push(`V0=abcdefgh;${doubling}; echo $V20`, ...overloads.map((each) => each.repeat(1_000)));
  const rules = { allow: ["Bash"], ask: [], deny: [] };
  // Processor time is measured instead of the clock, so waiting on a busy machine doesn't count.
  // The unit is microseconds: the limit is five seconds for all the lines together. The longer
  // test timeout leaves this check to do the failing.
  const before = process.cpuUsage();
  for (const command of lines) judge("Bash", { command }, { rules });
  expect(process.cpuUsage(before).user).toBeLessThan(5_000_000);
  // Even a rule that allows all of Bash can't approve a line that was too deep to take apart.
  const deep = judge("Bash", { command: `${"nohup ".repeat(20_000)}ls` }, { rules });
  expect(deep).toMatchObject({
    behavior: "ask",
    reason: "This command uses more nested or expanded text than can be checked.",
  });
});

test("a chat's sandbox has rules of its own", () => {
  const folder = { root: "/s", home: "/home/u", confined: true, flavor: "posix" } as const;
  // `confined` says whether the sandbox really holds commands in. If it doesn't, even `ls` gets a
  // review.
  const decideIn = (name: string, input: JudgedCall["input"], confined = true) =>
    sandboxDecide({ name, input }, { ...folder, confined });
  expect(decideIn("Read", { file_path: "/etc/passwd" })).toEqual({
    behavior: "deny",
    reason: "Read works only inside this chat's sandbox folder (/s); /etc/passwd is outside it.",
  });
  expect(decideIn("Bash", { command: "rm -rf /" })).toEqual({
    behavior: "deny",
    reason:
      "The sandbox doesn't allow this: the command recursively deletes /, outside the workspace.",
  });
  const reasons = [decideIn("Write", { file_path: "a" }), decideIn("Bash", { command: "ls" })];
  expect(reasons.map(({ behavior }) => behavior)).toEqual(["allow", "allow"]);
  expect(decideIn("Bash", { command: "ls" }, false)).toEqual({
    behavior: "review",
    reason: "A command in the chat sandbox.",
  });
});

test("a plain chat keeps only the rules for connectors", () => {
  const rules = { allow: ["mcp__a", "Read"], ask: [], deny: ["Bash", "mcp__b__*"] };
  const chat = connectorContext(rules, "/home/u");
  // Rules for built-in tools are dropped from every list, the deny rule for Bash included.
  expect(chat.rules).toEqual({ allow: ["mcp__a"], ask: [], deny: ["mcp__b__*"] });
  // In order: allowed by rule, denied by rule, no rule so the person is asked, and a tool that is
  // no connector's and needs no rule.
  const verdicts = ["mcp__a__x", "mcp__b__x", "mcp__c__x", "Time"].map(
    (name) => decide({ name, input: {} }, chat).behavior,
  );
  expect(verdicts).toEqual(["allow", "deny", "ask", "allow"]);
});

test("a connector’s rule allows nothing to another whose name begins like its own", () => {
  // The tool name can be read two ways: `x__list` of the connector `github`, or `list` of
  // `github__x`. Only `connector` tells them apart.
  const verdict = (list: "allow" | "deny", rule: string, connector: string) =>
    judge(
      "mcp__github__x__list",
      {},
      {
        connector,
        rules: { allow: [], ask: [], deny: [], [list]: [rule] },
      },
    ).behavior;
  for (const rule of ["mcp__github", "mcp__github__*"]) {
    expect([verdict("allow", rule, "github"), verdict("allow", rule, "github__x")]).toEqual([
      "allow",
      "ask",
    ]);
    // Refusing too much is the cautious side, so a deny rule keeps its wide reading.
    expect(verdict("deny", rule, "github__x")).toBe("deny");
  }
  for (const rule of ["mcp__github__x__*", "mcp__github__x__list"]) {
    expect(verdict("allow", rule, "github__x")).toBe("allow");
  }
});
