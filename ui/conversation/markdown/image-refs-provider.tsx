import type { Message } from "@velmora/protocol/messages";
import { createContext, type ReactNode, useContext, useMemo, useRef } from "react";
import { type ConversationImages, conversationImages, sameImages } from "./image-refs.ts";

const noImages: ConversationImages = new Map();
const ImageRefsContext = createContext(noImages);

/** The pictures that answers below it can refer to. */
export const useImageRefs = (): ConversationImages => useContext(ImageRefsContext);

/** The pictures of the messages, as the same map for as long as no picture comes or goes. */
export function useConversationImages(messages: readonly Message[]): ConversationImages {
  const last = useRef(noImages);
  return useMemo(() => {
    // A new map would draw every answer anew with each word that streams in.
    const images = conversationImages(messages);
    if (!sameImages(images, last.current)) last.current = images;
    return last.current;
  }, [messages]);
}

interface Props {
  readonly messages: readonly Message[];
  readonly children: ReactNode;
}

export function ImageRefProvider({ messages, children }: Props) {
  const images = useConversationImages(messages);
  return <ImageRefsContext value={images}>{children}</ImageRefsContext>;
}
