/*
 * Tries out dialogs, confirmations and toasts with made-up actions. A pretend deletion waits a
 * moment and then succeeds or throws, depending on a flag that each confirm button sets as it
 * opens its dialog. That lets both outcomes of ConfirmDialog be seen without a server. The toasts
 * in the last row are fired straight from their buttons.
 */
import { useState } from "react";
import { toast } from "sonner";
import { Button } from "../kit/button.tsx";
import { ConfirmDialog } from "../kit/confirm-dialog.tsx";
import { Dialog, DialogClose, DialogFooter, DialogRoot, DialogTrigger } from "../kit/dialog.tsx";
import { Field } from "../kit/field.tsx";
import { Select } from "../kit/select.tsx";
import { TextInput } from "../kit/text-input.tsx";
import { GalleryRow, GallerySection } from "./gallery-section.tsx";

/**
 * The provider dialog starts on "ollama", so that value has to stay in this list.
 */
const kinds = [
  { value: "ollama", label: "Ollama" },
  { value: "llama", label: "llama.cpp" },
];

/**
 * Resolves after the given time and never rejects.
 */
const wait = (milliseconds: number) => new Promise((done) => setTimeout(done, milliseconds));

export function DialogsSection() {
  // Opens the confirmation that sits inside the provider dialog, so that one dialog can be seen on
  // top of another.
  const [deleting, setDeleting] = useState(false);
  // Kept here and not in the buttons, because `remove` is shared and has to know which outcome was
  // asked for.
  const [fails, setFails] = useState(false);
  // Passed to the dialogs as their confirm action; the promise it returns carries the outcome.
  // With "Delete in vain" the flag is true, so confirming waits 700 ms and then rejects with "The
  // folder is in use."
  const remove = async () => {
    // Leaves time to see how the dialog looks while the action runs.
    await wait(700);
    // Thrown before the toast, so a failed run never announces a success.
    if (fails) throw new Error("The folder is in use.");
    toast.success("Deleted");
  };
  return (
    <GallerySection title="Dialogs and notices">
      <GalleryRow>
        <DialogRoot>
          <DialogTrigger render={<Button>Add provider</Button>} />
          <Dialog title="Add a provider" description="Velmora asks it for its models.">
            <div className="flex flex-col gap-4">
              <Field label="Kind">
                <Select options={kinds} defaultValue="ollama" variant="field" />
              </Field>
              <Field label="Address">
                <TextInput placeholder="http://192.168.1.20:11434" />
              </Field>
            </div>
            <DialogFooter>
              <Button variant="ghost" className="mr-auto" onClick={() => setDeleting(true)}>
                Delete…
              </Button>
              <DialogClose render={<Button>Cancel</Button>} />
              <Button variant="primary">Add</Button>
            </DialogFooter>
            <ConfirmDialog
              open={deleting}
              onOpenChange={setDeleting}
              title="Delete this provider?"
              onConfirm={remove}
            />
          </Dialog>
        </DialogRoot>
        <ConfirmButton label="Delete folder" fails={false} setFails={setFails} run={remove} />
        <ConfirmButton label="Delete in vain" fails setFails={setFails} run={remove} />
      </GalleryRow>
      <GalleryRow>
        <Button
          onClick={() =>
            toast.error("The report couldn’t be saved", {
              description: "There is no room left on this computer.",
            })
          }
        >
          Failure
        </Button>
        <Button onClick={() => toast.success("Settings saved")}>Success</Button>
        <Button
          onClick={() =>
            toast("Chat archived", { action: { label: "Undo", onClick: () => toast("Back") } })
          }
        >
          With a step
        </Button>
        <Button onClick={() => toast.loading("Installing the update…")}>Waiting</Button>
      </GalleryRow>
    </GallerySection>
  );
}

interface ConfirmButtonProps {
  label: string;
  /**
   * The outcome this button stands for. It is copied to the parent's flag when the dialog opens,
   * not when the action runs.
   */
  fails: boolean;
  setFails: (fails: boolean) => void;
  run: () => Promise<void>;
}

/**
 * A danger button with a confirmation of its own. The action comes from the parent, so two of
 * these differ only in their label and in the outcome they ask for.
 */
function ConfirmButton({ label, fails, setFails, run }: ConfirmButtonProps) {
  // Separate for each button, so opening one confirmation leaves the other closed.
  const [open, setOpen] = useState(false);
  // Both updates land in the same render, so by the time the dialog is open, `run` is the version
  // that sees the new flag. Setting the flag only on confirming would let the action run with the
  // old one.
  const show = () => {
    setFails(fails);
    setOpen(true);
  };
  return (
    <>
      <Button variant="danger" onClick={show}>
        {label}
      </Button>
      <ConfirmDialog
        open={open}
        onOpenChange={setOpen}
        title="Delete “garden-sensors”?"
        description="Its 14 conversations stay, but can’t be continued."
        onConfirm={run}
      />
    </>
  );
}
