/*
 * Puts one sign-in request before the person and sends their answer to the backend. The request
 * supplies the facts and, through terminalClientTexts, the wording. Both buttons lead to decide,
 * and local state covers just the answer under way and the last error.
 */
import type { TerminalSignInRequest } from "@velmora/protocol/ws-auth";
import { useState } from "react";
import { describeError } from "../../client/describe-error.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { Button } from "../../kit/button.tsx";
import { Notice } from "../../kit/notice.tsx";
import { requestAge } from "./request-age.ts";
import { terminalClientTexts } from "./terminal-client-texts.ts";

export interface TerminalDecisionProps {
  request: TerminalSignInRequest;
  /**
   * Called only after the backend has taken the answer: true for approve, false for deny.
   */
  onDecided: (approved: boolean) => void;
}

/** Shows who asks, as exactly as it is known, before the person lets them in. */
export function TerminalDecision({ request, onDecided }: TerminalDecisionProps) {
  const { code, deviceName, platform, ip, createdAt } = request;
  const { client, thing, description } = terminalClientTexts(platform, deviceName);
  // One value serves both buttons: at "deny" the Deny button shows loading and Approve is
  // disabled, so the opposite answer can't be clicked meanwhile. Null means that no answer is
  // under way.
  const [deciding, setDeciding] = useState<"approve" | "deny" | null>(null);
  const [error, setError] = useState<string>();

  // After a success deciding keeps its value, since onDecided makes the parent replace this view.
  // Only a failure sets it back to null, which frees both buttons for another try.
  const decide = async (approve: boolean) => {
    setError(undefined);
    setDeciding(approve ? "approve" : "deny");
    try {
      // Names the request by its code, the same one that the facts list for the person to compare.
      await rpcClient.call("auth.terminalDecide", { code, approve });
      onDecided(approve);
    } catch (failure) {
      setError(describeError(failure).message);
      setDeciding(null);
    }
  };

  // The age is worked out on each render and doesn't tick by itself. A request 90 seconds old
  // reads "2 minutes ago", because 90 / 60 = 1.5 rounds up.
  const facts = [
    { name: "Code", value: <span className="font-mono">{code}</span> },
    { name: "Computer", value: `${deviceName} · ${platform}` },
    { name: "From", value: ip ? <span className="font-mono">{ip}</span> : "unknown address" },
    { name: "Asked", value: requestAge(createdAt, Date.now()) },
  ];

  return (
    <div className="flex flex-col gap-4">
      <div>
        <h1 className="text-lg font-name wrap-anywhere">Sign in {client}?</h1>
        <p className="mt-1 text-secondary">{description}</p>
      </div>
      <dl className="grid grid-cols-[auto_1fr] gap-x-6 gap-y-1.5">
        {facts.map(({ name, value }) => (
          <div key={name} className="contents">
            <dt className="text-muted">{name}</dt>
            <dd className="wrap-anywhere">{value}</dd>
          </div>
        ))}
      </dl>
      <Notice tone="warning">
        Only approve a {thing} you just started signing in yourself, showing this same code. Someone
        who sends you a code is asking for your account.
      </Notice>
      {error && (
        <p role="alert" className="text-sm text-danger-text">
          {error}
        </p>
      )}
      <div className="flex justify-end gap-2">
        <Button
          variant="ghost"
          loading={deciding === "deny"}
          disabled={deciding === "approve"}
          onClick={() => void decide(false)}
        >
          Deny
        </Button>
        <Button
          variant="primary"
          loading={deciding === "approve"}
          disabled={deciding === "deny"}
          onClick={() => void decide(true)}
        >
          Approve
        </Button>
      </div>
    </div>
  );
}
