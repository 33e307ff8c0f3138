import type { CodespaceSummary } from "@velmora/protocol/codespaces";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { GitHubError } from "../../cloud/github-error.ts";
import { sendWorkspaces } from "../clients/send-workspaces.ts";
import { githubErrors, workspaceErrors } from "../error-wrappers.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";
import type { Services } from "../services.ts";

/** The caller's machines at GitHub. */
export const codespaceHandlers: HandlerFamily = (services) => {
  const { codespaces } = services;
  return {
    "codespaces.list": (_input, context) => githubErrors(() => codespaces.list(me(context).id)),
    "codespaces.machines": ({ repo, ref }, context) =>
      githubErrors(() => codespaces.machines(me(context).id, repo, ref)),
    "codespaces.create": (wish, context) =>
      githubErrors(() => codespaces.create(me(context).id, wish)),
    "codespaces.start": ({ name }, context) =>
      githubErrors(async () => {
        await codespaces.start(me(context).id, name);
        return { ok: true } as const;
      }),
    "codespaces.stop": ({ name }, context) =>
      githubErrors(async () => {
        await codespaces.stop(me(context).id, name);
        return { ok: true } as const;
      }),
    "codespaces.delete": ({ name }, context) =>
      githubErrors(async () => {
        await codespaces.remove(me(context).id, name);
        return { ok: true } as const;
      }),

    "codespaces.open": async ({ repo, ref, trust }, context) => {
      const { id: userId } = me(context);
      const codespace = await githubErrors(() => codespaces.open(userId, { repo, ref }));
      return addFolder(services, userId, codespace, trust);
    },
    "workspaces.addCodespace": async ({ name, trust }, context) => {
      const { id: userId } = me(context);
      const codespace = await githubErrors(async () => {
        const found = (await codespaces.list(userId)).find((one) => one.name === name);
        if (!found) throw new GitHubError("That codespace no longer exists.");
        return found;
      });
      return addFolder(services, userId, codespace, trust);
    },
  };
};

async function addFolder(
  services: Services,
  userId: string,
  { name, root }: CodespaceSummary,
  trusted = false,
): Promise<WorkspaceSummary> {
  const added = await workspaceErrors(() =>
    services.workspaces.addCodespace(userId, name, root, trusted),
  );
  await sendWorkspaces(services, userId);
  return added;
}
