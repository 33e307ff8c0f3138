/*
 * Offers to read one reply aloud, or to stop while that reply is being read. The reader's shared
 * state decides which, so starting another reply changes this button back.
 */
import { Square, Volume2 } from "lucide-react";
import { useEffect } from "react";
import { IconButton } from "../../kit/icon-button.tsx";
import {
  isSpeaking,
  speakReply,
  stopReading,
  useHasLocalVoices,
  useSpeakingReplyId,
} from "./reply-reader.ts";

/** Reads a finished reply with the system's own voices. */
export function ReadAloud({ id, text }: { id: string; text: string }) {
  const hasVoices = useHasLocalVoices();
  const speakingId = useSpeakingReplyId();
  useEffect(
    () => () => {
      // On unmount, a reading that belongs to another reply has to go on.
      if (isSpeaking(id)) stopReading();
    },
    [id],
  );

  if (!hasVoices || !text.trim()) return null;
  return speakingId === id ? (
    <IconButton size="xs" icon={Square} label="Stop reading" onClick={stopReading} />
  ) : (
    <IconButton size="xs" icon={Volume2} label="Read aloud" onClick={() => speakReply(id, text)} />
  );
}
