/*
 * Opens the area editor on a picture of the library and sends the marked change to the
 * conversation the picture came from.
 */
import { useNavigate } from "@tanstack/react-router";
import type { GeneratedImage } from "@velmora/protocol/images";
import { blobUrl } from "../../client/blob-url.ts";
import { tabSessionRoutes } from "../../client/tab-routes.ts";
import { AreaEditOverlay } from "../../conversation/media/area/area-edit-overlay.tsx";
import { queueAreaEdit } from "../../conversation/media/area/queue-area-edit.ts";

interface Props {
  image: GeneratedImage;
  open: boolean;
  onClose: () => void;
}

/** Has a part of a picture changed in the conversation that made it, and goes there. */
export function LibraryAreaEdit({ image, open, onClose }: Props) {
  const navigate = useNavigate();
  const { sessionId, sessionMode } = image;
  // Both are needed to queue the edit and to find its route. This stands after the hook, since
  // hooks have to run on each render.
  if (!sessionId || !sessionMode) return null;
  return (
    <AreaEditOverlay
      open={open}
      onClose={onClose}
      src={blobUrl(image.blob)}
      alt={image.prompt}
      onSubmit={async (instruction, mask) => {
        // Queued before the page changes; if this fails, no navigation follows.
        await queueAreaEdit(sessionId, image, instruction, mask);
        await navigate({ to: tabSessionRoutes[sessionMode], params: { sessionId } });
      }}
    />
  );
}
