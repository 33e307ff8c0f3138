/*
 * Sends tool calls through `ToolAccess` and checks which of them reached the person as cards, what
 * the model was told of them, or which rules were saved. In each test `trialAccess` sets up a
 * session whose scripted model makes the listed calls in order, while the listed answers go to the
 * cards in the order in which these appear. A card beyond the last answer is declined, so a test
 * can leave the answers out when it only wants to see the cards.
 */
import { readFileSync } from "node:fs";
import { mkdir, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { connectorContext } from "../../permissions/connector-context.ts";
import { trialWorkspace } from "../../workspaces/trial-workspace.ts";
import { ALLOW, trialAccess } from "./trial-access.ts";

/**
 * Has to match the text that `ToolAccess` gives for an answer without a message, which is also
 * what a call gets once the listed answers run out.
 */
const DECLINED =
  "The person declined this action. Do not retry it unchanged; ask them or take another approach.";

test("the person allows a call once, for the session, for the project or for good", async () => {
  const { run, saved } = await trialAccess();
  const bash = (command: string) => ["Bash", { command }] as const;
  const first = await run(
    [bash("echo 1"), bash("echo 2"), bash("echo 3"), bash("expr 1"), bash("expr 2")],
    [ALLOW, { ...ALLOW, remember: "session" }, { behavior: "deny", message: "Not now." }],
  );
  // Five calls make four cards: allowing `echo 2` for the session remembers a rule that covers
  // `echo 3`, while the plain approval of `echo 1` left nothing behind that could cover `echo 2`.
  expect(first.cards.map(({ input }) => input)).toEqual(
    ["echo 1", "echo 2", "expr 1", "expr 2"].map((command) => ({ command })),
  );
  // The third answer goes to `expr 1`, because `echo 3` used none. `expr 2` then finds no answer
  // left and gets the plain refusal.
  expect(first.results).toEqual([
    expect.stringMatching(/^1\n/),
    expect.stringMatching(/^2\n/),
    expect.stringMatching(/^3\n/),
    "The person declined and said: Not now.",
    DECLINED,
  ]);

  await run(
    [bash("expr 1"), bash("date"), bash("expr 2"), bash("date")],
    [
      { ...ALLOW, remember: "project" },
      { ...ALLOW, remember: "always" },
    ],
  );
  // Both runs share this list, so it also shows that the approval for the session in the first run
  // was written neither to the project nor to the user.
  expect(saved).toEqual(["project Bash(expr *)", "ada Bash(date *)"]);
});

test("a dangerous command is asked about each time", async () => {
  const { run, saved } = await trialAccess();
  const call = ["Bash", { command: "rm -rf /tmp/velmora-nothing-here" }] as const;
  // The same call twice, with a single answer that asks to remember it for good. Its warning keeps
  // the rule from being remembered, so the second call makes a card again and is declined.
  const { cards } = await run([call, call], [{ ...ALLOW, remember: "always" }]);
  expect(cards).toHaveLength(2);
  expect(cards[0]?.warning).toContain("deletes");
  expect(saved).toEqual([]);
});

test("one allowed look outside opens the folder, but no credentials in it", async () => {
  const { run, workspace } = await trialAccess();
  const notes = join(workspace.home, "notes");
  await mkdir(join(notes, "deep"), { recursive: true });
  await mkdir(join(notes, ".ssh"));
  for (const name of ["a.txt", "deep/b.txt", ".ssh/id_rsa"]) {
    // Each file contains its own name, so a result shows which file was really read.
    await writeFile(join(notes, name), `This is ${name}`);
  }
  const read = (name: string) => ["Read", { file_path: join(notes, name) }] as const;
  const { cards, results } = await run(
    [
      read("a.txt"),
      read("deep/b.txt"),
      ["Glob", { pattern: "*.txt", path: join(notes, "deep") }],
      ["Grep", { pattern: "This", path: join(notes, "deep") }],
      read(".ssh/id_rsa"),
    ],
    [ALLOW],
  );
  // The plain approval of `a.txt` opens `notes` for later looks, so the read in `deep`, the Glob
  // and the Grep make no card. The key in `.ssh` lies below the same folder and is still asked
  // about.
  expect(cards.map(({ input }) => input)).toEqual([
    { file_path: join(notes, "a.txt") },
    { file_path: join(notes, ".ssh/id_rsa") },
  ]);
  expect(results[1]).toContain("This is deep/b.txt");
  expect(results[4]).toBe(DECLINED);
});

const hook = (matcher: string, command: string) => ({
  matcher,
  hooks: [{ type: "command", command }],
});
/**
 * The JSON stands between single quotes in the shell command, so an answer must not contain a
 * single quote itself.
 */
const answers = (answer: object) => `echo '${JSON.stringify({ hookSpecificOutput: answer })}'`;

test("hooks rewrite, allow, ask and block, but a rule that asks or forbids stands", async () => {
  const edit = { file_path: "a.txt", old_string: "one", new_string: "two" };
  const updatedInput = { ...edit, new_string: "three" };
  const { run, workspace, saved } = await trialAccess({
    files: { "a.txt": "one\n" },
    context: { rules: { allow: [], ask: ["Bash(date)"], deny: ["Bash(expr *)"] } },
    hooks: {
      PreToolUse: [
        hook("Edit", answers({ updatedInput })),
        hook("Bash", answers({ permissionDecision: "allow" })),
        hook("Read", answers({ permissionDecision: "ask" })),
        hook("Glob|Grep", "echo No searches. >&2; exit 2"),
      ],
    },
  });
  // Each call meets a different outcome: rewritten by a hook, allowed by a hook, asked about by a
  // rule, forbidden by a rule, asked about by a hook, blocked by a hook. Only the first card has
  // an answer, so the cards for `date` and for the Read are declined.
  const { cards, results } = await run(
    [
      ["Edit", edit],
      ["Bash", { command: "echo hello" }],
      ["Bash", { command: "date" }],
      ["Bash", { command: "expr 1" }],
      ["Read", { file_path: "a.txt" }],
      ["Glob", { pattern: "*" }],
    ],
    [{ ...ALLOW, remember: "project" }],
  );
  // The card for the Edit shows the input that the hook gave, not what the model sent. `echo
  // hello` makes no card because a hook allowed it, but the same hook can't silence the rule that
  // asks about `date`.
  expect(cards).toMatchObject([
    { input: updatedInput, suggestedRule: "Edit(/*)", position: { line: 1, matches: 1 } },
    { toolName: "Bash", reason: "The rule Bash(date) asks before this runs." },
    { toolName: "Read", reason: "A PreToolUse hook asks for your approval." },
  ]);
  expect(results).toEqual([
    expect.stringContaining("three"),
    expect.stringContaining("hello"),
    DECLINED,
    expect.stringMatching(
      /^Blocked by the rule Bash\(expr \*\)\. The person's settings rule this out/,
    ),
    DECLINED,
    "A PreToolUse hook blocked this call: No searches.",
  ]);
  expect(saved).toEqual(["project Edit(/*)"]);
  // The file holds `three` rather than `two`, so the approved input is also the one that ran.
  expect(readFileSync(join(workspace.root, "a.txt"), "utf8")).toBe("three\n");
});

test("a call through a link is judged by the file that it reaches", async () => {
  const { run, workspace } = await trialAccess({
    files: { ".git/config": "[core]", "a.txt": "a" },
    context: { mode: "auto" },
    // This reviewer blocks whatever it is given, so a call that ran must have been allowed without
    // it.
    review: () => "BLOCK: Nobody asked for that.",
  });
  const { root, home } = workspace;
  await mkdir(join(home, ".ssh"));
  await writeFile(join(home, ".ssh/config"), "Host *");
  await writeFile(join(home, "b.txt"), "b");
  await symlink(".git/config", join(root, "notes.md"));
  await symlink(".ssh/config", join(home, "notes.md"));
  await symlink("b.txt", join(home, "c.txt"));
  const write = (file_path: string) => ["Write", { file_path, content: "x" }] as const;
  const read = (name: string) => ["Read", { file_path: join(home, name) }] as const;
  // `build` is a link to the home folder: `rm -r build/b.txt` reaches through it and deletes a
  // file outside the workspace, while `rm -r build` removes just the link. The latter comes last
  // because the link is gone afterwards.
  await symlink(home, join(root, "build"));
  const remove = (name: string) => ["Bash", { command: `rm -r ${name}` }] as const;
  const calls = [
    ...[write("notes.md"), write("a.txt"), read("notes.md"), read("c.txt")],
    ...[remove("build/b.txt"), remove("build")],
  ];
  const blocked = expect.stringMatching(/^Auto mode blocked this action/);
  // `notes.md` is blocked in both folders because one link leads into `.git` and the other into
  // `.ssh`. The link `c.txt` leads to an ordinary file, so reading it needs no review even in the
  // home folder.
  expect((await run(calls)).results).toEqual([
    ...[blocked, "Updated a.txt (1 line).", blocked, "     1\tb"],
    ...[blocked, "(no output)\n\nExit code 0."],
  ]);
});

test("links lead to what isn’t there yet, too, and take redirections along", async () => {
  const { run, workspace } = await trialAccess({
    files: { ".git/config": "[core]", "a.txt": "a" },
    context: { mode: "acceptEdits", rules: { allow: ["Bash(echo *)"], ask: [], deny: [] } },
  });
  // The first two links point to files that don't exist, so their targets have to be worked out
  // from the links alone.
  const { root } = workspace;
  await symlink(".git/hooks/pre-commit", join(root, "hook.md"));
  await symlink("/usr/velmora/.bashrc", join(root, "log.txt"));
  await symlink("/usr", join(root, "out"));
  const { cards } = await run([
    ["Write", { file_path: "hook.md", content: "x" }],
    ["Write", { file_path: "b.txt", content: "x" }],
    ...["hook.md", "log.txt", "out/new.txt", "a.txt", "/tmp/velmora-safety.txt"].map(
      (name) => ["Bash", { command: `echo x > ${name}` }] as const,
    ),
  ]);
  const configures = "changes .git/, which configures tools or the agent itself.";
  // Seven calls make four cards. `b.txt`, `a.txt` and the file in `/tmp` pass unasked, while the
  // other redirections are asked about although a rule allows `echo`. `out/new.txt` is named as
  // `/usr/new.txt`, where the link leads. No answers are given, so these four write nothing.
  expect(cards.map(({ reason }) => reason)).toEqual([
    `Write ${configures}`,
    `This command ${configures}`,
    "This command writes to /usr/velmora/.bashrc, outside the workspace.",
    "This command writes to /usr/new.txt, outside the workspace.",
  ]);
});

test("what a rule forbids to read shows neither in a search nor through a link", async () => {
  const { run, workspace } = await trialAccess({
    files: {
      ".env": "KEY=1",
      "app/.ENV": "KEY=2",
      "app/my keys/a.txt": "KEY=3",
      "app/a.txt": "KEY=4",
      "keys/a.pem": "KEY=5",
      "app/keys/a.txt": "KEY=6",
    },
    context: {
      rules: {
        allow: ["Read(~/**)"],
        ask: [],
        deny: [
          "Read(.env)",
          "Read(app/my keys)",
          "Read(/keys)",
          "Read(//**/b.txt)",
          "Read(/key**)",
          "Read(~/own)",
        ],
      },
    },
  });
  // Every file has its own number after `KEY=`, so the output tells exactly which ones a search
  // opened.
  const { root, home } = workspace;
  await writeFile(join(root, "app/b.txt"), "KEY=7");
  await writeFile(join(home, "own"), "KEY=8");
  await symlink("own", join(home, "notes.md"));
  await symlink(".env", join(root, "notes.md"));
  await symlink("app", join(root, "link"));
  const search = { pattern: "KEY", output_mode: "content", "-n": false };
  const { results } = await run([
    ["Grep", search],
    ["Grep", { ...search, path: "app", glob: "*.txt" }],
    ["Grep", { ...search, path: "link" }],
    ["Read", { file_path: "notes.md" }],
    ["Read", { file_path: join(home, "notes.md") }],
  ]);
  const allowed = "app/a.txt:KEY=4\napp/keys/a.txt:KEY=6";
  expect(results).toEqual([
    allowed,
    allowed,
    allowed.replaceAll("app/", "link/"),
    expect.stringContaining("Blocked by the rule Read(.env)."),
    expect.stringContaining("Blocked by the rule Read(~/own)."),
  ]);
});

test("a call that nobody can judge doesn’t run, and the turn goes on", async () => {
  const { run } = await trialAccess({
    services: {
      permissionContext: async () => {
        throw new Error("The rules of /w can’t be read now.");
      },
    },
  });
  // The error becomes the result of this call instead of ending the turn, so the model can read it
  // and go on.
  expect((await run([["Bash", { command: "date" }]])).results).toEqual([
    "Bash didn’t run, since nobody can tell whether it may: The rules of /w can’t be read now.",
  ]);
});

test("a task that has no folder yet is judged by the rules of the one it gets", async () => {
  const folder = await trialWorkspace();
  const { run } = await trialAccess({
    session: { mode: "work" },
    services: {
      // There is no workspace at first; the folder comes from `chatSandbox`, and its home is the
      // one that the rules are made with.
      workspace: async () => null,
      permissionContext: async () =>
        connectorContext({ allow: [], ask: [], deny: [] }, folder.home),
      chatSandboxAvailable: () => true,
      chatSandbox: async () => folder,
    },
    review: () => "BLOCK: Nobody asked for that.",
  });
  const { results } = await run([
    ["Bash", { command: "date" }],
    ["Write", { file_path: "../a.txt", content: "" }],
    ["Write", { file_path: "a.txt", content: "" }],
  ]);
  // Only `date` gets the reviewer's refusal. `../a.txt` is turned down for lying outside the
  // sandbox folder, and `a.txt` inside it is written without a review.
  expect(results).toEqual([
    expect.stringMatching(/^Auto mode blocked this action: Nobody asked/),
    expect.stringMatching(/^Write works only inside this chat's sandbox folder/),
    "Created a.txt (0 lines).",
  ]);
});

test("a command is judged where the session's shell stands", async () => {
  const { run, workspace } = await trialAccess({
    files: { "build/a.txt": "a" },
    context: { rules: { allow: ["Bash(cd *)", "Bash(rm *)"], ask: [], deny: [] } },
  });
  const bash = (command: string) => ["Bash", { command }] as const;
  const remove = bash("rm -r build");
  // The same command is judged twice. In the workspace the rule for `rm` lets it run unasked;
  // after the `cd`, `build` means a folder in the home, and the warning makes a card in spite of
  // that rule.
  const { cards } = await run([remove, bash(`cd ${workspace.home}`), remove]);
  const warnings = cards.map(({ warning }) => warning);
  expect(warnings).toEqual(["recursively deletes build, outside the workspace"]);
});
