import type { z } from "zod";
import type { FromShell } from "../../bridge/line-messages.ts";
import type { AppWindow } from "../app-window.ts";

type Handler = (input: unknown, window: AppWindow) => unknown;

/** What the windows' pages may ask of the app and tell it, by channel. */
export class PageChannels {
  readonly #answers = new Map<string, Handler>();
  readonly #listeners = new Map<string, Handler>();

  /** A failure reaches the page with its message, also when the input isn't what the schema says. */
  answer<Input>(
    channel: string,
    schema: z.ZodType<Input>,
    answer: (input: Input, window: AppWindow) => unknown,
  ): void {
    this.#answers.set(channel, (input, window) => answer(schema.parse(input), window));
  }

  /** Input that isn't what the schema says is ignored. */
  listen<Input>(
    channel: string,
    schema: z.ZodType<Input>,
    listener: (input: Input, window: AppWindow) => void,
  ): void {
    this.#listeners.set(channel, (input, window) => {
      const parsed = schema.safeParse(input);
      if (parsed.success) listener(parsed.data, window);
    });
  }

  /** Takes one message as a page wrote it. */
  async received(
    window: AppWindow,
    text: string,
    reply: (message: FromShell) => void,
  ): Promise<void> {
    const { ask, channel, value } = JSON.parse(text);
    if (ask === undefined) {
      this.#listeners.get(channel)?.(value, window);
      return;
    }
    try {
      const answer = this.#answers.get(channel);
      if (!answer) throw new Error(`The app knows nothing of ${channel}.`);
      reply({ answers: ask, value: await answer(value, window) });
    } catch (error) {
      reply({ answers: ask, error: error instanceof Error ? error.message : String(error) });
    }
  }
}
