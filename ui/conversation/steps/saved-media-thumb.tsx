/*
 * Fills a small box with the saved picture itself or with an icon for film or sound, chosen by the
 * MIME type alone.
 */
import { AudioLines, Film } from "lucide-react";
import { blobUrl } from "../../client/blob-url.ts";
import { Icon } from "../../kit/icon.tsx";

interface Props {
  readonly saved: { readonly blob: string; readonly mime: string };
}

/** What a step saved, at a glance. */
export function SavedMediaThumb({ saved: { blob, mime } }: Props) {
  // Whatever is neither video nor audio counts as a picture: `image/png` gives true, `audio/mpeg`
  // false.
  const isPicture = !/^(?:video|audio)\//.test(mime);
  return (
    <span className="grid h-6 w-8 shrink-0 place-items-center overflow-hidden rounded-xs bg-fill-ghost-hover text-muted">
      {isPicture ? (
        <img src={blobUrl(blob)} alt="" loading="lazy" className="size-full object-cover" />
      ) : (
        <Icon icon={mime.startsWith("video/") ? Film : AudioLines} />
      )}
    </span>
  );
}
