/*
 * Shows a dismissible offer to carry a chat over into a task. It appears once the reply is
 * finished, the preference allows it and the newest stretch of messages has a Bash or Read call.
 * Accepting asks the server for the task and then opens its page; declining writes the preference,
 * which hides the offer in other chats too.
 */
import { useNavigate } from "@tanstack/react-router";
import type { Message } from "@velmora/protocol/messages";
import { X } from "lucide-react";
import { useState } from "react";
import { usePrefs, useSetPref } from "../../client/prefs-queries.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { toastError } from "../../client/toast-error.ts";
import { Button } from "../../kit/button.tsx";
import { IconButton } from "../../kit/icon-button.tsx";

export interface CoworkOfferProps {
  sessionId: string;
  messages: readonly Message[];
  running: boolean;
}

/** Offers to go on as a task, once a chat has worked with files or commands. */
export function CoworkOffer({ sessionId, messages, running }: CoworkOfferProps) {
  const navigate = useNavigate();
  const { prefs } = usePrefs();
  const setPref = useSetPref();
  const [isMoving, setIsMoving] = useState(false);
  // Preferences that haven't loaded count as no, so the offer doesn't flash up for someone who
  // turned it off.
  if (running || !prefs?.chat.coworkOffer || !usedShellOrRead(messages)) return null;

  const goOn = async () => {
    setIsMoving(true);
    try {
      const task = await rpcClient.call("sessions.continueInCowork", { id: sessionId });
      // The id comes from the server's answer, so the call must finish before the navigation.
      await navigate({ to: "/work/$sessionId", params: { sessionId: task.id } });
    } catch (error) {
      // Only a failure resets the button. After success it keeps loading until the page is left,
      // which prevents a second task from a second click.
      setIsMoving(false);
      toastError(error);
    }
  };
  return (
    <aside
      aria-label="Continue in Cowork"
      className="flex flex-wrap items-center gap-2 rounded-lg border px-3 py-2 text-secondary"
    >
      <span className="flex-1">Doing more than a quick look?</span>
      <Button size="sm" loading={isMoving} onClick={goOn}>
        Continue in Cowork
      </Button>
      <IconButton
        icon={X}
        label="Don’t offer Cowork again"
        onClick={() => setPref.mutate({ path: ["chat", "coworkOffer"], value: false })}
      />
    </aside>
  );
}

/** Whether the newest reply looked into files or ran commands. */
export function usedShellOrRead(messages: readonly Message[]): boolean {
  // With no such message the index is -1, and the slice below then starts at 0 and covers the
  // whole list. For a question, a Bash reply, a second question and a plain reply, the index is 2,
  // just the last message is searched and the answer is false.
  const asked = messages.findLastIndex(({ role, kind }) => role === "user" && kind === "normal");
  return messages
    .slice(asked + 1)
    .some(({ parts }) =>
      parts.some((part) => part.type === "tool_call" && ["Bash", "Read"].includes(part.name)),
    );
}
