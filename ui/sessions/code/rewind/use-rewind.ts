import { useCallback, useMemo, useState } from "react";
import { useCheckpoints } from "../../../client/checkpoint-queries.ts";
import { useDialogState } from "../../../client/use-dialog-state.ts";

/** What leads to the rewind dialog, which opens at a message or at the newest one. */
export function useRewind(sessionId: string) {
  const { data: checkpoints } = useCheckpoints(sessionId);
  const { key, show, ...dialog } = useDialogState();
  const [messageId, setMessageId] = useState<string | null>(null);
  const openAt = useCallback(
    (message: string | null) => {
      setMessageId(message);
      show();
    },
    [show],
  );
  const messageIds = useMemo(
    () => new Set(checkpoints?.map((checkpoint) => checkpoint.messageId)),
    [checkpoints],
  );
  return {
    openAt,
    /** What the transcript offers at its messages. */
    atMessages: { messageIds, onRewind: openAt },
    key,
    dialog: { ...dialog, messageId },
  };
}
