/*
 * Draws the branch menu, push, commit and pull request controls above the changes. What is enabled
 * follows from the status handed in, which is fetched again after each action, so this code does
 * not adjust counts itself. Checkout, push and commit share the parent's git action and its one
 * error line; the pull request dialog has its own and only reports the new address back.
 */
import type { GitStatus } from "@velmora/protocol/workspace-view";
import { type FormEvent, useState } from "react";
import { openExternal } from "../../client/open-external.ts";
import { pluralCount } from "../../client/plural-count.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { Button } from "../../kit/button.tsx";
import { TextButton } from "../../kit/text-button.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { BranchMenu } from "./branch-menu.tsx";
import { PullRequestDialog } from "./pull-request-dialog.tsx";
import type { GitAction } from "./use-git-action.ts";

export interface GitBarProps {
  workspaceId: string;
  status: GitStatus;
  /**
   * Holds one `pending` name and one error, so a new action here clears the message of the one
   * before.
   */
  git: GitAction;
}

/** The branch, and the way of changes into a commit, to the server and into a pull request. */
export function GitBar({ workspaceId, status, git }: GitBarProps) {
  const { branch, upstream, files } = status;
  const [message, setMessage] = useState("");
  // The address of the pull request opened last from here; it stays on show until another replaces
  // it.
  const [pullRequest, setPullRequest] = useState<string | null>(null);
  const dialog = useDialogState();
  const hasStaged = files.some(({ staged }) => staged);
  const ahead = upstream?.ahead ?? 0;
  // Without an upstream `ahead` is also 0, yet the branch is not pushed, so the button stays
  // enabled for a first push. With an upstream and 0 ahead it is disabled; with 2 ahead it reads
  // "Push 2".
  const isPushed = upstream !== null && ahead === 0;

  const commit = async (event: FormEvent) => {
    // Keeps the browser from submitting the form itself, which would load the page anew.
    event.preventDefault();
    // The same condition as on the Commit button: something is staged, and the message is more
    // than spaces.
    if (!hasStaged || !message.trim()) return;
    const done = await git.run("commit", () =>
      rpcClient.call("git.commit", { workspaceId, message: message.trim() }),
    );
    // `run` resolves to false on failure instead of throwing, so a message whose commit failed
    // stays in the field for another try.
    if (done) setMessage("");
  };
  const pushLabel = ahead > 0 ? `Push ${pluralCount(ahead, "commit")}` : "Push";
  return (
    <div className="flex shrink-0 flex-col gap-2 border-b border-subtle px-3 py-2">
      <div className="flex flex-wrap items-center gap-1.5">
        <BranchMenu workspaceId={workspaceId} branch={branch} git={git} />
        {upstream && upstream.behind > 0 && (
          <span className="text-muted text-sm">{upstream.behind} behind</span>
        )}
        <span className="flex-1" />
        <Button
          size="sm"
          disabled={isPushed}
          title={isPushed ? "Nothing to push" : undefined}
          aria-label={isPushed ? "Push: nothing to push" : pushLabel}
          loading={git.pending === "push"}
          onClick={() => git.run("push", () => rpcClient.call("git.push", { workspaceId }))}
        >
          Push{ahead > 0 && ` ${ahead}`}
        </Button>
        <Button size="sm" onClick={dialog.show}>
          Open pull request
        </Button>
      </div>
      <form onSubmit={commit} className="flex gap-1.5">
        <TextInput
          aria-label="Commit message"
          placeholder={hasStaged ? "Commit message" : "Stage changes to commit them"}
          maxLength={20_000}
          value={message}
          onChange={(event) => setMessage(event.target.value)}
          className="min-w-0 flex-1"
        />
        <Button
          type="submit"
          disabled={!hasStaged || !message.trim()}
          loading={git.pending === "commit"}
        >
          Commit
        </Button>
      </form>
      {git.error && (
        <p role="alert" className="whitespace-pre-wrap text-danger-text text-sm">
          {git.error}
        </p>
      )}
      {pullRequest && (
        <p className="text-sm">
          Pull request opened:{" "}
          <TextButton onClick={() => openExternal(pullRequest)}>{pullRequest}</TextButton>
        </p>
      )}
      <PullRequestDialog
        key={dialog.key}
        workspaceId={workspaceId}
        open={dialog.open}
        onOpenChange={dialog.onOpenChange}
        onOpened={setPullRequest}
      />
    </div>
  );
}
