import type { CodespaceSummary } from "@velmora/protocol/codespaces";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { desktopBridge } from "./platform.ts";
import { queryClient } from "./query-client.ts";
import { queryKeys } from "./query-keys.ts";
import { createQuestionQueue } from "./question-queue.ts";
import { rpcClient } from "./rpc-client.ts";

export interface TrustQuestion {
  readonly path: string;
  readonly host: string | null;
}

/** "Trust this workspace?", shown by the `WorkspaceTrustDialog`. */
export const trustQuestions = createQuestionQueue<TrustQuestion, boolean>();

export const askWorkspaceTrust = (path: string, host: string | null = null) =>
  trustQuestions.ask({ path, host });

export const codespaceLabel = (name: string) =>
  name ? `GitHub codespace ${name}` : "a GitHub codespace";

/** Whether the agent may work in a folder; asks where nobody has decided yet. */
export async function ensureWorkspaceTrusted(workspace: WorkspaceSummary): Promise<boolean> {
  if (workspace.trusted !== false) return true;
  const { id, root, kind, host } = workspace;
  const where = kind === "codespace" ? codespaceLabel(host ?? "") : (host ?? null);
  if (!(await askWorkspaceTrust(root, where))) return false;
  await rpcClient.call("workspaces.trust", { id });
  return true;
}

/** A folder of this computer that the person chose and trusts; null when they didn't. */
async function pickTrustedFolder(): Promise<string | null> {
  const path = await desktopBridge?.folders.pick();
  if (!desktopBridge || !path) return null;
  const known = await queryClient.fetchQuery({
    queryKey: queryKeys.workspaces,
    queryFn: () => rpcClient.call("workspaces.list", {}),
    staleTime: 0,
  });
  const thisDevice = desktopBridge.device.id;
  const isKnown = known.some(
    ({ kind, root, host, deviceId }) =>
      kind === "local" && root === path && !host && (!deviceId || deviceId === thisDevice),
  );
  if (!isKnown && !(await askWorkspaceTrust(path))) return null;
  return desktopBridge.folders.trust(path);
}

/** Adds a folder of this computer that the person chose and trusts; null when they didn't. */
export async function addTrustedFolder(
  onPicked: () => void = () => {},
): Promise<WorkspaceSummary | null> {
  const path = await pickTrustedFolder();
  if (path === null) return null;
  onPicked();
  return added(await rpcClient.call("workspaces.addLocal", { path }));
}

/** Adds a codespace as a folder; null when the person doesn't trust its repository. */
export async function addTrustedCodespace({
  name,
  repo,
}: Pick<CodespaceSummary, "name" | "repo">): Promise<WorkspaceSummary | null> {
  if (!(await askWorkspaceTrust(repo, codespaceLabel(name)))) return null;
  return added(await rpcClient.call("workspaces.addCodespace", { name, trust: true }));
}

async function added(workspace: WorkspaceSummary): Promise<WorkspaceSummary> {
  await queryClient.invalidateQueries({ queryKey: queryKeys.workspaces });
  return workspace;
}
