/*
 * Draws the plan of a tool call in a box that folds, beside a word on how far it has come. The
 * text is taken from the call's input once a plan can be read there, and until then from the JSON
 * still being written, found by the step's key. The status word is worked out apart from that
 * text, from the result, the running flag and the call that waits for approval.
 */
import { PLAN_MODE_OFF } from "@velmora/protocol/messages";
import { ListChecks } from "lucide-react";
import { useContext, useState } from "react";
import { Icon } from "../../kit/icon.tsx";
import { ProseMarkdown } from "../markdown/prose-markdown.tsx";
import type { ToolStep } from "../transcript-types.ts";
import { DisclosureButton } from "./disclosure-button.tsx";
import { readPartialJsonString } from "./read-partial-json-string.ts";
import {
  PendingApprovalCallContext,
  StreamingToolInputContext,
  useVerboseOr,
} from "./step-contexts.ts";
import { asRecord, asString, toolResultPlainText } from "./tool-call-input.ts";

/** A plan that the agent wants approved, readable while it is written. */
export function PlanStep({ step }: { step: ToolStep }) {
  const [open, setOpen] = useState(useVerboseOr(false));
  const written = useContext(StreamingToolInputContext)[step.key];
  const waits = useContext(PendingApprovalCallContext) === step.call.id;
  // An empty plan counts as none, so the partial text is tried next and the Markdown is still
  // drawn as streaming.
  const final = asString(asRecord(step.call.input).plan);
  const plan = final || (written ? readPartialJsonString(written, "plan") : null);
  return (
    <div>
      <DisclosureButton open={open} onToggle={() => setOpen(!open)}>
        <Icon icon={ListChecks} />
        Plan
        <span className="text-muted">{planState(step, waits)}</span>
      </DisclosureButton>
      {open && (
        <div className="vm-dense mt-2 rounded-lg border border-border bg-surface px-4 py-3">
          {plan ? (
            <ProseMarkdown text={plan} streaming={!final} />
          ) : (
            <p className="text-muted">The plan is on its way.</p>
          )}
        </div>
      )}
    </div>
  );
}

function planState({ result, running }: ToolStep, waits: boolean): string | null {
  if (result) {
    // Tested before the error flag, so this answer reads neither as approved nor as refused,
    // whatever `isError` says.
    if (toolResultPlainText(result) === PLAN_MODE_OFF) return "Not in plan mode";
    return result.isError ? "Not approved" : "Approved";
  }
  // A step that stopped without a result gets no status word.
  if (!running) return null;
  return waits ? "Waiting for approval" : "Writing plan…";
}
