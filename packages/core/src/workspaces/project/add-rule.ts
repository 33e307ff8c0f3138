import type { RunnerResult } from "@velmora/protocol/runner";
import { isRecord, rec } from "../../loose-values.ts";
import { run } from "../git/run-command.ts";
import { unlessMissing } from "../unless-missing.ts";
import type { Workspace } from "../workspace.ts";

/** The folder's settings for one person, which stay out of git. */
export const LOCAL = ".velmora/settings.local.json";

const GIT_TIMEOUT_MS = 5_000;

/** Allows calls by a rule in the folder's local settings, and leaves the rest of them as it is. */
export async function addRule(
  workspace: Workspace,
  rule: string,
  onWritten: () => void,
): Promise<void> {
  const { root, pathSep, runner } = workspace;
  const path = root + pathSep + LOCAL;
  const file = await unlessMissing(runner.call("fs.read", { path }));
  const settings: unknown = file?.content.trim() ? JSON.parse(file.content) : {};
  if (!isRecord(settings) || !isWhole(file)) throw new Error(`${path} can’t be added to.`);

  const permissions = rec(settings.permissions);
  const allow = Array.isArray(permissions.allow) ? permissions.allow : [];
  if (allow.includes(rule)) return;
  const changed = { ...settings, permissions: { ...permissions, allow: [...allow, rule] } };
  await runner.call("fs.write", {
    path,
    content: `${JSON.stringify(changed, null, 2)}\n`,
    mkdirp: true,
    expectSha256: file?.sha256 ?? "",
  });
  onWritten();
  // The rule holds in any case; without a repository there is nothing to keep it out of.
  await keepOutOfGit(workspace).catch(() => {});
}

/** Written back, the text is the file as it was: nothing of it is cut or unreadable. */
const isWhole = (file: RunnerResult<"fs.read"> | undefined) => !file?.truncated && !file?.binary;

async function keepOutOfGit(workspace: Workspace): Promise<void> {
  const command = ["rev-parse", "--git-path", "info/exclude"];
  const printed = await run(workspace, ["git", ...command], {
    timeoutMs: GIT_TIMEOUT_MS,
    looks: true,
  });
  const { runner } = workspace;
  const path = printed.trim();
  const file = await unlessMissing(runner.call("fs.read", { path }));
  const text = file?.content ?? "";
  if (!isWhole(file) || text.split(/\r?\n/).includes(LOCAL)) return;
  const gap = text === "" || text.endsWith("\n") ? "" : "\n";
  await runner.call("fs.write", {
    path,
    content: `${text}${gap}${LOCAL}\n`,
    mkdirp: true,
    expectSha256: file?.sha256 ?? "",
  });
}
