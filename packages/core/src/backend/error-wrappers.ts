/** For failures that aren't refusals by themselves, but are sentences for whoever made the call. */
import { appError, type RpcError } from "@velmora/protocol/rpc/jsonrpc";
import { GitHubError } from "../cloud/github-error.ts";
import { DecisionError } from "../decisions/decision-error.ts";
import { DictationError } from "../dictation/dictation-error.ts";
import { MemoryError } from "../memory/memory-errors.ts";
import { messageOf } from "../message-of.ts";
import { DeviceLinkError } from "../workspaces/device-link-error.ts";
import { GitError } from "../workspaces/git/run-command.ts";

type Work<Result> = () => Result | Promise<Result>;
type Translation = (error: unknown) => RpcError | null;

/** For operations of the model registries, whose plain errors are sentences for people. */
export function modelOp<Result>(work: Work<Result>): Promise<Result> {
  return translated(work, (error) => {
    const isPlain = error instanceof Error && !("code" in error);
    return isPlain ? appError("invalid_request", error.message) : deviceRefusal(error);
  });
}

/** For what a person's own computer is asked. */
export function deviceErrors<Result>(work: Work<Result>): Promise<Result> {
  return translated(work, deviceRefusal);
}

function deviceRefusal(error: unknown): RpcError | null {
  if (!(error instanceof DeviceLinkError)) return null;
  return appError(error.code === "refused" ? "forbidden" : "unsupported", error.message);
}

export function workflowRefusal(error: unknown): never {
  throw error instanceof Error ? appError("workflow_refused", error.message) : error;
}

/** For folders, wherever they lie: codespaces are reached through GitHub. */
export function workspaceErrors<Result>(work: Work<Result>): Promise<Result> {
  return translated(work, (error) =>
    error instanceof GitHubError ? appError("workspace_unavailable", error.message) : null,
  );
}

/** For tracks beside shared sessions, which are worked on in folders with git. */
export function trackErrors<Result>(work: Work<Result>): Promise<Result> {
  return workspaceErrors(() =>
    translated(work, (error) =>
      error instanceof GitError ? appError("track_failed", error.message) : null,
    ),
  );
}

export function memoryErrors<Result>(work: Work<Result>): Promise<Result> {
  return translated(work, (error) =>
    error instanceof MemoryError
      ? appError(error.code, error.message)
      : appError("memory_failed", `Memory couldn't be updated: ${messageOf(error)}`),
  );
}

export function decisionErrors<Result>(work: Work<Result>): Promise<Result> {
  return translated(work, (error) => {
    const { code } = error instanceof DecisionError ? error : { code: "failed" };
    const message = messageOf(error) || "The decision model failed.";
    if (code === "failed") return appError("decision_failed", message);
    const isMissing = code === "unavailable";
    return appError(code, message, isMissing ? { fix: "settings/decisions" } : undefined);
  });
}

export function dictationErrors<Result>(work: Work<Result>): Promise<Result> {
  return translated(work, (error) => {
    const { code } = error instanceof DictationError ? error : { code: "unavailable" };
    const fix = code === "unavailable" ? { fix: "settings/general" } : undefined;
    return appError(code, messageOf(error) || "Dictation failed.", fix);
  });
}

export function signInError<Result>(work: Work<Result>): Promise<Result> {
  return translated(work, (error) => appError("sign_in_failed", messageOf(error)));
}

/** For work whose every failure is a sentence for the person who asked for it. */
export function failureAs<Result>(
  code: string,
  /** Said of a failure without a sentence. */
  fallback: string,
  work: Work<Result>,
): Promise<Result> {
  return translated(work, (error) => appError(code, messageOf(error) || fallback));
}

async function translated<Result>(work: Work<Result>, translate: Translation): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    throw translate(error) ?? error;
  }
}
