/*
 * Takes an invite from the route to an open session, moving through the steps held in `step`.
 * Joining leads either straight into the session or to "waiting", where `useAdmission` reports the
 * host's answer; a failed join returns to "ask" with a message. The raw fragment is what
 * `coop.join` receives, while the parsed invite serves to reject a malformed link and to describe
 * the session.
 */
import { useNavigate, useParams } from "@tanstack/react-router";
import { type ModelsChoice, parseInviteFragment } from "@velmora/protocol/coop";
import { useState } from "react";
import { describeError } from "../client/describe-error.ts";
import { rpcClient } from "../client/rpc-client.ts";
import { tabSessionRoutes } from "../client/tab-routes.ts";
import { JoinCard } from "./join/join-card.tsx";
import { JoinQuestion } from "./join/join-question.tsx";
import type { JoinStep } from "./join/join-steps.ts";
import { JoinWaiting } from "./join/join-waiting.tsx";
import { NoWayIn } from "./join/no-way-in.tsx";
import { useAdmission } from "./join/use-admission.ts";

/** Where an invite link leads: says whose session it is, joins it and waits to be let in. */
export default function JoinCoopPage() {
  const { fragment = "" } = useParams({ strict: false });
  const invite = parseInviteFragment(fragment);
  const meta = invite?.meta ?? null;
  // `||` and not `??`, so that an empty name gets the fallback too.
  const hostName = meta?.hostName || "the host";
  const [step, setStep] = useState<JoinStep>({ name: "ask" });
  const navigate = useNavigate();

  // Replaces the history entry, so that going back doesn't land on the invite again. An invite
  // without a mode opens the chat route.
  const open = (sessionId: string) =>
    void navigate({
      to: tabSessionRoutes[meta?.mode ?? "chat"],
      params: { sessionId } as never,
      replace: true,
    });
  const back = () => void navigate({ to: "/" });
  const join = async (models: ModelsChoice) => {
    setStep({ name: "joining" });
    try {
      const joined = await rpcClient.call("coop.join", { invite: fragment, models });
      // The spread carries over the session id and the fingerprint that the waiting step reads
      // later.
      if (joined.waiting) setStep({ name: "waiting", ...joined });
      else open(joined.sessionId);
    } catch (error) {
      setStep({ name: "ask", error: describeError(error).message });
    }
  };
  // A hook can't be called conditionally, so `useAdmission` runs at each step and gets null
  // whenever nobody is waiting.
  const waitingFor = step.name === "waiting" ? step.sessionId : null;
  useAdmission(waitingFor, {
    admitted: () => waitingFor && open(waitingFor),
    declined: () => setStep({ name: "declined" }),
  });
  // Goes back without awaiting the leave call and ignores its failure, so a lost connection can't
  // hold the guest on this page.
  const cancel = () => {
    // Whoever gives up waits for nothing.
    if (waitingFor) rpcClient.call("coop.leave", { sessionId: waitingFor }).catch(() => {});
    back();
  };

  return (
    <JoinCard>
      {!invite ? (
        <NoWayIn
          title="This invite link doesn’t work"
          text="It may be cut short or mistyped. Ask for a new link."
          onBack={back}
        />
      ) : step.name === "waiting" ? (
        <JoinWaiting hostName={hostName} fingerprint={step.fingerprint} onCancel={cancel} />
      ) : step.name === "declined" ? (
        <NoWayIn
          title={`${hostName} didn’t let you in`}
          text="Ask them for a new link if that was a mistake."
          onBack={back}
        />
      ) : (
        <JoinQuestion
          meta={meta}
          hostName={hostName}
          joining={step.name === "joining"}
          error={step.name === "ask" ? step.error : undefined}
          onJoin={join}
          onBack={back}
        />
      )}
    </JoinCard>
  );
}
