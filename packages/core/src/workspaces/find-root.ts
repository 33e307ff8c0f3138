import { nativePath } from "../fs/path-ops.ts";
import { messageOf } from "../message-of.ts";
import { LOOKING } from "./git/git-program.ts";
import type { RunnerClient } from "./runner-client.ts";
import type { RunnerTarget } from "./runner-connector.ts";
import { WorkspaceError } from "./workspace-error.ts";

const GIT_TIMEOUT_MS = 5_000;

/**
 * The folder that is kept for the one a person named: the top level of its git repository, or the
 * folder itself, written as its machine writes it. Fails when it can't be opened.
 */
export async function findRoot(
  target: RunnerTarget,
  connect: (target: RunnerTarget) => Promise<RunnerClient>,
): Promise<string> {
  let runner: RunnerClient;
  try {
    runner = await connect(target);
  } catch (error) {
    throw new WorkspaceError(`Can't open ${target.root}: ${messageOf(error)}`, { cause: error });
  }
  try {
    const root = (await topLevel(runner)) ?? runner.info.roots[0] ?? target.root;
    const isHere = target.deviceId === null && target.host === null;
    return isHere ? nativePath(root) : root;
  } finally {
    await runner.shutdown();
  }
}

async function topLevel(runner: RunnerClient): Promise<string | null> {
  const [top, gitDir] = (await ask(runner, "--show-toplevel", "--absolute-git-dir")) ?? [];
  if (!top || !gitDir) return null;
  // A repository's configuration can name any folder as its top, such as the person's home.
  const [itsOwn] = (await ask(runner, "--resolve-git-dir", `${top}/.git`)) ?? [];
  return itsOwn === gitDir ? top : null;
}

async function ask(runner: RunnerClient, ...questions: string[]): Promise<string[] | null> {
  try {
    const { exitCode, stdout } = await runner.call("proc.exec", {
      argv: ["git", ...LOOKING, "rev-parse", ...questions],
      timeoutMs: GIT_TIMEOUT_MS,
    });
    // A folder's name may end in a blank.
    return exitCode === 0 ? stdout.split(/\r?\n/) : null;
  } catch {
    // Its machine may have no git.
    return null;
  }
}
