/*
 * Asks for an invite link, checks its form and goes to the join route with the part that matters.
 * Nothing is joined here: the dialog only closes and navigates. The form keeps the text and the
 * error flag in its own state, apart from the open state, which belongs to whoever renders the
 * dialog.
 */
import { useNavigate } from "@tanstack/react-router";
import { INVITE_BASE } from "@velmora/protocol/build";
import { type FormEvent, useState } from "react";
import { Button } from "../kit/button.tsx";
import { Dialog, DialogClose, DialogFooter, DialogRoot } from "../kit/dialog.tsx";
import { Field } from "../kit/field.tsx";
import { TextInput } from "../kit/text-input.tsx";
import { inviteLinkFragment } from "./invite-link-fragment.ts";

/**
 * Serves as placeholder and in the error message, so both show the same form of link.
 */
const example = `${INVITE_BASE}#v1.…`;

export interface JoinCoopDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** Takes an invite link to the page that shows whose session it is. */
export function JoinCoopDialog({ open, onOpenChange }: JoinCoopDialogProps) {
  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog
        title="Join a co-op session"
        description="Paste the link someone sent you. You see whose session it is before anything connects."
        width={440}
      >
        <JoinForm onJoin={() => onOpenChange(false)} />
      </Dialog>
    </DialogRoot>
  );
}

/** Mounted with each opening, so it always starts empty. */
function JoinForm({ onJoin }: { onJoin: () => void }) {
  const navigate = useNavigate();
  const [text, setText] = useState("");
  const [isWrong, setIsWrong] = useState(false);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // Spaces alone count as empty, as they do for the disabled button, and bring up no error.
    if (!text.trim()) return;
    const fragment = inviteLinkFragment(text);
    // Text that can't be parsed leaves the dialog open with what was typed, so it can be
    // corrected.
    if (!fragment) return setIsWrong(true);
    onJoin();
    // Only the fragment goes into the route, not the whole link that was pasted.
    void navigate({ to: "/join/$fragment", params: { fragment } as never });
  };
  return (
    <form onSubmit={submit}>
      <Field
        label="Paste the invite link"
        error={isWrong && `That isn’t an invite link. It looks like ${example}`}
      >
        <TextInput
          autoFocus
          spellCheck={false}
          autoComplete="off"
          placeholder={example}
          value={text}
          onChange={({ target }) => {
            setText(target.value);
            // Any edit takes the error away; it comes back only if the new text is submitted and
            // is wrong too.
            setIsWrong(false);
          }}
        />
      </Field>
      <DialogFooter>
        <DialogClose render={<Button>Cancel</Button>} />
        <Button type="submit" variant="primary" disabled={!text.trim()}>
          Continue
        </Button>
      </DialogFooter>
    </form>
  );
}
