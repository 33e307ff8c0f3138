import type { ReactNode } from "react";
import { Button } from "../../kit/button.tsx";
import { DialogClose, DialogFooter } from "../../kit/dialog.tsx";

interface PlanStepProps {
  /** What signing in gives, and what it means. */
  intro: string;
  fineprint: string;
  error?: string | null;
  onBack: () => void;
  primary?: ReactNode;
  /** How the sign-in gets on. */
  children?: ReactNode;
}

/** A step of a dialog in which somebody signs in to a plan. */
export function PlanStep(props: PlanStepProps) {
  const { intro, fineprint, error, onBack, primary, children } = props;
  return (
    <>
      <div className="flex flex-col gap-3">
        <p>{intro}</p>
        <p className="text-sm text-muted">{fineprint}</p>
        <div aria-live="polite" className="flex flex-col gap-3 empty:hidden">
          {children}
        </div>
        {error && (
          <p role="alert" className="text-sm text-danger-text">
            {error}
          </p>
        )}
      </div>
      <DialogFooter>
        <Button variant="ghost" onClick={onBack} className="mr-auto">
          Back
        </Button>
        <DialogClose render={<Button>Cancel</Button>} />
        {primary}
      </DialogFooter>
    </>
  );
}
