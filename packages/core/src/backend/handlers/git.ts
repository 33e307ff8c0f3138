/*
 * Offers a workspace's git operations to callers. Each handler passes its work to inFolder, which
 * finds the folder through ownFolder, runs the work there and translates git's refusals.
 * Operations without a result of their own answer { ok: true } once they have finished.
 */
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import {
  branches,
  checkout,
  commit,
  createPullRequest,
  push,
  revertPatch,
  stage,
} from "../../workspaces/git/operations.ts";
import { GitError } from "../../workspaces/git/run-command.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import { me } from "../handler-checks.ts";
import type { CallContext, HandlerFamily } from "../handler-family.ts";
import { ownFolder } from "./own-folder.ts";

export const gitHandlers: HandlerFamily = (services) => {
  /** What git refuses reaches the caller in its own words. */
  const inFolder = async <Result>(
    workspaceId: string,
    context: CallContext,
    work: (folder: Workspace) => Promise<Result>,
  ): Promise<Result> => {
    // This is awaited outside the catch below, so a refusal by ownFolder reaches the caller
    // untouched and never as git_failed.
    const folder = await ownFolder(services, workspaceId, context);
    return work(folder).catch((error) => {
      // Only a GitError becomes git_failed; anything else is passed on unchanged.
      throw error instanceof GitError ? appError("git_failed", error.message) : error;
    });
  };

  return {
    "git.branches": ({ workspaceId }, context) => inFolder(workspaceId, context, branches),

    "git.checkout": async ({ workspaceId, branch, create }, context) => {
      await inFolder(workspaceId, context, (folder) => checkout(folder, branch, create));
      return { ok: true };
    },

    "git.stage": async ({ workspaceId, paths, staged }, context) => {
      await inFolder(workspaceId, context, (folder) => stage(folder, paths, staged));
      return { ok: true };
    },

    "git.commit": async ({ workspaceId, message }, context) => {
      // The author comes from the caller's own preferences and not from the request, so a caller
      // can't name somebody else in the message's parameters.
      const { authorName: name, authorEmail: email } = services.prefs.get(me(context).id).git;
      const author = { name, email };
      return {
        commit: await inFolder(workspaceId, context, (folder) => commit(folder, message, author)),
      };
    },

    "git.push": async ({ workspaceId }, context) => {
      // push needs nothing but the folder, so it is passed as it is.
      await inFolder(workspaceId, context, push);
      return { ok: true };
    },

    "git.revertHunk": async ({ workspaceId, patch }, context) => {
      await inFolder(workspaceId, context, (folder) => revertPatch(folder, patch));
      return { ok: true };
    },

    "git.pullRequest": async ({ workspaceId, ...request }, context) => ({
      url: await inFolder(workspaceId, context, (folder) => createPullRequest(folder, request)),
    }),
  };
};
