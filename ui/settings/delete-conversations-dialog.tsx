import { useLocation, useNavigate } from "@tanstack/react-router";
import { type FormEvent, useState } from "react";
import { toast } from "sonner";
import { rpcClient } from "../client/rpc-client.ts";
import { useCurrentTab } from "../client/tab-routes.ts";
import { Button } from "../kit/button.tsx";
import { Dialog, DialogClose, DialogFooter, DialogRoot } from "../kit/dialog.tsx";
import { Field } from "../kit/field.tsx";
import { TextInput } from "../kit/text-input.tsx";
import { useActionError } from "./use-action-error.ts";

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
  const isConfirmed = word.trim() === DELETE_CONFIRM_WORD;

  const deleteAll = async (event: FormEvent) => {
    event.preventDefault();
    if (!isConfirmed || running) return;
    setRunning(true);
    await run(async () => {
      const { deleted } = await rpcClient.call("privacy.deleteConversations", {});
      onOpenChange(false);
      toast.success(`Deleted ${deleted} conversation${deleted === 1 ? "" : "s"}.`);
      leaveConversation();
    });
    setRunning(false);
  };

  return (
    <DialogRoot open={open} onOpenChange={(next) => !running && onOpenChange(next)}>
      <Dialog
        title="Delete all conversations?"
        description="Every chat and Code session is deleted with its messages, files and artifacts. Projects stay, without their chats. This can’t be undone."
        width={460}
      >
        <form onSubmit={deleteAll}>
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
          <DialogFooter>
            <DialogClose render={<Button disabled={running}>Cancel</Button>} />
            <Button type="submit" variant="danger" disabled={!isConfirmed} loading={running}>
              Delete all conversations
            </Button>
          </DialogFooter>
        </form>
      </Dialog>
    </DialogRoot>
  );
}

/** The conversation behind the settings is gone too; the settings stay open over what comes instead. */
function useLeaveConversation(): () => void {
  const navigate = useNavigate();
  const path = useLocation({ select: ({ pathname }) => pathname });
  const tab = useCurrentTab();
  return () => {
    if (!/^\/(chat|work|code)\/./.test(path)) return;
    void navigate({ to: tab === "code" ? "/code" : "/", search: ((all: object) => all) as never });
  };
}
