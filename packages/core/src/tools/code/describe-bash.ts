/*
 * Writes the description of the shell tool that the model reads, fitted to the tier, the mode and
 * the other tools on offer. Both tiers build their text from lines that apply or are false, and
 * use orList to name the file work that belongs to other tools. The git instructions are a fixed
 * text that is added at the end.
 */
import type { ToolDescribeContext } from "../agent-tool.ts";
import { descriptionLines } from "../description-lines.ts";

/**
 * The order here is the order in which the description names them.
 */
const FILE_TOOLS = ["Read", "Glob", "Grep", "Edit", "Write"] as const;

/**
 * The git instructions come only with the full tier in code mode; the compact text has one line on
 * commits instead.
 */
export function describeBash(context: ToolDescribeContext): string {
  if (context.tier === "compact") return compactText(context);
  const text = fullText(context);
  return context.mode === "code" ? `${text}\n\n${GIT}` : text;
}

function compactText({ has }: ToolDescribeContext): string {
  // Searching isn't counted here, unlike in the full text: with only Grep on offer, the words are
  // empty and the shorter line is used.
  const verbs = orList([has("Read") && "read", (has("Edit") || has("Write")) && "edit"]);
  return descriptionLines(
    "Runs a command in the shell and returns what it printed.",
    "- The current folder persists, and relative paths follow it: prefer (cd folder && command) to a bare cd.",
    has("BashOutput") && "- run_in_background: for servers.",
    verbs
      ? `- Don't use it to ${verbs} files or to search the whole disk.`
      : "- Don't search the whole disk.",
    "- Commit only when asked. Never force-push or throw away uncommitted changes unless asked.",
  );
}

function fullText({ has }: ToolDescribeContext): string {
  // Keeps only tools that the model has, so the text doesn't send it to one that isn't there.
  const tools = FILE_TOOLS.filter(has);
  // With Read, Grep and Edit this gives "read, search or edit", and the line below ends in "(Read,
  // Grep, Edit do that)". Glob and Grep share one word, as do Edit and Write. These are the same
  // five names as in FILE_TOOLS, so the words are empty just when the list of tools is.
  const verbs = orList([
    has("Read") && "read",
    (has("Glob") || has("Grep")) && "search",
    (has("Edit") || has("Write")) && "edit",
  ]);
  const does = tools.length === 1 ? "does" : "do";
  // The 2 and 10 minutes and the 30,000 characters are written out here, while the values that
  // apply are constants in bash-tool.ts and command-output.ts. Change them together, or the model
  // is told wrong limits.
  return descriptionLines(
    "Runs a shell command in the workspace and returns stdout and stderr together, with the exit code.",
    "- The working directory persists from command to command; exported variables, aliases and sourced files don't, so chain dependent steps with &&. Relative paths in commands follow the shell's directory, while the file tools start from the workspace root: keep the shell at the root, and use a subshell or a command's own directory flag (such as git -C) to work elsewhere.",
    "- Quote paths with spaces. Avoid interactive programs. A command is stopped after 2 minutes unless you set timeout (up to 10 minutes).",
    "- Never search the whole disk or home folder: it takes minutes, crosses network volumes and can wait on the system's permission prompts. Search the workspace or named folders, with a depth limit.",
    has("BashOutput") &&
      "- Start long-running processes with run_in_background, read them with BashOutput and stop them with KillShell. Don't poll in sleep loops.",
    "- Output longer than 30,000 characters is cut in the middle.",
    "- The person may not see a command's output: repeat what matters in your reply.",
    verbs
      ? `- Don't use it to ${verbs} files (${tools.join(", ")} ${does} that) or to send messages to the person.`
      : "- Don't use it to send messages to the person.",
  );
}

/**
 * Joins words as in a sentence and skips the false ones; with none left it returns an empty
 * string, which the callers use to pick another line.
 */
function orList(words: readonly (string | false)[]): string {
  const listed = words.filter((word) => word !== false);
  // The last word is split off to stand after "or". A single word leaves the first part empty, and
  // the filter drops it: "read" stays "read" instead of becoming " or read". Two words give "read
  // or edit".
  return [listed.slice(0, -1).join(", "), ...listed.slice(-1)].filter(Boolean).join(" or ");
}

/**
 * Sent as it stands, line breaks and numbering included, so an edit here changes what the model
 * reads. It doesn't depend on which other tools are offered.
 */
const GIT = `# Committing
Only when the person asks for a commit:
1. In one message, run git status, git diff (unstaged and staged) and git log --oneline -10, to learn what changed and how commit messages are written here.
2. Write the message in that style: the first line an imperative summary that gives the reason, a body only where it helps. Begin with the verb that fits the change (add something new, fix a fault, update what was there).
3. Leave out files that are likely to hold secrets (.env files, keys, credentials). If the person asked for them, tell them so.
4. Stage the files one by one by their names, never all at once. Pass the message through a heredoc. Check git status afterwards.
5. When a pre-commit hook refuses, nothing was committed: repair what it reported and commit anew. Never bypass hooks or signing, and never amend to get around one.
6. Never change git's configuration, force-push the default branch, use interactive flags (-i) or make empty commits. Don't push unless asked.

# Discarding work
This holds at any time: git reset --hard, git checkout or git restore of paths, git clean -f, git stash drop or clear, git branch -D and a rebase of pushed commits are only for when the person explicitly asks for that result. First look at git status and say in a sentence what will be lost. Prefer a stash with a label or a work-in-progress commit.

# Pull requests
Only when the person asks for one:
1. In one message, run git status, see whether the branch follows a remote one and is up to date, and read git log and git diff from the base branch on.
2. Read every commit of the branch, not just the last one.
3. Write a title of fewer than 70 characters, and a body with a short bulleted summary and a checklist for testing.
4. Create the branch and push it with -u where needed, open the request with gh pr create (its body through a heredoc), and give its URL back.
5. Use gh for issues, checks and review comments too (gh api).`;
