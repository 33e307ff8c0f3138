/*
 * Gives the pictures of a session to views outside its transcript, by subscribing to the session's
 * store and retaining it for as long as the view uses that id.
 */
import type { Message } from "@velmora/protocol/messages";
import { useEffect, useSyncExternalStore } from "react";
import { sessionStores } from "../session-stores.ts";
import type { ConversationImages } from "./image-refs.ts";
import { useConversationImages } from "./image-refs-provider.tsx";

/**
 * One shared array, because useSyncExternalStore compares snapshots by identity and a new array
 * for each call would make it render without end.
 */
const noMessages: readonly Message[] = [];
const never = () => () => undefined;

/** The pictures of a conversation, for what is shown outside its transcript; none without an id. */
export function useSessionImages(sessionId: string | null): ConversationImages {
  const store = sessionId ? sessionStores.store(sessionId) : null;
  useEffect(() => {
    if (!sessionId) return;
    sessionStores.retain(sessionId);
    return () => sessionStores.release(sessionId);
  }, [sessionId]);
  const messages = useSyncExternalStore(
    store?.subscribe ?? never,
    () => store?.getState().messages ?? noMessages,
  );
  return useConversationImages(messages);
}
