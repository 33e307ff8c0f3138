/*
 * Ends the details of an item with a link to its conversation and a download button. The details
 * of pictures and clips use it, and so does the sound dialog; each passes its own file name and
 * its own way to close.
 */
import { Link } from "@tanstack/react-router";
import type { GeneratedImage } from "@velmora/protocol/images";
import { Download, MessageSquare } from "lucide-react";
import { saveBlob } from "../../client/blob-url.ts";
import { sessionTitle } from "../../client/session-names.ts";
import { tabSessionRoutes } from "../../client/tab-routes.ts";
import { toastError } from "../../client/toast-error.ts";
import { Button } from "../../kit/button.tsx";
import { Icon } from "../../kit/icon.tsx";

interface Props {
  item: GeneratedImage;
  /** What a download is called. */
  fileName: string;
  /** The person goes to the conversation. */
  onLeave: () => void;
}

/** The way back to where it was made, and out of the app. */
export function ItemFooter({ item, fileName, onLeave }: Props) {
  // The link needs both: the mode picks the route and the id fills it in. An item without either
  // has just the download. A missing title is passed as an empty string, so sessionTitle decides
  // what to show.
  const { sessionId, sessionMode: mode, sessionTitle: title } = item;
  return (
    <div className="flex flex-col items-start gap-3">
      {sessionId && mode && (
        <Link
          to={tabSessionRoutes[mode]}
          params={{ sessionId }}
          onClick={onLeave}
          className="flex max-w-full items-center gap-2 rounded-xs text-interactive-text hover:underline"
        >
          <Icon icon={MessageSquare} />
          <span className="truncate">{sessionTitle({ mode, title: title ?? "" })}</span>
        </Link>
      )}
      <Button
        size="sm"
        leadingIcon={Download}
        onClick={() => void saveBlob(item.blob, fileName).catch(toastError)}
      >
        Download
      </Button>
    </div>
  );
}
