/*
 * Delivers a message from one agent's session to another's and tells the sender's model, in a
 * sentence, what became of it. `send` works out who is meant and whether that session can take a
 * message, decides whether the message may start a turn, stores it as a notice, and then wakes the
 * receiver. Refusals come back as error outputs with the reason, so the model can correct itself.
 * Two limits keep agents from running on without the person: one on the chain of turns that
 * messages start, one on the turns a single conversation starts by itself. `list` supplies the
 * sessions a model can choose from.
 */
import type { Notice } from "@velmora/protocol/messages";
import { escapeTags } from "@velmora/protocol/tags";
import { sentSentence } from "@velmora/protocol/tool-texts";
import { renderNote } from "../../prompts/template.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { isTemporary } from "../../sessions/temporary.ts";
import { type ToolOutput, textOutput } from "../../tools/agent-tool.ts";
import { LIST_SESSIONS_MAX, type ListedSession } from "../../tools/session/list-sessions-tool.ts";
import { requireSession } from "../chat/require-session.ts";
import type { SessionModels } from "../chat/session-models.ts";
import type { ChatServiceDeps } from "../ports.ts";
import type { NextTurns } from "../runs/next-turns.ts";
import { MAX_WAKES, type Notices } from "../runs/notices.ts";
import type { Runs } from "../runs/runs.ts";
import type { ToolServices } from "../tool-services.ts";
import { agentTaskId, type BackgroundTasks } from "./background-tasks.ts";
import type { SubAgents } from "./sub-agents.ts";

/** How many turns in a row messages between sessions may start, without a word of the person. */
const MAX_MESSAGE_CHAIN = 3;

export interface SessionMessagesDeps extends Pick<ChatServiceDeps, "models" | "promptOverrides"> {
  readonly repo: Pick<SessionRepo, "getRow" | "list">;
  readonly folders: ToolServices["folders"];
  readonly sessionModels: Pick<SessionModels, "modelRef">;
  readonly subAgents: Pick<SubAgents, "definedAgent" | "isWorking">;
  readonly tasks: Pick<BackgroundTasks, "list">;
  readonly notices: Notices;
  readonly runs: Pick<Runs, "isRunning" | "mayGoOn">;
  readonly nextTurns: Pick<NextTurns, "wake">;
  /**
   * Whether a question in that session is waiting for the person's answer.
   */
  readonly asking: (sessionId: string) => boolean;
}

/** What the sender is to the session that receives the message. */
type Relation = Extract<Notice, { kind: "message" }>["from"]["relation"];

/**
 * `relation` is seen from the receiver's side: "parent" means that the sender is the parent, so
 * `session` is a sub-agent. "sub-agent" means that `session` is the parent.
 */
interface Receiver {
  readonly session: SessionRow;
  readonly relation: Relation;
}

/** Why a message starts no turn. */
type Hold = "chain" | "wakes";

/** Carries messages from agent to agent. */
export class SessionMessages {
  readonly #deps: SessionMessagesDeps;

  constructor(deps: SessionMessagesDeps) {
    this.#deps = deps;
  }

  /** Never waits for the receiver: an answer arrives as a message of its own. */
  readonly send = async (fromId: string, to: string, message: string): Promise<ToolOutput> => {
    const { repo, notices, runs, nextTurns } = this.#deps;
    const sender = await requireSession(repo, fromId);
    const receiver = await this.#receiver(sender, to);
    // A string is the reason for a refusal, worded for the model.
    if (typeof receiver === "string") return textOutput(receiver, true);
    const { session, relation } = receiver;
    const canAnswer = await this.#offersSendMessage(session);
    // Whatever is looked up comes before: the receiver may end or begin a turn meanwhile.
    const closed = this.#closed(receiver);
    // From this check to the wake below nothing is awaited, so no other code can end or start the
    // receiver's run in between. Adding an `await` in this stretch would let the answer and the
    // delivery rest on a stale state.
    if (closed) return textOutput(closed, true);

    // Read before the wake, because afterwards a run that was already going looks the same as one
    // this message started.
    const wasRunning = runs.isRunning(session.id);
    // A message counts one more than the chain its sender's turn belongs to. A turn the person
    // started has chain 0, so its messages have depth 1.
    const depth = notices.chain(fromId) + 1;
    // The limits matter only when a turn would have to be started. A running receiver picks the
    // message up as it goes, and a sub-agent that passed the check above is at work already.
    const hold = wasRunning || relation === "parent" ? undefined : this.#hold(session.id, depth);
    const isSubAgent = sender.parentSessionId !== null;
    const from = {
      sessionId: fromId,
      title: titleOf(sender),
      relation,
      mode: sender.mode,
      ...(isSubAgent && { taskId: agentTaskId(fromId) }),
    };
    notices.add(session.id, {
      part: {
        type: "context",
        text: this.#note(sender, message, relation, hold, canAnswer),
        notice: { kind: "message", from, text: message },
      },
      wake: relation !== "parent" && !hold,
      depth,
    });
    // Called for held messages too; the notice's own `wake` flag says whether it may start a turn.
    nextTurns.wake(session.id);
    const sent = `${sentLine(receiver)} ${this.#outcome(sender, receiver, wasRunning, hold)}`;
    return textOutput(sent);
  };

  /** The person's other conversations, the last changed first. */
  readonly list = async (sessionId: string, query: string | null): Promise<ListedSession[]> => {
    const { repo, folders } = this.#deps;
    const { userId } = await requireSession(repo, sessionId);
    // Asks for three times as many as are returned, since the filters below drop rows, at the
    // least the asking session itself.
    const found = await repo.list({
      ...(userId !== null && { userId }),
      ...(query !== null && { query }),
      limit: 3 * LIST_SESSIONS_MAX,
    });
    // A session can be deleted between the two queries, which is why missing rows are filtered out
    // next.
    const rows = await Promise.all(found.map(({ id }) => repo.getRow(id)));
    // Folder names are an extra: if the lookup fails, the sessions are still listed, with a null
    // folder.
    const names = userId === null ? [] : await folders(userId).catch(() => []);
    return rows
      .filter((row) => row !== undefined)
      .filter((row) => row.id !== sessionId && row.userId === userId)
      .toSorted((a, b) => b.updatedAt - a.updatedAt)
      .slice(0, LIST_SESSIONS_MAX)
      .map(({ id, title, mode, status, workspaceId, updatedAt }) => {
        const folder = names.find((known) => known.id === workspaceId)?.name ?? null;
        return { id, title, mode, status, folder, updatedAt };
      });
  };

  /** The session that `to` names, or why the sender can't write to it. */
  async #receiver(sender: SessionRow, to: string): Promise<Receiver | string> {
    const { repo } = this.#deps;
    // A sub-agent is addressed by its task id, such as `agent:abc`, where the rest is its session
    // id. A bare session id works as well.
    const id = to.replace(/^agent:/, "");
    // Sub-agents are handled first and apart: besides "parent" they may give their parent's id,
    // and any other target is refused without a lookup.
    if (sender.parentSessionId !== null) {
      if (to !== "parent" && id !== sender.parentSessionId) {
        return 'A sub-agent can message only its parent session: set `to` to "parent".';
      }
      const parent = await repo.getRow(sender.parentSessionId);
      return parent ? { session: parent, relation: "sub-agent" } : noReceiver(to);
    }
    if (to === "parent") {
      return "This session has no parent session: it was started by the person.";
    }
    if (id === sender.id) {
      return "That is this session's own id: a session can't message itself.";
    }
    const session = await repo.getRow(id);
    const isOwn = session?.userId === sender.userId;
    // Within reach are sessions without a parent and the sender's own sub-agents. A sub-agent of
    // another session is not, even if it belongs to the same person.
    const isNear = session?.parentSessionId === null || session?.parentSessionId === sender.id;
    if (!session || !isOwn || !isNear) {
      // One answer covers a missing id, another person's session and another session's sub-agent,
      // so the sender can't tell from it which ids exist.
      return `${noReceiver(to)} ListSessions lists the person's sessions; a sub-agent is named by the task id the Agent tool returned.`;
    }
    return { session, relation: session.parentSessionId === null ? "session" : "parent" };
  }

  /** Why the session takes no message now. */
  #closed({ session, relation }: Receiver): string | undefined {
    const { runs, subAgents } = this.#deps;
    const title = `"${titleOf(session)}"`;
    if (isTemporary(session)) {
      return `${title} is a temporary chat, which can't receive messages; other chats and Code sessions can.`;
    }
    if (!runs.mayGoOn(session.id)) {
      return `${title} can't receive messages right now: it is closing.`;
    }
    // Only sub-agents have to be at work. An idle top-level session or parent can still take a
    // message, as a turn can be started for it.
    if (relation === "parent" && !subAgents.isWorking(session.id)) {
      return `The sub-agent ${title} has ended, so it can't receive messages. Its result reached you, or arrives, as a note; start a new sub-agent for more work.`;
    }
    return undefined;
  }

  /**
   * Returns what keeps an idle receiver from being started, or undefined if nothing does. With a
   * limit of 3, depth 3 still starts a turn and depth 4 is held as "chain". The chain is tested
   * first, so it is the reason given when both limits are reached.
   */
  #hold(receiverId: string, depth: number): Hold | undefined {
    if (depth > MAX_MESSAGE_CHAIN) return "chain";
    return this.#deps.notices.isTired(receiverId) ? "wakes" : undefined;
  }

  #note(
    sender: SessionRow,
    message: string,
    relation: Relation,
    hold: Hold | undefined,
    canAnswer: boolean,
  ): string {
    // The sender is a sub-agent here, so its parent must answer to the task id and not to the
    // plain session id.
    const isSubAgent = relation === "sub-agent";
    const answerTo = isSubAgent ? agentTaskId(sender.id) : sender.id;
    const vars = {
      from: SENDERS[relation],
      title: escapeTags(titleOf(sender)),
      where: isSubAgent ? `task ${agentTaskId(sender.id)}` : `id ${sender.id}`,
      held: hold ? HOLD_NOTES[hold] : "",
      reply: canAnswer ? (relation === "parent" ? "parent" : answerTo) : "",
      message: escapeTags(message),
    };
    // `reply` is the value for `to` in an answer, or empty if the receiver lacks the tool. Title
    // and message are escaped because another agent wrote or influenced them, and they must not
    // open tags in the note.
    return renderNote("notes/session-message", vars, this.#deps.promptOverrides());
  }

  /** When the receiver reads the message, for the sender's model. */
  #outcome(
    sender: SessionRow,
    { session, relation }: Receiver,
    wasRunning: boolean,
    hold: Hold | undefined,
  ): string {
    const { runs, asking } = this.#deps;
    // This comes before the general wording: a parent held up by this very sub-agent has a run,
    // but takes no next step until the report is in.
    if (wasRunning && relation === "sub-agent" && this.#isAwaited(session.id, sender.id)) {
      return "Your parent is waiting for your report, so it reads this only after you finish: put what it needs in your report too.";
    }
    const reads = reading({
      isWorking: wasRunning,
      isSubAgent: relation === "parent",
      isStarted: runs.isRunning(session.id),
      isAsking: asking(session.id),
    });
    // The hold is mentioned only when nothing more exact is known. If a question is open there,
    // the message is read after its answer, so that sentence wins over the limit.
    if (!reads && hold) {
      return `It is idle and wasn't started for it, as ${HOLD_REASONS[hold]}: it reads your message when the person next writes there. Tell the person if it matters.`;
    }
    return `${reads ?? "It reads your message at its next turn."} An answer, if one comes, arrives here as a note.`;
  }

  /** Whether the parent's turn goes on only with the sub-agent's report. */
  #isAwaited(parentId: string, childId: string): boolean {
    const task = this.#deps.tasks.list(parentId).find(({ id }) => id === agentTaskId(childId));
    // No task entry, or one in the background, means that the parent goes on without waiting.
    return task !== undefined && !task.background;
  }

  /** Whether the session's model has the tool with which it could answer. */
  async #offersSendMessage(session: SessionRow): Promise<boolean> {
    const { models, sessionModels, subAgents } = this.#deps;
    const ref = await sessionModels.modelRef(session);
    // A model that can't be resolved counts as unknown, not as unable, so the checks go on with
    // the agent's definition.
    const model = ref ? await models.resolve(ref, session.userId).catch(() => null) : null;
    if (model && (model.info.tier === "compact" || model.info.capabilities.tools === "none")) {
      return false;
    }
    const agent = await subAgents.definedAgent(session);
    if (!agent) return true;
    const { tools, disallowedTools } = agent;
    // `tools` set to null means no restriction, while a list has to name the tool.
    // `disallowedTools` wins in both cases.
    const isListed = tools === null || tools.includes("SendMessage");
    return isListed && !disallowedTools.includes("SendMessage");
  }
}

/**
 * An empty title falls back too, which `??` would not do.
 */
const titleOf = ({ title }: SessionRow) => title || "Untitled";

const noReceiver = (to: string) => `There is no session or sub-agent "${to}" you can message.`;

/**
 * Worded for the receiver, who reads it in the note.
 */
const SENDERS: Readonly<Record<Relation, string>> = {
  session: "another of the person's sessions",
  parent: "your parent session",
  "sub-agent": "your sub-agent",
};

/**
 * Read by the receiver once its turn comes, so it speaks of a wait that is over. The reasons below
 * go to the sender while the message is still waiting.
 */
const HOLD_NOTES: Readonly<Record<Hold, string>> = {
  chain: `It waited for the person: ${MAX_MESSAGE_CHAIN} turns in a row had been started by messages between sessions with nobody in between, so Velmora started no turn for it.`,
  wakes: `It waited for the person: this conversation had already started ${MAX_WAKES} turns in a row by itself.`,
};

const HOLD_REASONS: Readonly<Record<Hold, string>> = {
  chain: `${MAX_MESSAGE_CHAIN} turns in a row were already started by messages between sessions with nobody in between`,
  wakes: `it has already started ${MAX_WAKES} turns in a row by itself`,
};

/**
 * Names the receiver as the sender sees it, so the words are the reverse of `relation`: for
 * "parent" the message went to a sub-agent. The id given is one that `to` accepts again.
 */
function sentLine({ session, relation }: Receiver): string {
  const title = titleOf(session);
  switch (relation) {
    case "session":
      return sentSentence("another session", title, session.id);
    case "parent":
      return sentSentence("a sub-agent", title, agentTaskId(session.id));
    case "sub-agent":
      return sentSentence("the parent session", title, session.id);
  }
}

/** When the receiver reads the message, if that is known. */
function reading(receiver: {
  readonly isWorking: boolean;
  readonly isSubAgent: boolean;
  readonly isStarted: boolean;
  readonly isAsking: boolean;
}): string | undefined {
  // The order matters: a receiver already at work also has a run, so testing `isStarted` first
  // would wrongly report a new turn.
  if (receiver.isWorking) return "It is working and reads your message before its next step.";
  if (receiver.isSubAgent) return "It reads your message before its next step.";
  if (receiver.isStarted) return "It was idle and has started a turn to read it.";
  if (receiver.isAsking) {
    return "A question there waits for the person; it reads your message once they have answered.";
  }
  // Undefined leaves the wording to the caller, which knows whether a limit held the message back.
  return undefined;
}
