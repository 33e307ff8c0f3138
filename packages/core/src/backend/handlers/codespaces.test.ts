/*
 * Tests the GitHub and codespace calls against a scripted GitHub. The first test covers the
 * account side: each person connects for themselves, and a codespace that is gone or an account
 * that is disconnected gives a clear error. The second covers adding a codespace as a folder, with
 * the workspace service's own step replaced by a spy.
 */
import { expect, test, vi } from "vitest";
import { ScriptedGitHub } from "../../cloud/scripted-github.ts";
import { trialFolder } from "../../trial-folder.ts";
import { WorkspaceRepo } from "../../workspaces/workspace-repo.ts";
import { trialBackend } from "./trial-backend.ts";

test("people reach their own GitHub account, and only codespaces that are there", async () => {
  const service = new ScriptedGitHub();
  service.codespaces.push({ name: "my-space" });
  const { services, signUp, window, person } = await trialBackend({
    fetch: service.fetch,
    runnerDir: trialFolder(),
  });
  const ada = window(await signUp("ada"));
  const bob = await person("bob");
  // Before a token is saved, both ways in fail: the list needs a connection, and the device
  // sign-in needs an app that isn't set up here.
  await expect(ada.call("codespaces.list", {})).rejects.toThrow("Connect GitHub first.");
  await expect(ada.call("github.deviceStart", {})).rejects.toThrow("needs an OAuth app");
  await ada.call("github.connectToken", { token: "ghp_ada-token" });
  expect(await ada.call("github.status", {})).toEqual({ connected: true, login: "ada" });
  expect(await bob.call("github.status", {})).toEqual({ connected: false });

  await ada.call("codespaces.stop", { name: "my-space" });
  await ada.call("codespaces.delete", { name: "my-space" });
  // The deletion empties the list, and workspaces.addCodespace looks names up in that list, so the
  // same name is now refused.
  expect(await ada.call("codespaces.list", {})).toEqual([]);
  await expect(ada.call("workspaces.addCodespace", { name: "my-space" })).rejects.toMatchObject({
    data: { code: "github_failed" },
    message: "That codespace no longer exists.",
  });
  await ada.call("github.disconnect", {});
  expect(await ada.call("github.status", {})).toEqual({ connected: false });

  const { id: userId } = await ada.call("account.get", {});
  const place = {
    kind: "codespace",
    host: "old",
    deviceId: null,
    root: "/workspaces/app",
  } as const;
  // Written straight to the database, since the handler would refuse a codespace that GitHub
  // doesn't list. Opening it then fails for want of a connection.
  const { id: workspaceId } = new WorkspaceRepo(services.database, Date.now).add(userId, place);
  await expect(ada.call("workspaces.files", { workspaceId, dir: "" })).rejects.toMatchObject({
    data: { code: "workspace_unavailable" },
    message: "Connect GitHub first.",
  });
});

test("a codespace becomes a folder whose own settings count only when the person says so", async () => {
  const service = new ScriptedGitHub();
  service.codespaces.push({ name: "my-space" });
  const { services, person } = await trialBackend({ fetch: service.fetch });
  const ada = await person("ada");
  const { id: userId } = await ada.call("account.get", {});
  await ada.call("github.connectToken", { token: "ghp_ada-token" });
  const changed = ada.hear("workspaces.changed");
  const add = vi
    .spyOn(services.workspaces, "addCodespace")
    .mockImplementation(async (_userId, host, root, trusted) => ({
      id: "w1",
      kind: "codespace",
      name: "app",
      root,
      host,
      deviceId: null,
      available: true,
      scratch: false,
      trusted,
      lastUsedAt: 1,
    }));
  // No trust is given here, so the first recorded call must end in false; the second passes true
  // on.
  await ada.call("workspaces.addCodespace", { name: "my-space" });
  await ada.call("codespaces.open", { repo: "ada/app", trust: true });
  expect(add.mock.calls).toEqual([
    [userId, "my-space", "/workspaces/app", false],
    [userId, "my-space", "/workspaces/app", true],
  ]);
  // One notice for each folder added.
  expect(changed).toHaveLength(2);
});
