/*
 * Lets a person pick one of their messages and take files, conversation or both back to before it.
 * The messages on offer come from joining the transcript with the session's checkpoints. A choice
 * goes to the server in one call, whose snapshot replaces the session's local state; after that
 * the affected queries are refetched. On success the dialog closes and, if the conversation went
 * back, the message's text is handed to the caller.
 */
import { type Message, messageText } from "@velmora/protocol/messages";
import { useId, useState } from "react";
import { toast } from "sonner";
import { useCheckpoints } from "../../../client/checkpoint-queries.ts";
import { pluralCount } from "../../../client/plural-count.ts";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { OptionRow } from "../../../conversation/asks/option-row.tsx";
import { resetSessionFromSnapshot } from "../../../conversation/session-stores.ts";
import { type FolderRoot, relativeToRoot } from "../../../conversation/steps/file-paths.ts";
import { Button } from "../../../kit/button.tsx";
import { Dialog, DialogFooter, DialogRoot } from "../../../kit/dialog.tsx";
import { Notice } from "../../../kit/notice.tsx";
import { rewindPoints } from "./rewind-points.ts";

export interface RewindDialogProps {
  sessionId: string;
  messages: readonly Message[];
  /** The message that is chosen first; by default the newest. */
  messageId: string | null;
  /**
   * Changed paths are shown relative to this folder.
   */
  root: FolderRoot;
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Gets the text of the message that the conversation now stands before. */
  onConversationRewound: (text: string) => void;
}

/** Goes back to before one of the person's messages. */
export function RewindDialog({ open, onOpenChange, ...props }: RewindDialogProps) {
  // The open state stays out here, and the content gets just `onDone` to close itself with.
  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog
        title="Rewind"
        description="Go back to before one of your messages. Changes made by Bash commands aren’t tracked, so they stay as they are."
        width={600}
      >
        <RewindChoice {...props} onDone={() => onOpenChange(false)} />
      </Dialog>
    </DialogRoot>
  );
}

/**
 * `files` and `conversation` are sent to the server as they stand. The running choice is compared
 * by identity, which works because these objects are created once for the module.
 */
const rewindChoices = [
  { label: "Restore code", files: true, conversation: false },
  { label: "Restore conversation", files: false, conversation: true },
  { label: "Restore code and conversation", files: true, conversation: true },
] as const;

type RewindChoiceOption = (typeof rewindChoices)[number];

type RewindChoiceProps = Omit<RewindDialogProps, "open" | "onOpenChange"> & { onDone: () => void };

function RewindChoice({ sessionId, messages, root, onDone, ...props }: RewindChoiceProps) {
  const { data: checkpoints = [] } = useCheckpoints(sessionId);
  const points = rewindPoints(messages, checkpoints);
  // Only the first render reads the prop. A later `messageId` takes effect only if the component
  // is mounted anew, which the `key` in `CodeSession` brings about.
  const [picked, setPicked] = useState(props.messageId);
  // The points are sorted newest first, so the first is the default. It is worked out on each
  // render rather than stored, so it appears once the checkpoints have loaded.
  const messageId = picked ?? points[0]?.message.id;
  // The choice under way: its button shows loading and the other two are disabled, so two rewinds
  // can't be started from here at once.
  const [running, setRunning] = useState<RewindChoiceOption | null>(null);
  const { error, run } = useActionError();
  const name = useId();
  // Undefined when there are no points, or when the asked-for message has no checkpoint. All the
  // buttons are disabled then.
  const chosen = points.find(({ message }) => message.id === messageId)?.message;

  const rewind = async (choice: RewindChoiceOption) => {
    if (!chosen) return;
    const { files, conversation } = choice;
    setRunning(choice);
    const isDone = await run(async () => {
      const { restored, snapshot } = await rpcClient.call("checkpoints.rewind", {
        sessionId,
        messageId: chosen.id,
        files,
        conversation,
      });
      // Applied for each choice, even when just the files go back, so the local session matches
      // the server's before the success message appears.
      resetSessionFromSnapshot(sessionId, snapshot);
      toast.success(doneText(choice, restored.length));
    });
    // From here to the check of `isDone` the steps also follow a failed call: the buttons work
    // again, and the queries are refreshed in case something did change.
    setRunning(null);
    // Matches by prefix, so every query whose key begins with "workspace" is refetched. `void`
    // marks that closing the dialog doesn't wait for it.
    void queryClient.invalidateQueries({ queryKey: ["workspace"] });
    void queryClient.invalidateQueries({ queryKey: queryKeys.checkpoints(sessionId) });
    if (!isDone) return;
    onDone();
    // `chosen` is still the message from the render in which the button was clicked, so its text
    // is at hand although the reset may have removed it from the transcript.
    if (conversation) props.onConversationRewound(messageText(chosen.parts));
  };

  // A message without text, such as one with attachments alone, would leave an empty label, hence
  // the fallback.
  return (
    <>
      {points.length === 0 ? (
        <p className="text-secondary">
          Nothing to rewind yet: no message of yours has led to files being written or edited.
        </p>
      ) : (
        <div
          role="radiogroup"
          aria-label="Messages"
          className="-mx-2 flex max-h-80 flex-col gap-0.5 overflow-y-auto px-0.5 py-0.5"
        >
          {points.map(({ message, paths }) => (
            <OptionRow
              key={message.id}
              type="radio"
              name={name}
              checked={message.id === messageId}
              onChange={() => setPicked(message.id)}
              label={
                <span className="line-clamp-2 wrap-anywhere">
                  {messageText(message.parts) || "Attachments"}
                </span>
              }
              description={
                <span className="wrap-anywhere">
                  Changed {paths.map((path) => relativeToRoot(path, root)).join(", ")}
                </span>
              }
            />
          ))}
        </div>
      )}
      {error && (
        <Notice role="alert" tone="danger" className="mt-4">
          {error}
        </Notice>
      )}
      <DialogFooter>
        {rewindChoices.map((choice) => (
          <Button
            key={choice.label}
            variant={choice.files && choice.conversation ? "primary" : "secondary"}
            disabled={!chosen || (running !== null && running !== choice)}
            loading={running === choice}
            onClick={() => rewind(choice)}
          >
            {choice.label}
          </Button>
        ))}
      </DialogFooter>
    </>
  );
}

/**
 * With `files` and `conversation` both true and 2 files restored, the text names the two files and
 * then the conversation. The count is left out when only the conversation went back.
 */
function doneText({ files, conversation }: RewindChoiceOption, restored: number): string {
  if (!files) return "Conversation rewound";
  const restoredFiles = `Restored ${pluralCount(restored, "file")}`;
  return conversation ? `${restoredFiles} and the conversation` : restoredFiles;
}
