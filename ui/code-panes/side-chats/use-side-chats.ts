import { useQuery } from "@tanstack/react-query";
import { isCoopMirror } from "@velmora/protocol/coop";
import type { SessionSummary } from "@velmora/protocol/domain";
import { useState } from "react";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { toastError } from "../../client/toast-error.ts";

/** The small conversations beside a session, which read along and don't interrupt it. */
export interface SideChats {
  /** The oldest first. */
  readonly chats: readonly SessionSummary[];
  readonly shown: SessionSummary | undefined;
  readonly starting: boolean;
  /** The person chose or began one since the page opened. */
  readonly chosen: boolean;
  readonly show: (id: string) => void;
  /** Answers whether it began; if not, the person has been told. */
  readonly start: (question?: string) => Promise<boolean>;
  /** Deletes it. */
  readonly close: (id: string) => void;
}

const none: readonly SessionSummary[] = [];

export function useSideChats(sessionId: string): SideChats {
  const key = queryKeys.sideChats(sessionId);
  const { data: chats = none } = useQuery({
    queryKey: key,
    queryFn: () => rpcClient.call("sideChats.list", { sessionId }),
    enabled: !isCoopMirror(sessionId),
  });
  const [chosen, show] = useState<string | null>(null);
  const [starts, setStarts] = useState(0);

  const start = async (question = "") => {
    const asked = question.trim();
    setStarts((count) => count + 1);
    try {
      const started = await rpcClient.call("sideChats.start", {
        sessionId,
        ...(asked && { question: asked }),
      });
      // A list that was asked for before this chat was there would take it away again.
      await queryClient.cancelQueries({ queryKey: key });
      queryClient.setQueryData<readonly SessionSummary[]>(key, (list = none) =>
        list.some(({ id }) => id === started.id)
          ? list.map((chat) => (chat.id === started.id ? started : chat))
          : [...list, started],
      );
      show(started.id);
      return true;
    } catch (error) {
      toastError(error);
      return false;
    } finally {
      setStarts((count) => count - 1);
    }
  };
  const close = (id: string) => {
    queryClient.setQueryData<readonly SessionSummary[]>(key, (list) =>
      list?.filter((chat) => chat.id !== id),
    );
    rpcClient.call("sessions.delete", { id }).catch(toastError);
  };
  return {
    chats,
    shown: chats.find(({ id }) => id === chosen) ?? chats.at(-1),
    starting: starts > 0,
    chosen: chosen !== null,
    show,
    start,
    close,
  };
}
