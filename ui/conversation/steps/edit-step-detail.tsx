/*
 * Shows the changed rows of an edit or write as a diff card, with the error text above and
 * navigator notes below. editRows works out the rows from the step, and the same rows go to the
 * dialog that opens for the whole file. EditStep mounts this only while its line is open, so
 * showsFile starts again at false each time.
 */
import { Maximize2 } from "lucide-react";
import { useContext, useMemo, useState } from "react";
import { classNames } from "../../kit/class-names.ts";
import { IconButton } from "../../kit/icon-button.tsx";
import { ChangePreviewDialog } from "../diff/change-preview-dialog.tsx";
import { DiffCard } from "../diff/diff-card.tsx";
import type { ToolStep } from "../transcript-types.ts";
import { editRows } from "./edit-rows.ts";
import { doneEditVerb } from "./edit-verb.ts";
import { pathExtension, relativeToRoot } from "./file-paths.ts";
import { NavigatorNotes } from "./navigator-notes.tsx";
import { rawBlockClass } from "./raw-block-class.ts";
import { SessionIdContext, WorkspaceRootContext } from "./step-contexts.ts";
import { asRecord, asString, toolResultPlainText } from "./tool-call-input.ts";

/** What an edit changed, with the whole file one click away. */
export function EditStepDetail({ step }: { step: ToolStep }) {
  const { call, result } = step;
  const sessionId = useContext(SessionIdContext);
  const root = useContext(WorkspaceRootContext);
  const [showsFile, setShowsFile] = useState(false);
  // Kept between renders, so opening the dialog does not run the diff again.
  const rows = useMemo(() => editRows(step), [step]);
  const input = asRecord(call.input);
  const path = asString(input.file_path);
  const language = pathExtension(path);
  const isWrite = call.name === "Write";
  const text = toolResultPlainText(result);
  // A running step has no result and counts as neither failed nor succeeded.
  const succeeded = result !== undefined && !result.isError;
  // A write carries the file's content in its input; any other edit needs the session id, which
  // becomes part of the dialog's source.
  const canShowFile = succeeded && (isWrite || sessionId !== null);
  // Undefined for a failed or unfinished call, which for an edit also turns off the line numbers.
  const place = succeeded ? result.edit : undefined;
  return (
    <div>
      {result?.isError && (
        <pre className={classNames(rawBlockClass, "mb-2 text-danger-text")}>{text}</pre>
      )}
      {rows.length > 0 && (
        <DiffCard
          rows={rows}
          language={language}
          lineNumbers={isWrite || place !== undefined}
          limit={isWrite ? 12 : 40}
          action={
            canShowFile && (
              <IconButton
                icon={Maximize2}
                label="Show the whole file"
                onClick={() => setShowsFile(true)}
              />
            )
          }
        />
      )}
      {place && place.matches > 1 && (
        <p className="mt-1.5 text-sm text-muted">
          This changed {place.matches} places. The first is shown, at line {place.line}.
        </p>
      )}
      {succeeded && <NavigatorNotes text={text} />}
      {showsFile && (
        <ChangePreviewDialog
          title={`${doneEditVerb(step)} ${relativeToRoot(path, root)}`}
          reason={asString(input.reason) || undefined}
          language={language}
          change={rows}
          source={!isWrite && sessionId ? { sessionId, callId: call.id } : undefined}
          onClose={() => setShowsFile(false)}
        />
      )}
    </div>
  );
}
