/*
 * Passes codespace calls on to the service under the caller's own id, so a person reaches only
 * what their GitHub account gives. Two of the calls also turn a codespace into a folder: one opens
 * it by repository, the other finds it by name. Both end in addFolder, which stores the folder and
 * then sends the person's windows the new list.
 */
import type { CodespaceSummary } from "@velmora/protocol/codespaces";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { GitHubError } from "../../cloud/github-error.ts";
import { sendWorkspaces } from "../clients/send-workspaces.ts";
import { workspaceErrors } from "../error-wrappers.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";
import type { Services } from "../services.ts";

/** The caller's machines at GitHub. */
export const codespaceHandlers: HandlerFamily = (services) => {
  const { codespaces } = services;
  return {
    "codespaces.list": (_input, context) => codespaces.list(me(context).id),
    "codespaces.machines": ({ repo, ref }, context) =>
      codespaces.machines(me(context).id, repo, ref),
    "codespaces.create": (wish, context) => codespaces.create(me(context).id, wish),
    "codespaces.start": async ({ name }, context) => {
      await codespaces.start(me(context).id, name);
      return { ok: true } as const;
    },
    "codespaces.stop": async ({ name }, context) => {
      await codespaces.stop(me(context).id, name);
      return { ok: true } as const;
    },
    "codespaces.delete": async ({ name }, context) => {
      await codespaces.remove(me(context).id, name);
      return { ok: true } as const;
    },

    "codespaces.open": async ({ repo, ref, trust }, context) => {
      const { id: userId } = me(context);
      const codespace = await codespaces.open(userId, { repo, ref });
      return addFolder(services, userId, codespace, trust);
    },
    "workspaces.addCodespace": async ({ name, trust }, context) => {
      const { id: userId } = me(context);
      // The name is looked up in the caller's current list, so a deleted codespace, or one that
      // isn't theirs, fails before any folder is added.
      const codespace = (await codespaces.list(userId)).find((one) => one.name === name);
      if (!codespace) throw new GitHubError("That codespace no longer exists.");
      return addFolder(services, userId, codespace, trust);
    },
  };
};

/**
 * Trust is off unless the caller asked for it. The list is sent only after the folder is stored;
 * if storing fails, the error goes to the caller and nothing is sent.
 */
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
