/*
 * Lets a person write a text and questions, sends them to the decision model and shows the answers
 * below the form. The form is validated on every render, but `decide` is what first makes the
 * faults visible, then builds the request and stores it with its result. The submit button and the
 * keyboard shortcut both end in `decide`, which therefore does all the checks itself. The state
 * lives above the dialog's content, so closing the dialog doesn't clear it.
 */
import type { DecideInput, DecideResult } from "@velmora/protocol/decisions";
import { type FormEvent, type KeyboardEvent, useState } from "react";
import { isMac } from "../../client/platform.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { Button } from "../../kit/button.tsx";
import { Dialog, DialogRoot } from "../../kit/dialog.tsx";
import { Field } from "../../kit/field.tsx";
import { Kbd } from "../../kit/kbd.tsx";
import { Notice } from "../../kit/notice.tsx";
import { Select } from "../../kit/select.tsx";
import { TextArea } from "../../kit/text-area.tsx";
import { decideRequest, emptyDecideForm, validateDecideForm } from "./decide-form.ts";
import { DecideQuestions } from "./decide-questions.tsx";
import { DecisionAnswers } from "./decision-answers.tsx";
import { useDecisionSource } from "./use-decision-source.ts";

export interface DecideDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** Asks the decision model questions about a text. What was written and answered outlives closing. */
export function DecideDialog({ open, onOpenChange }: DecideDialogProps) {
  const [form, setForm] = useState(emptyDecideForm);
  // Keeps a fresh form free of errors until the first try. From then on the faults follow each
  // edit, so a message goes away as soon as its cause is mended.
  const [attempted, setAttempted] = useState(false);
  const [isDeciding, setIsDeciding] = useState(false);
  // The request is kept beside its result, since the form can be edited afterwards and the answers
  // belong to the questions as they were sent.
  const [answered, setAnswered] = useState<{ request: DecideInput; result: DecideResult }>();
  const { error, run } = useActionError();
  const source = useDecisionSource(open);

  const faults = validateDecideForm(form);
  const errors = attempted ? faults : null;

  const decide = async () => {
    setAttempted(true);
    // The shortcut reaches this even while the button is disabled or loading, so a missing model
    // and a running request are checked here too. `attempted` is set before this, so a refused try
    // still shows its faults.
    if (faults || !source.canDecide || isDeciding) return;
    const request = decideRequest(form, source.chosen);
    setIsDeciding(true);
    // Old answers go before the call, so a failure doesn't leave them standing under its error
    // message.
    setAnswered(undefined);
    await run(async () => {
      setAnswered({ request, result: await rpcClient.call("decisions.decide", request) });
    });
    // Reached after a failure too, since `run` reports the error instead of throwing; otherwise
    // the button would load for good.
    setIsDeciding(false);
  };
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    void decide();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Command on a Mac, Ctrl elsewhere. Plain Enter is left to the browser, so it still starts a
    // new line in the text area.
    if (event.key !== "Enter" || !(isMac ? event.metaKey : event.ctrlKey)) return;
    // Keeps the browser from acting on the same key press as well.
    event.preventDefault();
    void decide();
  };

  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog
        width={640}
        title="Decide"
        description="Ask the decision model questions about a text. Each answer comes with how likely it is."
      >
        <form noValidate onSubmit={submit} onKeyDown={onKeyDown} className="flex flex-col gap-4">
          <Field label="What to decide about" error={errors?.text}>
            <TextArea
              rows={5}
              autoFocus
              placeholder="Paste an email, a message, a review…"
              value={form.text}
              onChange={(event) => setForm({ ...form, text: event.target.value })}
            />
          </Field>
          <DecideQuestions
            questions={form.questions}
            errors={errors?.questions}
            onChange={(questions) => setForm({ ...form, questions })}
          />
          {errors?.general && <p className="text-sm text-danger-text">{errors.general}</p>}
          <div className="flex flex-wrap items-center gap-2">
            {source.options.length > 1 && (
              <Select
                aria-label="Decision model to ask"
                variant="field"
                options={source.options}
                value={source.value}
                onValueChange={source.setValue}
                className="max-w-72"
              />
            )}
            {source.isKnown && !source.canDecide && (
              <p className="text-sm text-muted">There’s no decision model to ask right now.</p>
            )}
            <Button
              type="submit"
              variant="primary"
              loading={isDeciding}
              disabled={!source.canDecide}
              className="ml-auto"
            >
              Decide
              <span aria-hidden className="flex gap-1 narrow:hidden">
                <Kbd className="text-inherit">{isMac ? "⌘" : "Ctrl"}</Kbd>
                <Kbd className="text-inherit">{isMac ? "↵" : "Enter"}</Kbd>
              </span>
            </Button>
          </div>
        </form>
        <div aria-live="polite">
          {error && (
            <Notice tone="danger" className="mt-5">
              {error}
            </Notice>
          )}
          {answered && <DecisionAnswers {...answered} />}
        </div>
      </Dialog>
    </DialogRoot>
  );
}
