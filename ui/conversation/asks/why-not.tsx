/*
 * Lets a person attach a typed reason to a refusal. The hook holds whether the field is open and
 * what it says; the button and the R key toggle it, and submitting hands the text to `deny`. They
 * share the one `WhyNot` object that the hook returns, so button, field and keys stay in step.
 */
import { type FormEvent, useState } from "react";
import { AutoGrowTextArea } from "../../kit/auto-grow-text-area.tsx";
import { Button } from "../../kit/button.tsx";
import { AskButton } from "./ask-buttons.tsx";
import type { AskKeys } from "./ask-keyboard.ts";

/** The reason that may go along with a refusal. */
export interface WhyNot {
  readonly open: boolean;
  readonly text: string;
  readonly toggle: () => void;
  readonly send: () => void;
  readonly setText: (text: string) => void;
}

/**
 * `deny` gets the trimmed text: "  no " arrives as "no", and blanks alone count as no reason.
 */
export function useWhyNot(deny: (message: string) => void, isBusy: boolean): WhyNot {
  const [open, setOpen] = useState(false);
  const [text, setText] = useState("");
  const message = text.trim();
  return {
    open,
    text,
    setText,
    // Closing keeps the text, so a draft is back when the field opens again.
    toggle: () => {
      // The card's own keys count only while the focus is in it.
      if (open)
        document.activeElement?.closest<HTMLElement>("[data-ask], [data-ask-view]")?.focus();
      setOpen(!open);
    },
    send: () => {
      // The modifier key gets here without the submit button, so its disabled state alone wouldn't
      // stop an empty or second answer.
      if (!isBusy && message) deny(message);
    },
  };
}

/** While somebody gives a reason, the card's keys are the reason's. */
export const withWhyNotKeys = (why: WhyNot, keys: AskKeys): AskKeys =>
  why.open
    ? { escape: why.toggle, mod: why.send }
    : { ...keys, letters: { ...keys.letters, r: why.toggle } };

export function WhyNotField({ why, sending }: { why: WhyNot; sending: boolean }) {
  if (!why.open) return null;
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    why.send();
  };
  return (
    <form data-reason-field="" onSubmit={submit} className="flex items-end gap-2">
      <AutoGrowTextArea
        autoFocus
        aria-label="Why not"
        placeholder="Tell Velmora why, or what to do instead"
        maxLength={2000}
        value={why.text}
        onChange={({ target }) => why.setText(target.value)}
        className="flex-1"
      />
      <Button type="submit" variant="primary" disabled={sending || !why.text.trim()}>
        Send reason
      </Button>
    </form>
  );
}

export function SayWhyButton({ why, disabled }: { why: WhyNot; disabled: boolean }) {
  return (
    <AskButton
      label="Say why…"
      caps={["R"]}
      aria-expanded={why.open}
      disabled={disabled}
      onClick={why.toggle}
    />
  );
}
