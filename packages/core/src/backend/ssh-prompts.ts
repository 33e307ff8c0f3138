import type { SshAnswer, SshPrompt } from "@velmora/protocol/ssh";
import { SshError } from "../workspaces/ssh/ssh-error.ts";
import type { Services } from "./services.ts";

const ANSWER_MS = 5 * 60_000;

interface Waiting {
  readonly userId: string;
  readonly answered: (answer: SshAnswer) => void;
  readonly timer: NodeJS.Timeout;
}

/** What SSH asks while it connects, put to the person in all of their windows. */
export class SshPrompts {
  readonly #services: Pick<Services, "broadcasts">;
  readonly #waiting = new Map<string, Waiting>();

  constructor(services: Pick<Services, "broadcasts">) {
    this.#services = services;
  }

  /** Fails with an `SshError` when nobody answers. */
  ask(userId: string, prompt: SshPrompt): Promise<SshAnswer> {
    const { promise, resolve, reject } = Promise.withResolvers<SshAnswer>();
    const timer = setTimeout(() => {
      this.#close(prompt.id, userId);
      reject(new SshError("Nobody answered the connection prompt in time."));
    }, ANSWER_MS).unref();
    this.#waiting.set(prompt.id, { userId, answered: resolve, timer });
    this.#services.broadcasts.emitToUser(userId, "ssh.prompt", prompt);
    return promise;
  }

  /** False when the person isn't asked this, or no longer. */
  answer(userId: string, answer: SshAnswer): boolean {
    const waiting = this.#waiting.get(answer.id);
    if (waiting?.userId !== userId) return false;
    clearTimeout(waiting.timer);
    waiting.answered(answer);
    this.#close(answer.id, userId);
    return true;
  }

  #close(id: string, userId: string): void {
    this.#waiting.delete(id);
    this.#services.broadcasts.emitToUser(userId, "ssh.promptClosed", { id });
  }
}
