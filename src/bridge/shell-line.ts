/*
 * Carries JSON messages to the shell and sorts what comes back. An ask gets a number, and the
 * answer with that number settles its promise; messages with a channel go to that channel's
 * handlers. The maps of open questions and handlers live in the closure that the returned
 * functions share.
 */
import type { FromShell, ToShell } from "./line-messages.ts";
import type { PageConfig } from "./page-config.ts";

/** The page's end of the line to the shell. */
export interface ShellLine {
  ask<Answer>(channel: string, value?: unknown): Promise<Answer>;
  tell(channel: string, value?: unknown): void;
  listen<Values extends readonly unknown[]>(
    channel: string,
    handler: (...values: Values) => void,
  ): () => void;
}

/**
 * Takes the line for this script alone. Null in frames and on other sites, whose messages the shell
 * wouldn't take either.
 */
export function takeShellLine({ binding, receiver, origin }: PageConfig): ShellLine | null {
  const post: unknown = Reflect.get(window, binding);
  // Removed before the checks, so it goes even where the result is null.
  Reflect.deleteProperty(window, binding);
  if (typeof post !== "function" || window.top !== window || location.origin !== origin) {
    return null;
  }
  const asked = new Map<number, PromiseWithResolvers<unknown>>();
  const handlers = new Map<string, Set<(...values: never[]) => void>>();
  let lastAsk = 0;
  const send = (message: ToShell) => post(JSON.stringify(message));

  const receive = (message: FromShell) => {
    if ("channel" in message) {
      // Goes through a copy, as a handler may add or stop handlers while it runs.
      for (const handler of [...(handlers.get(message.channel) ?? [])]) {
        handler(...(message.values as never[]));
      }
      return;
    }
    const question = asked.get(message.answers);
    asked.delete(message.answers);
    if (message.error === undefined) question?.resolve(message.value);
    else question?.reject(new Error(message.error));
  };
  // Defined this way, the property can't be written over later.
  Object.defineProperty(window, receiver, { value: receive });

  return {
    ask: <Answer>(channel: string, value?: unknown) => {
      const question = Promise.withResolvers<unknown>();
      asked.set(++lastAsk, question);
      send({ ask: lastAsk, channel, value });
      return question.promise as Promise<Answer>;
    },
    tell: (channel, value) => send({ channel, value }),
    listen: (channel, handler) => {
      const listening = handlers.get(channel) ?? new Set();
      // A set keeps a handler once: added twice to a channel, it's called once per message, and
      // one stop removes it.
      handlers.set(channel, listening.add(handler as (...values: never[]) => void));
      return () => listening.delete(handler as (...values: never[]) => void);
    },
  };
}
