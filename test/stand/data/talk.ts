/*
 * Writes a chain of messages, each with the one before as its parent, and makes the last one the
 * session's head. Questions and answers alternate, so `length` counts messages, not pairs.
 */
import { MessageTree } from "@velmora/core/sessions/message-tree";
import type { Database } from "@velmora/core/store/database";
import { newId } from "@velmora/core/store/new-id";

/** How the answer at a place ends. */
export const answerOf = (index: number) => `Answer number ${index} ends here.`;

/** Writes a conversation of so many questions and answers into the store. */
export function writeTalk(database: Database, sessionId: string, length: number): void {
  const tree = new MessageTree(database);
  let parentId: string | null = null;
  // Times rise by about a second a place: of 4 messages, the first is 4 seconds old and the last
  // 1.
  for (let index = 0; index < length; index++) {
    const asks = index % 2 === 0;
    // Places 1, 11, 21 and so on, which are odd and therefore answers.
    const code = index % 10 === 1 ? "\n\n```ts\nconst tide = heightAt(noon);\n```" : "";
    const text = asks
      ? `And what about the ${index}th harbour?`
      : `It has **two** high tides a day, see \`tides.ts\`:\n\n- one at noon\n- one at night${code}\n\n${answerOf(index)}`;
    const id = newId();
    tree.insert({
      id,
      sessionId,
      parentId,
      role: asks ? "user" : "assistant",
      parts: [{ type: "text", text }],
      model: asks ? null : "local/gpt-oss-120b",
      usage: null,
      stopReason: asks ? null : "end",
      error: null,
      kind: "normal",
      summarizesThroughId: null,
      createdAt: Date.now() - (length - index) * 1000,
    });
    parentId = id;
  }
  // With a length of 0 nothing was inserted, and the head stays as it is.
  if (parentId)
    database.run("UPDATE sessions SET head_message_id = ? WHERE id = ?", parentId, sessionId);
}
