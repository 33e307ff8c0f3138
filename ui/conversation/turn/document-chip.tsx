/*
 * Draws a link that downloads an attached document under its own name, with a badge for its
 * extension.
 */
import type { DocumentPart } from "@velmora/protocol/messages";
import { FileText } from "lucide-react";
import { blobUrl } from "../../client/blob-url.ts";
import { Badge } from "../../kit/badge.tsx";
import { Icon } from "../../kit/icon.tsx";

/** An attached file, to be downloaded again. */
export function DocumentChip({ part }: { part: DocumentPart }) {
  // "report.final.pdf" gives PDF; a name without a dot, or with an ending of more than five
  // characters such as "notes.markdown", gives FILE.
  const extension = /\.([a-z0-9]{1,5})$/i.exec(part.name)?.[1]?.toUpperCase() ?? "FILE";
  return (
    <a
      href={blobUrl(part.blob)}
      download={part.name}
      className="flex h-9 max-w-60 items-center gap-2 rounded-lg border bg-surface px-2.5 text-secondary hover:bg-fill-ghost-hover"
    >
      <Icon icon={FileText} />
      <span className="truncate">{part.name}</span>
      <Badge>{extension}</Badge>
    </a>
  );
}
