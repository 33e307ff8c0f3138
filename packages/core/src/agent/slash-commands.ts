/*
 * Looks at a session's newest message and, if it is a slash command the extensions know, appends
 * the command's text as a context part. The typed parts stay first and unchanged, and the message
 * is stored before the event tells of it.
 */
import type { RunEvent } from "@velmora/protocol/domain";
import { messageText } from "@velmora/protocol/messages";
import { escapeTags } from "@velmora/protocol/tags";
import type { SessionRepo } from "../sessions/session-repo.ts";
import type { SessionRow } from "../sessions/session-row.ts";
import { escapeAttr } from "../tools/escape-attr.ts";
import type { ExtensionCatalog } from "./ports.ts";

export interface SlashCommandsDeps {
  readonly repo: Pick<SessionRepo, "getMessage" | "updateMessage">;
  readonly extensions: (session: SessionRow) => Promise<ExtensionCatalog>;
  readonly emit: (sessionId: string, event: RunEvent) => void;
}

/** Adds what a `/name` stands for to the message that begins with it. Other messages stay as typed. */
export async function expandSlash(session: SessionRow, deps: SlashCommandsDeps): Promise<void> {
  const head = await deps.repo.getMessage(session.headMessageId ?? "");
  if (head?.role !== "user") return;
  // "/review src/a.ts" gives the name "review" and the rest "src/a.ts". "/usr/bin" doesn't match,
  // since a name must be followed by white space or the end.
  const typed = /^\/([\w:-]+)(?:\s+([\s\S]*))?$/.exec(messageText(head.parts).trim());
  if (!typed) return;
  const [, name = "", given = ""] = typed;
  const catalog = await deps.extensions(session);
  // A failed expansion counts as an unknown command, and the message stays as typed.
  const expansion = await catalog.expand(name, given).catch(() => null);
  if (!expansion) return;

  const { tag, text } = expansion;
  const wrapped = `<${tag} name="${escapeAttr(name)}">\n${escapeTags(text)}\n</${tag}>`;
  const message = { ...head, parts: [...head.parts, { type: "context" as const, text: wrapped }] };
  await deps.repo.updateMessage(head.id, { parts: message.parts });
  deps.emit(session.id, { type: "message", message });
}
