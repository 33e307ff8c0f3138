/*
 * Leads through a terminal sign-in in three steps: enter the code, decide on the request it finds,
 * see the outcome. The step state picks the child to show, and the children's callbacks move it
 * forward, never back. Cancelling the code form and closing the outcome both lead to the start
 * page.
 */
import { useNavigate } from "@tanstack/react-router";
import type { TerminalSignInRequest } from "@velmora/protocol/ws-auth";
import { useState } from "react";
import { TerminalCodeForm } from "./terminal-code-form.tsx";
import { TerminalDecision } from "./terminal-decision.tsx";
import { TerminalOutcome } from "./terminal-outcome.tsx";

/**
 * Each step carries the data its view needs, so a request can't be missing where it is shown, and
 * approved exists only after a decision.
 */
type Step =
  | { readonly name: "code" }
  | { readonly name: "ask"; readonly request: TerminalSignInRequest }
  | {
      readonly name: "decided";
      readonly request: TerminalSignInRequest;
      readonly approved: boolean;
    };

/** Lets a terminal, or a browser's extension, in as the person who is signed in here. */
export function TerminalSignInApproval({ initialCode }: { initialCode: string }) {
  // Starts at the code even when initialCode is filled in: a link only prefills the form, and the
  // person still has to submit it.
  const [step, setStep] = useState<Step>({ name: "code" });
  const navigate = useNavigate();
  const leave = () => void navigate({ to: "/" });

  return (
    <div className="flex flex-1 flex-col overflow-y-auto px-4 py-12">
      <div className="m-auto w-full max-w-112 rounded-xl border border-border bg-surface-raised p-6 shadow-composer">
        {step.name === "code" && (
          <TerminalCodeForm
            initialCode={initialCode}
            onFound={(request) => setStep({ name: "ask", request })}
            onCancel={leave}
          />
        )}
        {step.name === "ask" && (
          <TerminalDecision
            request={step.request}
            onDecided={(approved) => setStep({ name: "decided", request: step.request, approved })}
          />
        )}
        {step.name === "decided" && (
          <TerminalOutcome request={step.request} approved={step.approved} onDone={leave} />
        )}
      </div>
    </div>
  );
}
