import type { FormEvent, ReactNode } from "react";
import { Button, type ButtonProps } from "./button.tsx";
import { Dialog, DialogClose, DialogFooter, DialogRoot } from "./dialog.tsx";

export interface FormDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: ReactNode;
  description?: ReactNode;
  width?: number;
  submitLabel: string;
  tone?: ButtonProps["variant"];
  /** While what was submitted is under way, the dialog stays open. */
  pending?: boolean;
  canSubmit?: boolean;
  onSubmit: (event: FormEvent<HTMLFormElement>) => void;
  /** What went wrong, where it concerns no single field. */
  error?: ReactNode;
  /** A further button, at the other end of the row. */
  leading?: ReactNode;
  /** The fields. */
  children?: ReactNode;
}

/** A dialog that asks for a few values, with Cancel and one button that does it. */
export function FormDialog({
  open,
  onOpenChange,
  title,
  description,
  width = 440,
  submitLabel,
  tone = "primary",
  pending = false,
  canSubmit = true,
  onSubmit,
  error,
  leading,
  children,
}: FormDialogProps) {
  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    if (canSubmit && !pending) onSubmit(event);
  };
  return (
    <DialogRoot open={open} onOpenChange={(next) => !pending && onOpenChange(next)}>
      <Dialog title={title} description={description} width={width}>
        <form noValidate onSubmit={submit}>
          <div className="flex flex-col gap-4">{children}</div>
          {error && (
            <p role="alert" className="mt-4 text-sm text-danger-text">
              {error}
            </p>
          )}
          <DialogFooter>
            {leading && <div className="mr-auto">{leading}</div>}
            <DialogClose render={<Button disabled={pending}>Cancel</Button>} />
            <Button type="submit" variant={tone} disabled={!canSubmit} loading={pending}>
              {submitLabel}
            </Button>
          </DialogFooter>
        </form>
      </Dialog>
    </DialogRoot>
  );
}
