/*
 * Shows a change inside its whole file when that can be fetched, and otherwise the change alone
 * with a note on why. The `source` decides which call fetches the file and which set of notes
 * applies; without one nothing is fetched and `change` is shown at once. While a fetch runs a
 * spinner stands in, and a failure leads back to the rows that were passed in.
 */
import { useQuery } from "@tanstack/react-query";
import type { ChangePreview, ChangeRow } from "@velmora/protocol/interactions";
import { X } from "lucide-react";
import { type ReactNode, useRef } from "react";
import { rpcClient } from "../../client/rpc-client.ts";
import { DialogClose, DialogRoot, DialogTitle } from "../../kit/dialog.tsx";
import { DialogFrame } from "../../kit/dialog-frame.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { Spinner } from "../../kit/spinner.tsx";
import { ChangePreviewBody } from "./change-preview-body.tsx";
import { changePreviewNotes, madeChangePreviewNotes } from "./change-preview-notes.ts";

/** An edit that waits for the person's word, or one that was made. */
export type ChangeSource =
  | { readonly sessionId: string; readonly interactionId: string }
  | { readonly sessionId: string; readonly callId: string };

interface Props {
  /** Where the whole file can be had; without it only the change is shown. */
  readonly source?: ChangeSource | undefined;
  readonly title: string;
  readonly reason?: string | undefined;
  readonly language: string;
  /** What to show when the file can't be had. */
  readonly change: readonly ChangeRow[];
  readonly onClose: () => void;
  /** Buttons at the foot, for a question that is answered here. */
  readonly children?: ReactNode;
}

/** A change within its whole file, over the whole window. */
export function ChangePreviewDialog(props: Props) {
  const { source, title, reason, language, change, onClose, children } = props;
  // Takes the first focus, so that the keys scroll the file as soon as the dialog is open.
  const body = useRef<HTMLDivElement>(null);
  // The key is compared by content, so an equal `source` object made anew on a render doesn't
  // fetch again. Without retries a failure shows its note at once, and `gcTime: 0` drops the
  // result when the dialog goes, so opening it later reads the file afresh.
  const preview = useQuery({
    queryKey: ["changePreview", source],
    queryFn: () => fetchPreview(source),
    enabled: source !== undefined,
    retry: false,
    gcTime: 0,
  });
  // An answer with no rows falls back to the change just as a missing answer does, so the body
  // isn't left empty when the file couldn't be given.
  const rows = preview.data?.rows.length ? preview.data.rows : change;
  // A disabled query stays pending for good, so without the check on `source` the spinner would
  // never go away.
  const isLoading = source !== undefined && preview.isPending;
  // `ChangePreviewBody` scrolls to the change once, when it mounts, so it may mount only after the
  // final rows are there. It scrolls its direct parent, which has to remain the element with
  // `overflow-auto`.
  return (
    <DialogRoot open onOpenChange={(open) => open || onClose()}>
      <DialogFrame
        initialFocus={body}
        data-ask-view={children ? "" : undefined}
        className="flex h-[calc(100dvh-32px)] w-[calc(100vw-32px)] flex-col overflow-hidden narrow:h-dvh narrow:max-h-none narrow:w-screen narrow:max-w-none narrow:rounded-none narrow:pt-[env(safe-area-inset-top)] narrow:pb-[env(safe-area-inset-bottom)]"
      >
        <header className="flex items-start gap-2 border-b border-subtle py-2.5 pr-2.5 pl-4">
          <div className="min-w-0 flex-1">
            <DialogTitle className="font-name wrap-anywhere">{title}</DialogTitle>
            {reason && <p className="line-clamp-3 text-secondary">{reason}</p>}
            <PreviewNote source={source} state={preview.data?.state} failed={preview.isError} />
          </div>
          <DialogClose render={<IconButton icon={X} label="Close" tooltip="none" />} />
        </header>
        {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for the fields of a form */}
        <div
          ref={body}
          role="group"
          aria-label="The file with the change"
          // biome-ignore lint/a11y/noNoninteractiveTabindex: whoever has no pointer scrolls it by keys
          tabIndex={0}
          className="min-h-0 flex-1 overflow-auto outline-none"
        >
          {isLoading ? (
            <div className="grid h-full place-items-center">
              <Spinner label="Reading the file" />
            </div>
          ) : (
            <ChangePreviewBody rows={rows} language={language} />
          )}
        </div>
        {children && <footer className="border-t border-subtle p-3">{children}</footer>}
      </DialogFrame>
    </DialogRoot>
  );
}

async function fetchPreview(source: ChangeSource | undefined): Promise<ChangePreview> {
  // The query is disabled without a source, so this isn't reached from there; the check also
  // narrows the type for the calls below.
  if (!source) throw new Error("There is nothing to ask for.");
  // A `callId` marks an edit that was already made, an `interactionId` one that still waits for an
  // answer.
  return "callId" in source
    ? rpcClient.call("chat.editPreview", source)
    : rpcClient.call("chat.changePreview", source);
}

interface NoteProps {
  readonly source: ChangeSource | undefined;
  readonly state: ChangePreview["state"] | undefined;
  readonly failed: boolean;
}

function PreviewNote({ source, state, failed }: NoteProps) {
  const notes = source && "callId" in source ? madeChangePreviewNotes : changePreviewNotes;
  // A failed fetch brings no state, so it borrows the text for an unreadable file. States without
  // a text show no note.
  const note = failed ? notes.unreadable : state && notes[state];
  return note ? <p className="text-sm text-muted">{note}</p> : null;
}
