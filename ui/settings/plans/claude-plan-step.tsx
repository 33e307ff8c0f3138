/*
 * Wraps ClaudePlanSetup in the explanation and footer of a dialog step, and adds the plan as a
 * provider. ClaudePlanSetup passes its current button to the function given as children, which
 * sets it beside Back and Cancel. If adding fails, a button that repeats the add takes its place.
 */
import { useClaudeCodeStatus } from "../../client/plan-queries.ts";
import { Button } from "../../kit/button.tsx";
import { DialogClose, DialogFooter } from "../../kit/dialog.tsx";
import type { PlanSetupProps } from "./chatgpt-plan-setup.tsx";
import { ClaudePlanSetup } from "./claude-plan-setup.tsx";
import { useAddPlan } from "./use-add-plan.ts";

export function ClaudePlanStep({ onBack, onAdded }: PlanSetupProps) {
  // ClaudePlanSetup reads its status through the same hook, so a sign-in made there reaches
  // useAddPlan here without a callback between them.
  const { data: status } = useClaudeCodeStatus();
  const adding = useAddPlan("claude-code", status, onAdded);
  // DialogClose needs a dialog around it, so this step can't be drawn on its own. After the
  // sign-in the primary button is null, which leaves Back and Cancel unless adding fails.
  return (
    <div className="flex flex-col gap-3">
      <p>
        Use the models in your Claude plan (Pro or Max). Your plan’s own limits apply instead of
        per-token billing.
      </p>
      <p className="text-sm text-muted">
        Velmora downloads Claude Code, Anthropic’s own program, and runs it in the background with
        Velmora’s tools. You sign in on Anthropic’s page; Velmora never sees your password or your
        sign-in. On a server, each person signs in to their own plan.
      </p>
      <ClaudePlanSetup>
        {(primary) => (
          <>
            {adding.error && (
              <p role="alert" className="text-sm text-danger-text">
                {adding.error}
              </p>
            )}
            <DialogFooter className="mt-3">
              <Button variant="ghost" onClick={onBack} className="mr-auto">
                Back
              </Button>
              <DialogClose render={<Button>Cancel</Button>} />
              {adding.error ? (
                <Button variant="primary" onClick={adding.add}>
                  Add provider
                </Button>
              ) : (
                primary
              )}
            </DialogFooter>
          </>
        )}
      </ClaudePlanSetup>
    </div>
  );
}
