/*
 * Shows a dialog with a single text field and hands the trimmed result to the caller's `onSubmit`.
 * `NameDialog` owns the frame and passes the rest to `NameForm`, which holds the typed text and
 * the running state. Success, cancelling and an unchanged name all end in `onDone`, which asks the
 * caller to set `open` to false.
 */
import { type FormEvent, useState } from "react";
import { toastError } from "../client/toast-error.ts";
import { Button } from "./button.tsx";
import { Dialog, DialogFooter, DialogRoot } from "./dialog.tsx";
import { Field } from "./field.tsx";
import { TextInput } from "./text-input.tsx";

export interface NameDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: string;
  label: string;
  description?: string | undefined;
  /** What the button says. */
  confirm: string;
  initial?: string;
  maxLength?: number;
  /** A failure is told, and the dialog stays open with what was typed. */
  onSubmit: (name: string) => Promise<unknown>;
}

/** Asks for one name. */
export function NameDialog({ open, onOpenChange, title, description, ...form }: NameDialogProps) {
  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog title={title} description={description} width={400}>
        <NameForm {...form} onDone={() => onOpenChange(false)} />
      </Dialog>
    </DialogRoot>
  );
}

interface FormProps
  extends Omit<NameDialogProps, "open" | "onOpenChange" | "title" | "description"> {
  onDone: () => void;
}

/** Mounted with each opening, so it always starts from the present name. */
function NameForm({ label, confirm, initial = "", maxLength = 80, onSubmit, onDone }: FormProps) {
  const [name, setName] = useState(initial);
  const [isRunning, setIsRunning] = useState(false);
  // Pressing Enter lands here as well as the button, so empty names and a second submission are
  // turned away here too. With `initial` "Notes", typing " Notes " trims to the same name and
  // closes without calling `onSubmit`.
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    const trimmed = name.trim();
    if (!trimmed || isRunning) return;
    if (trimmed === initial) return onDone();
    setIsRunning(true);
    try {
      await onSubmit(trimmed);
      // Reached only once `onSubmit` has resolved; a rejection skips it, which is what keeps the
      // dialog open.
      onDone();
    } catch (error) {
      toastError(error);
    } finally {
      setIsRunning(false);
    }
  };
  return (
    <form onSubmit={submit}>
      <Field label={label}>
        <TextInput
          autoFocus
          value={name}
          maxLength={maxLength}
          onFocus={({ currentTarget }) => currentTarget.select()}
          onChange={({ target }) => setName(target.value)}
        />
      </Field>
      <DialogFooter>
        <Button onClick={onDone}>Cancel</Button>
        <Button type="submit" variant="primary" disabled={!name.trim()} loading={isRunning}>
          {confirm}
        </Button>
      </DialogFooter>
    </form>
  );
}
