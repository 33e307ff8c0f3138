/*
 * Shows an attachment in a dialog and, when its file is at hand, offers to save it. The media type
 * decides the body: a PDF goes into an iframe, a text type into a scrolling block, and anything
 * else gets a line with its size and type. Loading belongs to an effect in the body, so unmounting
 * the body aborts the request and gives back the URL made for a PDF.
 */
import { useEffect, useState } from "react";
import type { ComposerAttachment } from "../../client/attachment-store.ts";
import { blobUrl, saveBlob } from "../../client/blob-url.ts";
import { isTextMime } from "../../client/file-types.ts";
import { formatBytes } from "../../client/format-bytes.ts";
import { Button } from "../../kit/button.tsx";
import { Dialog, DialogFooter, DialogRoot } from "../../kit/dialog.tsx";

/**
 * Counted in UTF-16 units and applied after the whole text has been read, so it limits what is
 * rendered, not what is fetched.
 */
const longestTextPreview = 200_000;

export interface AttachmentPreviewDialogProps {
  attachment: ComposerAttachment;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function AttachmentPreviewDialog({
  attachment,
  open,
  onOpenChange,
}: AttachmentPreviewDialogProps) {
  const { name, file } = attachment;
  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog title={name} width={720}>
        <PreviewContent attachment={attachment} />
        {file && (
          <DialogFooter>
            <Button onClick={() => saveBlob(file.blob, name)}>Save file</Button>
          </DialogFooter>
        )}
      </Dialog>
    </DialogRoot>
  );
}

/**
 * The two strings have to be ruled out before the objects are told apart, because `in` throws on a
 * string.
 */
type Loaded = { text: string } | { pdf: string } | "loading" | "failed";

/** Mounted only while the dialog is open: what it loads goes with it. */
function PreviewContent({ attachment: { mime, size, file } }: { attachment: ComposerAttachment }) {
  const [content, setContent] = useState<Loaded>("loading");
  const isPdf = mime === "application/pdf";
  // Null keeps the effect idle and leads to the line with size and type.
  const blob = file && (isPdf || isTextMime(mime)) ? file.blob : null;

  useEffect(() => {
    if (!blob) return;
    const loading = new AbortController();
    let pdf: string | undefined;
    const load = async () => {
      const response = await fetch(blobUrl(blob), { signal: loading.signal });
      if (!response.ok) throw new Error(response.statusText);
      if (isPdf) {
        // Wrapped anew so that the frame gets the PDF type whatever type the response carried.
        pdf = URL.createObjectURL(new Blob([await response.blob()], { type: "application/pdf" }));
        setContent({ pdf });
      } else setContent({ text: (await response.text()).slice(0, longestTextPreview) });
    };
    load().catch(() => {
      // Aborting rejects the request as well, and a cleanup must not show up as a failure.
      if (!loading.signal.aborted) setContent("failed");
    });
    return () => {
      loading.abort();
      if (pdf) URL.revokeObjectURL(pdf);
    };
  }, [blob, isPdf]);

  if (!blob)
    return (
      <p className="text-secondary">
        {formatBytes(size)} · {mime}
      </p>
    );
  if (content === "loading") return <p className="text-muted">Loading attachment…</p>;
  if (content === "failed") return <p role="alert">Could not load this attachment.</p>;
  if ("pdf" in content)
    return <iframe title="PDF" src={content.pdf} className="h-[60vh] w-full rounded-md border" />;
  return (
    <pre className="max-h-[60vh] overflow-auto rounded-md bg-code-background p-3 font-mono text-sm">
      {content.text}
    </pre>
  );
}
