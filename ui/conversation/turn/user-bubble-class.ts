/**
 * One class string keeps a sent message's bubble alike, drawn in full or waiting.
 */
export const userBubbleClass =
  "max-w-[85%] whitespace-pre-wrap rounded-xl rounded-br-sm bg-user-message px-4 py-2.5 text-md [overflow-wrap:anywhere]";
