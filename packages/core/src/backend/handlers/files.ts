/*
 * Stores uploads and hands out a file's reference or its text. A file is looked up by fileOrThrow
 * with the caller's context before anything about it is returned.
 */
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { base64Bytes } from "../../files/base64-bytes.ts";
import { canExtractText } from "../../files/extract-text.ts";
import { toFileRef } from "../../files/file-repo.ts";
import { fileOrThrow, me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";

/**
 * Counted in characters of extracted text, not in bytes of the file.
 */
const MAX_TEXT_CHARS = 200_000;

export const fileHandlers: HandlerFamily = (services) => {
  const { files, sessionAccess } = services;
  return {
    "files.upload": async ({ name, mime, dataBase64, sessionId }, context) => {
      // Checked before anything is decoded or stored, so a refused session leaves no file behind.
      // An upload may also come without a session.
      if (sessionId !== undefined) {
        await sessionAccess.sessionFor(sessionId, context, "files.upload");
      }
      const bytes = base64Bytes(dataBase64);
      const userId = me(context).id;
      return files.upload({ name, mime, bytes, kind: "upload", userId, sessionId });
    },

    "files.get": async ({ id }, context) => toFileRef(await fileOrThrow(services, id, context)),

    "files.extractText": async ({ id }, context) => {
      const file = await fileOrThrow(services, id, context);
      // Decided by the type alone, before any text is extracted.
      if (!canExtractText(file.mime)) {
        throw appError("unsupported", "This file type has no text to extract.");
      }
      return files.text(file, MAX_TEXT_CHARS);
    },
  };
};
