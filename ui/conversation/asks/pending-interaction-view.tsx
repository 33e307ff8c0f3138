/*
 * Picks the card on which the person answers what a run is waiting for, and carries the answer
 * back to the run. The outer component puts `docked` into a context and passes the rest to Card.
 * Card shows a waiting card when the approval is not this person's; otherwise it chooses by kind,
 * then by tool name. The answering cards share one `respond` and one `sending` flag, so the call
 * and its failures are handled here.
 */
import type {
  ElicitationRequest,
  InteractionAnswer,
  PendingInteraction,
  PermissionRequest,
  QuestionRequest,
} from "@velmora/protocol/interactions";
import { useState } from "react";
import { errorCode } from "../../client/describe-error.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useCoop } from "../coop/coop-context.ts";
import { reportCoopError } from "../coop/report-coop-error.ts";
import { isMyApproval } from "../coop/whose.ts";
import { AddConnectorCard } from "./add-connector-card.tsx";
import { ApproverWaitCard } from "./approver-wait-card.tsx";
import { AskDockedContext } from "./ask-card.tsx";
import { ChangeDirectoryCard } from "./change-directory-card.tsx";
import { ComputerAccessCard } from "./computer-access-card.tsx";
import { ElicitationCard } from "./elicitation-card.tsx";
import { FullControlCard } from "./full-control-card.tsx";
import { PermissionCard } from "./permission-card.tsx";
import { PlanApprovalCard } from "./plan-approval-card.tsx";
import { QuestionCard } from "./question-card.tsx";

export interface PendingInteractionViewProps {
  sessionId: string;
  pending: PendingInteraction;
  /** It stands in the message box. */
  docked?: boolean;
  /**
   * Card hands this to the plan card alone.
   */
  onOpenPlan?: (() => void) | undefined;
}

/** What the run waits for, with the way to answer. Give it the interaction's id as its key. */
export function PendingInteractionView({ docked = false, ...props }: PendingInteractionViewProps) {
  return (
    <AskDockedContext value={docked}>
      <Card {...props} />
    </AskDockedContext>
  );
}

function Card({ sessionId, pending, onOpenPlan }: PendingInteractionViewProps) {
  const coop = useCoop();
  // Stays true after a successful call, so that no second answer goes out while the answered card
  // is still on screen.
  const [sending, setSending] = useState(false);
  const respond = async (answer: InteractionAnswer) => {
    setSending(true);
    try {
      await rpcClient.call("chat.respond", { sessionId, interactionId: pending.id, answer });
    } catch (error) {
      // Somebody was faster: the question goes away by itself.
      if (errorCode(error) === "not_waiting") return;
      // Unlocks the card for another try. The early return above leaves it locked, since that
      // question no longer takes an answer.
      setSending(false);
      reportCoopError(sessionId, error);
    }
  };
  // Must stay below the hooks, because React needs them to run in the same order on each render.
  if (!isMyApproval(pending, coop)) return <ApproverWaitCard pending={pending} coop={coop} />;

  // The kind tells which request the payload holds.
  const { payload } = pending;
  const common = { sending, respond };
  if (pending.kind === "question")
    return <QuestionCard {...common} request={payload as QuestionRequest} />;
  if (pending.kind === "elicitation")
    return <ElicitationCard {...common} request={payload as ElicitationRequest} />;

  // Whatever is neither a question nor an elicitation is taken for a permission request, so a new
  // kind needs its own branch above this line.
  const ask = { ...common, request: payload as PermissionRequest };
  switch (ask.request.toolName) {
    case "ChangeDirectory":
      return <ChangeDirectoryCard {...ask} />;
    case "AddConnector":
      return <AddConnectorCard {...ask} />;
    case "ComputerAccess":
      return <ComputerAccessCard {...ask} sessionId={sessionId} />;
    case "FullControl":
      return <FullControlCard {...ask} sessionId={sessionId} />;
    case "ExitPlanMode":
      return <PlanApprovalCard {...ask} sessionId={sessionId} onOpenPlan={onOpenPlan} />;
    default:
      return <PermissionCard {...ask} sessionId={sessionId} interactionId={pending.id} />;
  }
}
