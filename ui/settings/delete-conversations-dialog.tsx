/*
 * Deletes all conversations with one server call, after a word has been typed to confirm. What
 * follows a success sits in the same `run` as the call: the dialog closes, a toast gives the
 * server's count, and the app leaves the conversation it stood on. A failed call skips all of
 * that.
 */
import { useLocation, useNavigate } from "@tanstack/react-router";
import { useState } from "react";
import { toast } from "sonner";
import { rpcClient } from "../client/rpc-client.ts";
import { useCurrentTab } from "../client/tab-routes.ts";
import { useActionError } from "../client/use-action-error.ts";
import { Field } from "../kit/field.tsx";
import { FormDialog } from "../kit/form-dialog.tsx";
import { TextInput } from "../kit/text-input.tsx";

/**
 * Compared with its case after trimming, so " DELETE " passes and "delete" doesn't. The field's
 * label is built from it too.
 */
export const DELETE_CONFIRM_WORD = "DELETE";

export interface DeleteConversationsDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function DeleteConversationsDialog({ open, onOpenChange }: DeleteConversationsDialogProps) {
  const { error, run } = useActionError();
  const [word, setWord] = useState("");
  const [running, setRunning] = useState(false);
  const leaveConversation = useLeaveConversation();

  const deleteAll = async () => {
    // Set before the call, so the dialog is pending for as long as it runs.
    setRunning(true);
    await run(async () => {
      const { deleted } = await rpcClient.call("privacy.deleteConversations", {});
      // Has to come after the awaited call: closing earlier would hide the dialog that shows the
      // error.
      onOpenChange(false);
      toast.success(`Deleted ${deleted} conversation${deleted === 1 ? "" : "s"}.`);
      leaveConversation();
    });
    setRunning(false);
  };

  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title="Delete all conversations?"
      description="Every chat and Code session is deleted with its messages, files and artifacts. Projects stay, without their chats. This can’t be undone."
      width={460}
      submitLabel="Delete all conversations"
      tone="danger"
      canSubmit={word.trim() === DELETE_CONFIRM_WORD}
      pending={running}
      onSubmit={deleteAll}
    >
      <Field label={`Type ${DELETE_CONFIRM_WORD} to confirm`} error={error ?? undefined}>
        <TextInput
          autoFocus
          autoComplete="off"
          spellCheck={false}
          value={word}
          onChange={(event) => setWord(event.target.value)}
          className="font-mono"
        />
      </Field>
    </FormDialog>
  );
}

/** The conversation behind the settings is gone too; the settings stay open over what comes instead. */
function useLeaveConversation(): () => void {
  const navigate = useNavigate();
  const path = useLocation({ select: ({ pathname }) => pathname });
  const tab = useCurrentTab();
  return () => {
    // Asks for something after the section's slash: `/chat/abc` matches, while `/chat` and pages
    // outside these sections stay where they are.
    if (!/^\/(chat|work|code)\/./.test(path)) return;
    // The function returns the current search parameters unchanged; without it the navigation
    // would drop them.
    void navigate({ to: tab === "code" ? "/code" : "/", search: ((all: object) => all) as never });
  };
}
