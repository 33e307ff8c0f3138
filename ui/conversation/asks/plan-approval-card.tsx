/*
 * Lets the person accept a proposed plan in one of several modes, reject it, or send it back with
 * remarks. The remarks join the text typed here with the comments noted on the plan, which live in
 * a store shared by session. planRevisionMessage merges the two, and an empty result means there
 * is nothing to send. Every answer passes through `answer`, which also empties the session's
 * comments. The plan itself is printed in the card when the page offers no other place for it.
 */
import type { PermissionAnswer } from "@velmora/protocol/interactions";
import { type FormEvent, useState } from "react";
import { AutoGrowTextArea } from "../../kit/auto-grow-text-area.tsx";
import { Button } from "../../kit/button.tsx";
import { MenuItem } from "../../kit/menu.tsx";
import { ProseMarkdown } from "../markdown/prose-markdown.tsx";
import { asRecord, asString } from "../steps/tool-call-input.ts";
import {
  AskButton,
  AskButtonBar,
  enterKeyCap,
  modKeyCap,
  SplitAskButton,
  shiftKeyCap,
} from "./ask-buttons.tsx";
import { AskCard } from "./ask-card.tsx";
import type { AskProps } from "./ask-props.ts";
import { planComments, planRevisionMessage, usePlanComments } from "./plan-comments.ts";

interface Props extends AskProps {
  /**
   * Finds the comments that belong to this plan's session.
   */
  sessionId: string;
  /** Shows the plan where the page has a pane for it. */
  onOpenPlan?: (() => void) | undefined;
}

/** Asks whether the agent may carry out its plan, and how. */
export function PlanApprovalCard({ sessionId, request, sending, respond, onOpenPlan }: Props) {
  const comments = usePlanComments(sessionId);
  // Hides and shows the form. The typed text is kept apart from it, so closing the form loses
  // nothing.
  const [isRevising, setIsRevising] = useState(false);
  const [text, setText] = useState("");
  // Computed on each render from both sources, so comments alone are enough to enable sending,
  // even with an empty text field.
  const revision = planRevisionMessage(text, comments);

  const answer = (given: PermissionAnswer) => {
    // Keys and the form's submit can arrive while an answer is under way, so the check stands here
    // and before the comments are cleared.
    if (sending) return;
    // Accepting and rejecting clear the comments too, so that they don't turn up with the
    // session's next plan. A revision loses nothing by this, as its message was put together
    // beforehand.
    planComments.clear(sessionId);
    respond(given);
  };
  // The mode travels with the approval: "default" for approving each edit, "acceptEdits" for
  // letting edits through, "auto" for the main button.
  const accept = (mode: PermissionAnswer["mode"]) => answer({ behavior: "allow", mode });
  // Esc is bound to this, so here it opens or closes the form and doesn't deny, as it does on the
  // permission card.
  const toggleRevising = () => setIsRevising(!isRevising);
  const sendRevision = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // A revision is a refusal with a message; the Reject button sends the same refusal without
    // one.
    if (revision) answer({ behavior: "deny", message: revision });
  };

  return (
    <AskCard
      title="Velmora proposed a plan"
      action={
        onOpenPlan && (
          <button
            type="button"
            className="text-interactive-text hover:underline"
            onClick={onOpenPlan}
          >
            Open plan
          </button>
        )
      }
      keys={{
        escape: toggleRevising,
        // Has to match the key caps below: the shorter shortcut belongs to the primary button, the
        // one with Shift to plain Accept.
        mod: () => accept("auto"),
        modShift: () => accept("default"),
      }}
    >
      {!onOpenPlan && (
        <div className="max-h-[480px] overflow-y-auto rounded-md border px-4 py-3">
          <ProseMarkdown text={asString(asRecord(request.input).plan)} streaming={false} />
        </div>
      )}
      {comments.length > 0 && (
        <p className="text-muted">
          {comments.length === 1 ? "1 comment" : `${comments.length} comments`} on the plan will go
          with your revision.
        </p>
      )}
      {isRevising && (
        <form onSubmit={sendRevision} className="flex items-end gap-2">
          <AutoGrowTextArea
            autoFocus
            aria-label="What should change"
            placeholder="What should change?"
            maxLength={1500}
            value={text}
            onChange={({ target }) => setText(target.value)}
            className="flex-1"
          />
          <Button type="submit" variant="primary" disabled={sending || !revision}>
            Send revision
          </Button>
        </form>
      )}
      <AskButtonBar
        start={
          <>
            <AskButton
              label="Reject"
              disabled={sending}
              onClick={() => answer({ behavior: "deny" })}
            />
            <AskButton
              label="Revise…"
              caps={["Esc"]}
              aria-expanded={isRevising}
              disabled={sending}
              onClick={toggleRevising}
            />
          </>
        }
        end={
          <>
            <AskButton
              label="Accept"
              caps={[shiftKeyCap, modKeyCap, enterKeyCap]}
              disabled={sending}
              onClick={() => accept("default")}
            />
            <SplitAskButton
              menuLabel="Other ways to accept"
              main={
                <AskButton
                  primary
                  label="Accept and auto mode"
                  caps={[modKeyCap, enterKeyCap]}
                  disabled={sending}
                  onClick={() => accept("auto")}
                />
              }
              menu={
                <>
                  <MenuItem
                    description="Edits go ahead; other actions still ask"
                    onClick={() => accept("acceptEdits")}
                  >
                    Accept and auto-accept edits
                  </MenuItem>
                  <MenuItem description="Every edit asks first" onClick={() => accept("default")}>
                    Accept and approve each edit
                  </MenuItem>
                </>
              }
            />
          </>
        }
      />
    </AskCard>
  );
}
