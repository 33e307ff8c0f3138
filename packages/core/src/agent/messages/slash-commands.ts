import { escapeAttr } from "@velmora/protocol/escape-attr";
import { type Message, messageText } from "@velmora/protocol/messages";
import { escapeTags } from "@velmora/protocol/tags";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { ExtensionCatalog } from "../ports.ts";

export interface SlashCommandsDeps {
  readonly repo: Pick<SessionRepo, "getMessage">;
  readonly extensions: (session: SessionRow) => Promise<ExtensionCatalog>;
}

/**
 * The person's new message with what the `/name` at its beginning stands for; null when there is
 * none, and the message stays as typed.
 */
export async function expandSlash(
  session: SessionRow,
  deps: SlashCommandsDeps,
): Promise<Message | null> {
  const head = await deps.repo.getMessage(session.headMessageId ?? "");
  if (head?.role !== "user") return null;
  const typed = /^\/([\w:-]+)(?:\s+([\s\S]*))?$/.exec(messageText(head.parts).trim());
  if (!typed) return null;
  const [, name = "", args = ""] = typed;
  const { skills, commands } = await deps.extensions(session);
  const skill = skills.find((entry) => entry.name === name && entry.userInvocable);
  const command = commands.find((entry) => entry.name === name);
  const expansion = skill ? skill.instructions(args, session.id) : command?.text(args);
  const text = await expansion?.catch(() => null);
  if (!text) return null;

  // Compaction finds loaded skills again by this form.
  const tag = skill ? "skill" : "command";
  const wrapped = `<${tag} name="${escapeAttr(name)}">\n${escapeTags(text)}\n</${tag}>`;
  return { ...head, parts: [...head.parts, { type: "context", text: wrapped }] };
}
