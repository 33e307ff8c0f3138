import type { Window } from "../open-window.ts";
import { type Conversation, chats } from "./chats.ts";

export const MODEL = "local/scripted";
export const conversations: readonly Conversation[] = [...chats];

/** What people did before you came: their conversations, folders, projects and files. */
export async function liveIn(admin: Window): Promise<void> {
  for (const conversation of conversations) await converse(admin, conversation);
}

async function converse(window: Window, { title, mode, pinned, scenes }: Conversation) {
  const { id } = await window.call("sessions.create", { mode, model: MODEL });
  for (const { ask } of scenes) {
    const ended = turnEnd(window, id);
    await window.call("chat.send", { sessionId: id, parts: [{ type: "text", text: ask }] });
    await ended;
  }
  if (title) await window.call("sessions.update", { id, title });
  if (pinned) await window.call("sessions.update", { id, pinned });
}

/** The session runs, and then no longer does. */
function turnEnd(window: Window, sessionId: string): Promise<void> {
  return new Promise((resolve) => {
    let ran = false;
    const stop = window.on("sessions.changed", ({ id, status }) => {
      if (id !== sessionId) return;
      if (status === "running") ran = true;
      else if (ran) {
        stop();
        resolve();
      }
    });
  });
}
