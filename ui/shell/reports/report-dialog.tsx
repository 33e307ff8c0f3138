/*
 * Runs the dialog in which a report is written and sent. `ReportDialog` takes in pasted, dropped
 * and chosen pictures, and swaps the form for the thanks once the report has a receipt.
 * `ReportForm` writes what is typed to the report store under the current kind, and shows the
 * draft, problems and failure that `useReport` gives. That hook is called once and its result
 * passed down, so form and attachments work on the same report.
 */
import { APP } from "@velmora/protocol/app";
import { REPORT_LIMITS } from "@velmora/protocol/report-limits";
import type { ReportKind } from "@velmora/protocol/reports";
import { Bug, Lightbulb } from "lucide-react";
import { type FormEvent, useRef, useState } from "react";
import { openExternal } from "../../client/open-external.ts";
import { Button } from "../../kit/button.tsx";
import { Dialog, DialogClose, DialogFooter, DialogRoot } from "../../kit/dialog.tsx";
import { Field } from "../../kit/field.tsx";
import { Notice } from "../../kit/notice.tsx";
import { SegmentedControl } from "../../kit/segmented-control.tsx";
import { TextArea } from "../../kit/text-area.tsx";
import { TextButton } from "../../kit/text-button.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { addReportPictures } from "./add-report-pictures.ts";
import { ReportAttachments } from "./report-attachments.tsx";
import { ReportSent } from "./report-sent.tsx";
import { useReportStore } from "./report-store.ts";
import { REPORT_TEXTS } from "./report-texts.ts";
import { type Report, useReport } from "./use-report.ts";

/**
 * `as const` keeps the values literal, so that they fit `ReportKind` in the segmented control.
 */
const kinds = [
  { value: "issue", label: "Issue", icon: Bug },
  { value: "feature", label: "Feature request", icon: Lightbulb },
] as const;

/** Where people tell the makers what goes wrong or is missing. */
export default function ReportDialog() {
  const { open, close } = useReportStore();
  const report = useReport();
  // Kept outside the store: the host remounts the dialog on a new opening, which drops an old
  // message while the pictures stay.
  const [pictureProblem, setPictureProblem] = useState<string | null>(null);
  // Receives the focus when the dialog opens. With a receipt the form is gone, so the ref isn't
  // passed on then.
  const title = useRef<HTMLInputElement>(null);
  const { receipt, kind } = report;

  const addPictures = async (files: Iterable<File>) => {
    // Clears the earlier message at once, as compressing the new pictures can take a moment.
    setPictureProblem(null);
    // `addReportPictures` copies the files before its first await, which a drop needs: the browser
    // empties the event's list after the handler has returned. Null means there is nothing to
    // tell.
    setPictureProblem(await addReportPictures(files));
  };
  // The root's wish to close goes to the store; a wish to open is ignored, since opening runs
  // through `openReportDialog`.
  return (
    <DialogRoot open={open} onOpenChange={(next) => next || close()}>
      <Dialog
        title={receipt ? "Thank you" : REPORT_TEXTS[kind].dialogTitle}
        width={620}
        className="max-h-[calc(100dvh-96px)]"
        initialFocus={receipt ? undefined : title}
        onPaste={({ clipboardData }) => {
          // Copied to an array because a `FileList` has no `some`. The paste isn't prevented, so
          // text still lands in the field that has the focus.
          const files = [...clipboardData.files];
          if (files.some(({ type }) => type.startsWith("image/"))) void addPictures(files);
        }}
        onDragOver={(event) => event.preventDefault()}
        onDrop={(event) => {
          // Keeps the browser from opening the dropped file in place of the app. The drop gets
          // here because `onDragOver` prevents its default too.
          event.preventDefault();
          void addPictures(event.dataTransfer.files);
        }}
      >
        {receipt ? (
          <ReportSent receipt={receipt} />
        ) : (
          <ReportForm
            report={report}
            titleRef={title}
            pictureProblem={pictureProblem}
            onAddPictures={addPictures}
          />
        )}
      </Dialog>
    </DialogRoot>
  );
}

interface FormProps {
  readonly report: Report;
  readonly titleRef: React.RefObject<HTMLInputElement | null>;
  readonly pictureProblem: string | null;
  readonly onAddPictures: (files: Iterable<File>) => void;
}

function ReportForm({ report, titleRef, pictureProblem, onAddPictures }: FormProps) {
  // Typed text is written here, while the values shown come from `report.draft`.
  const { setKind, setDraft } = useReportStore();
  const { kind, draft, problems, unavailable, sending, failure } = report;
  const texts = REPORT_TEXTS[kind];
  const submit = (event: FormEvent<HTMLFormElement>) => {
    // Stops the browser's own submission, which would load a page. With `noValidate` on the form,
    // its built-in checks are off as well.
    event.preventDefault();
    // Kept in a variable because React clears `currentTarget` once the handler is done, before the
    // frame below runs.
    const form = event.currentTarget;
    // Not awaited: progress and outcome show through `sending`, `failure` and `receipt`. The wait
    // for a frame gives React time to mark the invalid fields; the first in document order then
    // takes the focus.
    void report.send();
    // What is missing may have scrolled out of view.
    requestAnimationFrame(() => form.querySelector<HTMLElement>("[aria-invalid=true]")?.focus());
  };
  return (
    <form noValidate onSubmit={submit} className="flex flex-col gap-4">
      <SegmentedControl<ReportKind>
        aria-label="Kind"
        items={kinds}
        value={kind}
        onValueChange={(next) => {
          // Each kind has its own draft, contact included, so the words typed for an issue are
          // still there after a look at the feature form. The problems shown belonged to the kind
          // just left, hence the call that hides them.
          setKind(next);
          report.hideProblems();
        }}
        className="self-start"
      />
      {unavailable && <Notice tone="warning">{unavailable}</Notice>}
      <Field label="Title" error={problems.title}>
        <TextInput
          ref={titleRef}
          value={draft.title}
          maxLength={REPORT_LIMITS.titleMax}
          placeholder={texts.titlePlaceholder}
          onChange={({ target }) => setDraft(kind, { title: target.value })}
        />
      </Field>
      <Field
        label={texts.descriptionLabel}
        error={problems.description}
        description={problems.description ? undefined : "A sentence or two is plenty."}
      >
        <TextArea
          rows={5}
          value={draft.description}
          maxLength={REPORT_LIMITS.descriptionMax}
          placeholder={texts.descriptionPlaceholder}
          onChange={({ target }) => setDraft(kind, { description: target.value })}
        />
      </Field>
      <ReportAttachments
        report={report}
        pictureProblem={pictureProblem}
        onAddPictures={onAddPictures}
      />
      <Field
        label="Contact (optional)"
        description="An email address or GitHub name, if you'd like an answer. Only the Velmora developer sees it."
      >
        <TextInput
          value={draft.contact}
          maxLength={REPORT_LIMITS.contactMax}
          placeholder="ada@example.com"
          onChange={({ target }) => setDraft(kind, { contact: target.value })}
        />
      </Field>
      {failure && (
        <Notice tone="danger" role="alert">
          {failure}
        </Notice>
      )}
      <DialogFooter className="mt-0">
        <TextButton
          className="mr-auto"
          onClick={() => openExternal(`${APP.docs}/reporting-issues/`)}
        >
          What is sent, and where it goes
        </TextButton>
        <DialogClose render={<Button>Cancel</Button>} />
        <Button type="submit" variant="primary" loading={sending} disabled={unavailable !== null}>
          {sending ? "Sending…" : "Send"}
        </Button>
      </DialogFooter>
    </form>
  );
}
