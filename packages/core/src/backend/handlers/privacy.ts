/*
 * Exports a person's data as a zip archive and deletes their conversations. The export is streamed
 * into the blob store, and the client gets its hash and a file name, not the data.
 */
import { APP } from "@velmora/protocol/app";
import { conversationIds } from "../../privacy/conversations.ts";
import { exportStream } from "../../privacy/export-entries.ts";
import { collectUnusedBlobs } from "../../privacy/unused-blobs.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";
import { removeConversations } from "../sessions/remove-conversations.ts";

export const privacyHandlers: HandlerFamily = (services) => {
  const { database, blobs, blobAccess } = services;
  return {
    "privacy.export": async (_input, context) => {
      const { id: userId } = me(context);
      const archive = exportStream(database, blobs, userId);
      const { sha256 } = await blobs.putStream(archive, "application/zip");
      // The hash is known once the whole archive is stored, so access can't be granted earlier.
      blobAccess.grant(userId, sha256);
      // The first ten characters of the ISO time are the day in UTC, which may differ from the
      // person's own.
      const day = new Date().toISOString().slice(0, 10);
      return { sha256, name: `${APP.dirName.slice(1)}-export-${day}.zip` };
    },

    "privacy.deleteConversations": async (_input, context) => {
      const { id: userId } = me(context);
      const ids = conversationIds(database, userId);
      await removeConversations(services, userId, ids);
      // Comes after the removal, as blobs that a conversation still refers to would count as used.
      await collectUnusedBlobs(database, blobs);
      return { deleted: ids.length };
    },
  };
};
