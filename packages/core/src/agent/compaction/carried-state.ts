import { unescapeAttr } from "@velmora/protocol/escape-attr";
import { type Message, messageText } from "@velmora/protocol/messages";
import type { Checkpoints } from "../../checkpoints/checkpoints.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { inputText } from "./carried-reference.ts";
import type { CarriedState } from "./summary-transcript.ts";

const CARRIED_PATHS = 50;

export interface CarriedStateDeps {
  readonly repo: Pick<SessionRepo, "currentTurn" | "getMessage">;
  readonly checkpoints: Pick<Checkpoints, "list">;
}

/** What a summary must not retell but carry on as it is. */
export async function carriedState(
  deps: CarriedStateDeps,
  session: SessionRow,
  summarized: readonly Message[],
  kept: readonly Message[],
): Promise<CarriedState> {
  const calls = summarized
    .flatMap(({ parts }) => parts)
    .filter((part) => part.type === "tool_call");
  const textsOf = (names: readonly string[], argument: string) =>
    calls.flatMap((call) => (names.includes(call.name) && inputText(call, argument)) || []);

  const turns = await deps.checkpoints.list(session.parentSessionId ?? session.id);
  const changed = turns.flatMap(({ paths }) => paths);
  // Models name files from their folder on, and checkpoints by their whole path.
  const isKnown = (named: string) =>
    changed.some((path) => path.endsWith(`/${named}`) || path.endsWith(`\\${named}`));
  const written = textsOf(["Write", "Edit"], "file_path").filter((path) => !isKnown(path));
  const files = [...changed, ...written];
  const skills = [...textsOf(["Skill"], "skill"), ...skillsInNotes(summarized)];
  return {
    request: isAnswered([...summarized, ...kept])
      ? null
      : await currentRequest(deps, session, kept),
    todos: session.todos,
    files: [...new Set(files)].slice(-CARRIED_PATHS),
    skills: [...new Set(skills)],
  };
}

/** Whether the model had its last word, so that nothing is left to be done. */
function isAnswered(history: readonly Message[]): boolean {
  const last = history.findLast((message) => !isCommand(message));
  return last?.role === "assistant" && last.stopReason === "end";
}

/** A command that the person ran, which the transcript shows. */
export const isCommand = ({ parts }: Message): boolean =>
  parts.some((part) => part.type === "context" && part.notice?.kind === "command");

/** The person's request, unless the conversation goes on with it. */
async function currentRequest(
  { repo }: CarriedStateDeps,
  session: SessionRow,
  kept: readonly Message[],
): Promise<string | null> {
  const id = await repo.currentTurn(session.id);
  if (id === null || kept.some((message) => message.id === id)) return null;
  const request = await repo.getMessage(id);
  return request ? messageText(request.parts) : null;
}

/** The skills that slash commands loaded. */
function skillsInNotes(messages: readonly Message[]): string[] {
  return messages
    .flatMap(({ parts }) => parts)
    .flatMap((part) => (part.type === "context" ? [...part.text.matchAll(SKILL_LINE)] : []))
    .map(([, name = ""]) => unescapeAttr(name));
}

const SKILL_LINE = /^<skill name="([^"]*)"/gm;
