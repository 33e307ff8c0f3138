/**
 * What a service refuses reaches the caller as it was said, with a code that clients know. Every
 * other failure is the backend's own: the caller learns nothing of it, and the log has it.
 */
import { appError, RpcError } from "@velmora/protocol/rpc/jsonrpc";
import { AccountError } from "../accounts/account-error.ts";
import { PrefsValidationError } from "../accounts/prefs-repo.ts";
import { ScreenLockError } from "../accounts/screen-lock.ts";
import { GitHubError } from "../cloud/github-error.ts";
import { PersonalConnectorError } from "../connectors/personal/personal-connector-error.ts";
import { DecisionError } from "../decisions/decision-error.ts";
import { DictationError } from "../dictation/dictation-error.ts";
import { InstallError } from "../extensions/installs/install-error.ts";
import { MemoryError } from "../memory/memory-errors.ts";
import { messageOf } from "../message-of.ts";
import { ModelUnavailableError } from "../providers/model-unavailable.ts";
import { SettingsValidationError } from "../settings/settings-service.ts";
import { ServerUpdateError } from "../updates/server-update-error.ts";
import { DeviceLinkError } from "../workspaces/device-link-error.ts";
import { GitError } from "../workspaces/git/run-command.ts";
import { SshError } from "../workspaces/ssh/ssh-error.ts";
import { WorkspaceError } from "../workspaces/workspace-error.ts";

type Work<Result> = () => Result | Promise<Result>;
type Translation = (error: unknown) => RpcError | null;

export function accountErrors<Result>(work: Work<Result>): Promise<Result> {
  return translated(work, (error) => {
    if (error instanceof AccountError) return appError(error.code, error.message);
    if (error instanceof PrefsValidationError) return appError("invalid_setting", error.message);
    return null;
  });
}

export function lockErrors<Result>(work: Work<Result>): Promise<Result> {
  return translated(work, (error) => {
    if (!(error instanceof ScreenLockError)) return null;
    const { code, message, retryAt } = error;
    return appError(code, message, { retryAt });
  });
}

export function settingErrors<Result>(work: Work<Result>): Promise<Result> {
  return translated(work, (error) =>
    error instanceof SettingsValidationError ? appError("invalid_setting", error.message) : null,
  );
}

/** For operations of the model registries, whose plain errors are sentences for people. */
export function modelOp<Result>(work: Work<Result>): Promise<Result> {
  return translated(work, (error) => {
    if (error instanceof ModelUnavailableError) {
      return appError("invalid_request", error.message, { fix: error.fix });
    }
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
    error instanceof WorkspaceError || error instanceof SshError || error instanceof GitHubError
      ? appError("workspace_unavailable", error.message)
      : null,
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

export function githubErrors<Result>(work: Work<Result>): Promise<Result> {
  return translated(work, (error) =>
    error instanceof GitHubError ? appError("github_failed", error.message) : null,
  );
}

export function connectorErrors<Result>(work: Work<Result>): Promise<Result> {
  return translated(work, (error) =>
    error instanceof PersonalConnectorError ? appError(error.code, error.message) : null,
  );
}

export function installErrors<Result>(work: Work<Result>): Promise<Result> {
  return translated(work, (error) =>
    error instanceof InstallError ? appError(error.code, error.message, error.data) : null,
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

export function serverUpdateErrors<Result>(work: Work<Result>): Promise<Result> {
  return translated(work, (error) =>
    error instanceof ServerUpdateError ? appError(error.code, error.message) : null,
  );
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

/** What conversations refuse to the people in a shared session. */
export function coopAction<Result>(work: Work<Result>): Promise<Result> {
  return translated(work, (error) => {
    if (!(error instanceof Error) || error instanceof RpcError) return null;
    const { message } = error;
    if (/^Only (its author|your own)/.test(message)) return appError("forbidden", message);
    return COOP_REFUSALS.test(message) ? appError("invalid_request", message) : null;
  });
}

const COOP_REFUSALS = new RegExp(
  `^(?:${[
    "That isn’t a model",
    "That model is a guest",
    "The host doesn’t share",
    "The host hasn’t agreed",
    "Asking for a model by name",
    "That emoji isn’t",
    "Ask for a second opinion",
    "Message not found",
    "You have \\d+ messages waiting",
  ].join("|")})`,
);

async function translated<Result>(work: Work<Result>, translate: Translation): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    throw translate(error) ?? error;
  }
}
