import { onTestFinished } from "vitest";
import { type Answer, type ScriptedChatOptions, scriptedChat } from "./scripted-chat.ts";

/** For tests: a scripted chat that ends with the test. */
export async function trialChat(answer: Answer, options?: ScriptedChatOptions) {
  const chat = await scriptedChat(answer, options);
  onTestFinished(chat.end);
  return chat;
}
