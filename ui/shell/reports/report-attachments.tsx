/*
 * Lists what can go with a report: diagnostics, a conversation and pictures. The report passed in
 * holds what is included and the prepared previews, and switches write back to it through its
 * `include` functions. This component keeps just the choice of which preview is open. Pictures
 * follow a path of their own, through `onAddPictures` and the problem that comes back.
 */
import { Activity, MessagesSquare } from "lucide-react";
import { useState } from "react";
import { AttachRow } from "./attach-row.tsx";
import { JsonPreview } from "./json-preview.tsx";
import { ReportChatPicker } from "./report-chat-picker.tsx";
import { ReportPictures } from "./report-pictures.tsx";
import { coverageSentence } from "./report-texts.ts";
import type { Report } from "./use-report.ts";

/**
 * Used alone for a feature request; for an issue it follows the words "Always sent with an issue".
 */
const diagnosticsText =
  "Velmora's version, this computer's hardware, settings, providers and local model servers. Never keys, passwords or personal details.";

interface Props {
  readonly report: Report;
  /**
   * Why the latest pictures couldn't be added, or null; passed straight on to `ReportPictures`.
   */
  readonly pictureProblem: string | null;
  readonly onAddPictures: (files: Iterable<File>) => void;
}

/** What goes with a report besides its words. */
export function ReportAttachments({ report, pictureProblem, onAddPictures }: Props) {
  const { kind, diagnostics, chat, preparing, preparationError } = report;
  // One value for both rows, so opening one preview closes the other.
  const [preview, setPreview] = useState<"diagnostics" | "chat" | null>(null);
  // Returns the click handler for a row. With `chat` open, a click on the chat row gives null and
  // closes it, while a click on the diagnostics row switches over.
  const toggle = (which: "diagnostics" | "chat") => () =>
    setPreview(preview === which ? null : which);
  // An issue gets no change handler for its diagnostics, which leaves that row without a switch.
  const isIssue = kind === "issue";
  return (
    <section
      aria-label="Attach"
      className="divide-y divide-border-subtle rounded-lg border border-border"
    >
      <AttachRow
        icon={Activity}
        title="Diagnostics"
        description={isIssue ? `Always sent with an issue: ${diagnosticsText}` : diagnosticsText}
        checked={diagnostics.included}
        onCheckedChange={isIssue ? undefined : diagnostics.include}
        previewOpen={preview === "diagnostics"}
        onPreview={toggle("diagnostics")}
      >
        {diagnostics.included && preview === "diagnostics" && (
          <JsonPreview
            value={diagnostics.preview}
            loading={diagnostics.loading}
            error={preparationError}
          />
        )}
      </AttachRow>
      <AttachRow
        icon={MessagesSquare}
        title="A conversation"
        description={
          chat.included && chat.preview
            ? coverageSentence(chat.preview)
            : "One chat or Code session, with its tool calls, so the problem can be followed step by step. Keys and passwords in it are taken out."
        }
        checked={chat.included}
        onCheckedChange={(included) => {
          chat.include(included);
          // Otherwise the preview would spring open again as soon as the conversation was switched
          // back on.
          if (!included && preview === "chat") setPreview(null);
        }}
        previewOpen={preview === "chat"}
        onPreview={toggle("chat")}
      >
        {chat.included && <ReportChatPicker chat={chat} />}
        {chat.included && preview === "chat" && (
          <JsonPreview value={chat.preview} loading={preparing} error={preparationError} />
        )}
      </AttachRow>
      <ReportPictures problem={pictureProblem} onAdd={onAddPictures} />
    </section>
  );
}
