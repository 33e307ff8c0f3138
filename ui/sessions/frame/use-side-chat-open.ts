import { useState } from "react";

const storageKey = (sessionId: string) => `velmora.sideChat.${sessionId}`;

/** Whether the side chats are shown beside a session; that lasts, unlike how large they are. */
export function useSideChatOpen(sessionId: string) {
  const key = storageKey(sessionId);
  const [open, setOpen] = useState(() => isStoredOpen(key));
  const [fullscreen, setFullscreen] = useState(false);
  const change = (next: boolean) => {
    setOpen(next);
    if (!next) setFullscreen(false);
    try {
      if (next) localStorage.setItem(key, "1");
      else localStorage.removeItem(key);
    } catch {
      // Only the next start forgets it.
    }
  };
  return { open, setOpen: change, fullscreen: open && fullscreen, setFullscreen };
}

function isStoredOpen(key: string): boolean {
  try {
    return localStorage.getItem(key) === "1";
  } catch {
    return false;
  }
}
