/*
 * Wraps a form's fields with an error line and the footer buttons, and routes the submit button
 * and the Enter key through one handler. The parent owns the values, the error and the saving
 * flag. The browser's own validation is off, so the parent must check the input in onSubmit.
 */
import type { FormEvent, ReactNode } from "react";
import { Button } from "../../../kit/button.tsx";
import { DialogClose, DialogFooter } from "../../../kit/dialog.tsx";

interface ConnectorFormFrameProps {
  onSubmit: () => unknown;
  error: string | null;
  saving: boolean;
  submitLabel: string;
  /** To the choice that led here. */
  onBack?: (() => void) | undefined;
  children: ReactNode;
}

/** What the forms of connectors have in common; stands in a dialog. */
export function ConnectorFormFrame(props: ConnectorFormFrameProps) {
  const { onSubmit, error, saving, submitLabel, onBack, children } = props;
  // Without preventDefault the browser would send the form itself and load a page.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // Enter can submit again while a save is still running; this ignores it.
    if (!saving) onSubmit();
  };
  return (
    <form noValidate onSubmit={submit}>
      <div className="flex flex-col gap-4">
        {children}
        {error && (
          <p role="alert" className="text-sm text-danger-text">
            {error}
          </p>
        )}
      </div>
      <DialogFooter>
        {onBack && (
          <Button variant="ghost" className="mr-auto" onClick={onBack}>
            Back
          </Button>
        )}
        <DialogClose render={<Button>Cancel</Button>} />
        <Button type="submit" variant="primary" loading={saving}>
          {submitLabel}
        </Button>
      </DialogFooter>
    </form>
  );
}
