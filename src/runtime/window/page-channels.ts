import type { FromShell } from "../../bridge/line-messages.ts";
import type { AppWindow } from "../app-window.ts";

/** Settles with the answer. A failure reaches the page with its message. */
export type Answer = (window: AppWindow, input: unknown) => unknown;

/** What the windows' pages may ask of the app and tell it, by channel. */
export class PageChannels {
  readonly #answers = new Map<string, Answer>();
  readonly #listeners = new Map<string, (window: AppWindow, input: unknown) => void>();

  answer(channel: string, answer: Answer): void {
    this.#answers.set(channel, answer);
  }

  listen(channel: string, listener: (window: AppWindow, input: unknown) => void): void {
    this.#listeners.set(channel, listener);
  }

  /** Takes one message as a page wrote it. */
  async received(
    window: AppWindow,
    text: string,
    reply: (message: FromShell) => void,
  ): Promise<void> {
    const { ask, channel, value } = JSON.parse(text);
    if (ask === undefined) {
      this.#listeners.get(channel)?.(window, value);
      return;
    }
    try {
      const answer = this.#answers.get(channel);
      if (!answer) throw new Error(`The app knows nothing of ${channel}.`);
      reply({ answers: ask, value: await answer(window, value) });
    } catch (error) {
      reply({ answers: ask, error: error instanceof Error ? error.message : String(error) });
    }
  }
}
