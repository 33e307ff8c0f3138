/*
 * Exercises permission rules in both directions, with calls written as short strings that `toCall`
 * turns into tool inputs. Rule texts go through `parseRule` and then `ruleMatches`, under a POSIX
 * or a Windows context. Rules that `suggestRule` offers are compared with the expected text, and
 * those for tools other than Bash are parsed again to prove that they cover the call they came
 * from. `credentialPath` is tested by itself, from path to the kind of secret.
 */
import { expect, test } from "vitest";
import { credentialPath } from "./credential-path.ts";
import { parseRule, ruleMatches } from "./permission-rule.ts";
import { suggestRule } from "./suggest-rule.ts";

/**
 * The working folder is also the project root, so `/src/x` and `./src/x` in a specifier both lead
 * to `/w/src/x`, while `//src/x` stays at the root of the disk.
 */
const posix = { cwd: "/w", home: "/h", projectRoot: "/w", flavor: "posix" } as const;
const windows = { cwd: "C:\\w", home: "C:\\h", projectRoot: "C:\\w", flavor: "win32" } as const;

/** A call from its tool and the input that rules read of it. */
function toCall(written: string) {
  // Only one blank after the tool's name is dropped, so `Bash` with two blanks still has a
  // command, made of one blank. `⏎` stands for a line break, which lets a heredoc fit in one table
  // entry.
  const [, name = "", value = ""] = /^(\S+) ?(.*)$/s.exec(written.replaceAll("⏎", "\n")) ?? [];
  const fields = {
    Bash: "command",
    WebFetch: "url",
    Agent: "subagent_type",
    Task: "subagent_type",
  };
  const others = { Skill: "skill", Glob: "path", Grep: "path", NotebookEdit: "notebook_path" };
  // Tools without an entry, such as Read, Edit or SaveImage, get `file_path`, which `pathInput`
  // reads for them.
  const field = { ...fields, ...others }[name] ?? "file_path";
  // Without a value the field is left out rather than empty. That is how `Glob` alone comes to
  // search the working folder, while `Read` alone names no path and matches no path specifier.
  return { name, input: value === "" ? {} : { [field]: value } };
}

test("a rule covers the calls that it names", () => {
  const cases: [rule: string, covered: string[], others: string[]][] = [
    ["Bash()", ["Bash ls"], ["Read a"]],
    ["Bash(ls", [], ["Bash ls"]],
    [" Bash ( ls * ) ", [], ["Bash ls", "Bash ls a"]],
    [
      "Bash(npm run test:*)",
      ["Bash npm run test", "Bash npm run test -- -u"],
      ["Bash npm run tests"],
    ],
    ["Bash(git status)", ["Bash git status "], ["Bash git status -s"]],
    ["Bash(git * main)", ["Bash git push origin main"], ["Bash git main", "Bash git push main x"]],
    ["Bash(a*b*a)", ["Bash aba"], ["Bash ab", "Bash aa"]],
    ["mcp__files", ["mcp__files", "mcp__files__read"], ["mcp__filesystem__read"]],
    ["mcp__files__*", ["mcp__files__read"], ["mcp__files"]],
    ["mcp__files__read", ["mcp__files__read"], ["mcp__files__read_all"]],
    ["Edit", ["Write a", "NotebookEdit a", "SaveImage a"], ["Read a"]],
    ["Write", ["Write a"], ["Edit a"]],
    ["Write(a)", [], ["Write a"]],
    [
      "WebFetch(domain:a.b)",
      ["WebFetch https://A.b/", "WebFetch http://x.a.b./"],
      ["WebFetch https://xa.b"],
    ],
    ["WebFetch(a.b)", [], ["WebFetch https://a.b"]],
    ["Skill(review)", ["Skill review", "Skill tools:review"], ["Skill preview"]],
    ["Agent(explorer)", ["Agent explorer", "Task explorer"], ["Agent x"]],
    ["Read(//etc/**)", ["Read /etc/hosts", "Read /etc/ssh/x"], ["Read /etcetera", "Read"]],
    ["Read(//etc)", ["Read /etc/ssh/x", "Grep /etc"], ["Read /w/etc"]],
    ["Read(~/.aws/**)", ["Read /h/.aws/credentials"], ["Read /w/.aws/x"]],
    ["Read(~)", ["Read /h/x", "Glob /h"], ["Read /w/x"]],
    ["Edit(/src/**)", ["Edit /w/src/a/b.c", "Write src/x"], ["Edit /src/a", "Edit src/../a"]],
    ["Edit(src/*.c)", ["Edit src/x.c"], ["Edit src/a/x.c", "Edit a/src/x.c"]],
    ["Edit(**/a?.c)", ["Edit ab.c", "Edit x/y/ab.c"], ["Edit a/.c", "Edit xab.c"]],
    ["Read(.env)", ["Read .env", "Read app/.env"], ["Read app/.environment"]],
    ["Read(/)", ["Glob", "Read a"], ["Read /x"]],
    ["Read(./**)", ["Read a"], ["Glob"]],
  ];
  for (const [text, covered, others] of cases) {
    const rule = parseRule(text);
    const covers = (call: string) => !!rule && ruleMatches(rule, toCall(call), posix);
    // Filtering both lists together checks two things at once: a covered call that fails goes
    // missing, and one of the others that matches turns up. The rule's text is there to name the
    // failing row.
    expect([text, [...covered, ...others].filter(covers)]).toEqual([text, covered]);
  }
});

test("paths match by the rules of the folder's system, and what is forbidden in any letter case", () => {
  const matches = (
    text: string,
    call: string,
    context: typeof posix | typeof windows,
    any = false,
  ) => {
    const rule = parseRule(text);
    return !!rule && ruleMatches(rule, toCall(call), context, any);
  };
  // Windows paths are folded to lower case even without `any`.
  expect(matches("Read(//C:/Users/x/**)", "Read c:\\users\\X\\file.txt", windows)).toBe(true);
  expect(matches("Edit(C:\\w\\**)", "Edit C:\\w\\a", windows)).toBe(false);
  expect(matches("Read(.env)", "Read .ENV", posix)).toBe(false);
  // `deniesReading` passes the same `true`.
  expect(matches("Read(.env)", "Read .ENV", posix, true)).toBe(true);
});

test("a glob with many stars is tried in moments", () => {
  const rule = parseRule(`Read(//${"*a".repeat(40)}b)`);
  // The glob splits into 80 tokens after its leading slash, each tried at about 20,000 places:
  // some 1.6 million steps. The path holds no `b`, so a backtracking matcher would try countless
  // ways to share out the letters before giving up.
  const path = `/${"a".repeat(20_000)}`;
  // A rule that failed to parse would yield undefined, which isn't `false`, so the test can't pass
  // by accident.
  expect(rule && ruleMatches(rule, toCall(`Read ${path}`), posix)).toBe(false);
});

test("the rule offered with a card covers the call and its like", () => {
  const cases: [call: string, rule: string][] = [
    ["Bash git commit -m x", "Bash(git commit *)"],
    ["Bash npm -v", "Bash(npm *)"],
    ["Bash git --version", "Bash(git --version)"],
    ["Bash git -C web --no-pager log -5", "Bash(git -C web --no-pager log *)"],
    ["Bash env -u X CI=1 npm test -- -u", "Bash(env -u X CI=1 npm test *)"],
    ["Bash npm --prefix web test 2>&1", "Bash(npm --prefix web test *)"],
    ["Bash npx tsc --noEmit", "Bash(npx tsc *)"],
    ["Bash npm run build", "Bash(npm run build *)"],
    ["Bash python3 -m pytest -q a", "Bash(python3 -m pytest *)"],
    ["Bash node --version", "Bash(node --version)"],
    ['Bash bash -c "make all"', "Bash(bash -c *)"],
    ["Bash cd a && make", "Bash(cd *)"],
    ["Bash timeout 60 pytest -q", "Bash(pytest *)"],
    [`Bash A="b c" D=1 npm test -- -u`, `Bash(A="b c" D=1 npm test *)`],
    ["Bash X=(a b); make", "Bash(X=(a b))"],
    ["Bash > a.log", "Bash(> a.log)"],
    ["WebFetch https://a.b/c", "WebFetch(domain:a.b)"],
    ["Edit /w/src/a/b.c", "Edit(/src/a/**)"],
    ["Edit README.md", "Edit(/*)"],
    ["Write /x/y", "Edit(//x/**)"],
    ["Read /etc/hosts", "Read(//etc/**)"],
    ["Grep /opt/lib", "Read(//opt/lib)"],
    ["Read /x", "Read(//x)"],
    ["Read a", "Read"],
    ["mcp__github__create_issue", "mcp__github__create_issue"],
    ["Task explorer", "Agent(explorer)"],
    ["Skill review", "Skill(review)"],
    // Anything broader would let more run than was asked about.
    ["Bash  ", ""],
    ["Bash A=*", ""],
    ["Bash git commit -m $(date)", ""],
    ["Bash cat <<E > a⏎b⏎E", ""],
    ["Bash ./*.sh x", ""],
    ["Bash ls *.md", "Bash(ls *)"],
    ["Read /*/x", "Read(//?/**)"],
    ["Edit **/x", "Edit(/??/**)"],
    ["Grep /", ""],
  ];
  for (const [call, offered] of cases) {
    expect(suggestRule(toCall(call), posix), call).toBe(offered);
    // An empty offer parses to no rule and is skipped here.
    const rule = parseRule(offered);
    // Of a command line, each command is approved by itself.
    if (rule && !call.startsWith("Bash"))
      expect(ruleMatches(rule, toCall(call), posix), offered).toBe(true);
  }
  const line = toCall("Bash (cd a; if make; then ls -la; fi) | head -5");
  const allow: string[] = [];
  for (let count = 0; count < 4; count++) {
    // Each offer joins the allowed rules before the next round, so the suggestion moves on to the
    // first command not yet covered. Four commands take four rounds.
    allow.push(suggestRule(line, { ...posix, rules: { allow, ask: [], deny: [] } }));
  }
  expect(allow).toEqual(["Bash(cd *)", "Bash(make *)", "Bash(ls *)", "Bash(head *)"]);
  expect(suggestRule(toCall("Read D:\\x"), windows)).toBe("Read(//d:/x)");
  expect(suggestRule(toCall("Read D:\\"), windows)).toBe("");
});

test("sensitive paths are known by what they hold", () => {
  // Near misses such as `.environment` and `xssh` expect undefined, so that matching on part of a
  // name would fail.
  const cases: [path: string, kind: string | undefined][] = [
    ["/h/.ssh", "credentials or keys"],
    ["/h/.config/gh/hosts.yml", "credentials"],
    ["/h/.docker/config.json", "registry credentials"],
    ["/w/.env.local", "environment secrets"],
    ["/w/.environment", undefined],
    ["/w/server.pem", "a private key or key store"],
    ["/h/Library/Application Support/Google/Chrome/x", "keychains or browser data"],
    [
      "C:\\Users\\u\\AppData\\Roaming\\Mozilla\\x",
      "browser data, keychains or password-manager data",
    ],
    ["/etc/sudoers.d/x", "system credentials"],
    ["/proc/12/environ", "a process environment"],
    ["/h/.claude/.credentials.json", "the agent's credentials"],
    ["/w/.velmora/settings.json", "the app's private data"],
    ["/w/.velmora/skills/x", undefined],
    ["/w/xssh/a.keys", undefined],
  ];
  for (const [path, kind] of cases) expect(credentialPath(path), path).toBe(kind);
});
