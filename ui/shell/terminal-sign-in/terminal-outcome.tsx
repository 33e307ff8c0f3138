/*
 * Tells the person how their decision ended and offers the way out. It asks the backend nothing
 * and shows only what it is given; the client's name comes from terminalClientTexts, as in the
 * question before.
 */
import type { TerminalSignInRequest } from "@velmora/protocol/ws-auth";
import { Button } from "../../kit/button.tsx";
import { terminalClientTexts } from "./terminal-client-texts.ts";

export interface TerminalOutcomeProps {
  request: TerminalSignInRequest;
  /**
   * Comes from TerminalDecision by way of the parent's step, after the backend took the answer, so
   * the texts can speak of something finished.
   */
  approved: boolean;
  onDone: () => void;
}

export function TerminalOutcome({ request, approved, onDone }: TerminalOutcomeProps) {
  const { client, thing } = terminalClientTexts(request.platform, request.deviceName);
  return (
    <div role="status" className="flex flex-col gap-4">
      <div>
        <h1 className="text-lg font-name">
          {approved ? `Your ${thing} is signed in` : "Sign-in denied"}
        </h1>
        <p className="mt-1 text-secondary wrap-anywhere">
          {approved
            ? `${client} is signed in as you. It shows under Settings › Account › Sessions, where you can sign it out.`
            : "That terminal is not signed in. If it was yours, start the sign-in there again."}
        </p>
      </div>
      <Button variant="primary" className="self-end" onClick={onDone}>
        Done
      </Button>
    </div>
  );
}
