import { bashCommand } from "../../permissions/bash-command.ts";
import type {
  JudgedCall,
  PermissionContext,
  PermissionDecision,
} from "../../permissions/permission-decision.ts";
import { type ShellWord, shellPlaces } from "../../permissions/shell/shell-folders.ts";
import { splitCommand } from "../../permissions/shell/split-command.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { ToolServices } from "../tool-services.ts";

/**
 * Why an allowed `git push` isn't what it seems, to be read after "This command": a repository may
 * bring a folder that is one too, and pushing there runs that one's hooks on this machine.
 */
export async function pushesToFolder(
  session: SessionRow,
  call: JudgedCall,
  { behavior }: PermissionDecision,
  context: PermissionContext,
  { workspace, reach }: Pick<ToolServices, "reach" | "workspace">,
): Promise<string | undefined> {
  const isJudged = context.mode !== "bypassPermissions" && behavior === "allow";
  const line = isJudged && call.name === "Bash" ? bashCommand(call) : undefined;
  if (!line?.includes("push")) return undefined;
  const { cwd, shellCwd = cwd } = context;
  for (const { words, folders } of splitCommand(line).commands) {
    const target = pushTarget(words);
    if (!target || isElsewhere(target.text)) continue;
    const reason = `pushes to ${target.text}, a folder whose own hooks would run`;
    const places = target.expands
      ? null
      : shellPlaces(target.text.replace(/^file:\/\//, ""), folders, { ...context, cwd: shellCwd });
    if (places === null && !USUAL_REMOTES.has(target.text)) return reason;
    const folder = places && (await workspace(session));
    for (const path of folder ? places : []) {
      await reach(session, path);
      const found = await folder?.runner.call("fs.stat", { path }).catch(() => null);
      if (found?.type === "dir") return reason;
    }
  }
  return undefined;
}

const USUAL_REMOTES: ReadonlySet<string> = new Set(["origin", "upstream"]);

/** An address of another machine, as a URL or as `host:path`. */
const isElsewhere = (target: string) =>
  /^(?!file:)[a-z][a-z\d+.-]*:\/\//i.test(target) || /^[^/\\:]{2,}:(?!\/\/)/.test(target);

/** Where a command pushes to, if it is a `git push` that says so. */
function pushTarget(words: readonly ShellWord[]): ShellWord | undefined {
  const [git, push, ...args] = words;
  if (git?.text !== "git" || push?.text !== "push") return undefined;
  for (const [at, word] of args.entries()) {
    const [option, repo] = word.text.split("=");
    if (option === "--repo") return repo === undefined ? args[at + 1] : { ...word, text: repo };
    const isValue = /^(?:-o|--push-option|--receive-pack|--exec)$/.test(args[at - 1]?.text ?? "");
    if (!word.text.startsWith("-") && !isValue) return word;
  }
  return undefined;
}
