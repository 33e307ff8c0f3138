import type { ComposerCommand } from "../../composer/composer-command.ts";
import type { SessionPage } from "../frame/use-session-page.ts";

/** Asks beside the session. `ask` answers whether the question was taken. */
export const btwCommand = (
  { composer }: Pick<SessionPage, "composer">,
  ask: (question: string) => Promise<boolean>,
): ComposerCommand => ({
  name: "btw",
  description: "Ask a side question without interrupting",
  argumentHint: "[question]",
  run: async (question) => {
    if (!(await ask(question)) && question) composer.current?.append(`/btw ${question}`);
  },
});
