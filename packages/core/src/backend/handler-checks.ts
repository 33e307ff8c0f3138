/** What many handlers ask before they do their work. */
import type { UserSummary } from "@velmora/protocol/accounts";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { AuthInfo } from "../accounts/account-service.ts";
import type { FileRow } from "../files/file-repo.ts";
import { ModelHiddenError } from "../providers/model-unavailable.ts";
import type { CallContext } from "./handler-family.ts";
import type { Services } from "./services.ts";

/** The caller's account. */
export function me(context: CallContext): UserSummary {
  return mySignIn(context).user;
}

/**
 * Gives the session id along with the user, for handlers that must tell this sign-in from the
 * person's others, as account.changePassword does.
 */
export function mySignIn({ connection }: CallContext): AuthInfo {
  if (!connection.auth) throw appError("unauthenticated", "Sign in to continue.");
  return connection.auth;
}

/**
 * A project without an owner and one of somebody else end in the same error, so the caller can't
 * find out which ids exist.
 */
export async function projectOrThrow(
  { projects }: Services,
  id: string,
  context: CallContext,
): Promise<void> {
  if ((await projects.ownerOf(id)) !== me(context).id) {
    throw appError("not_found", "Project not found.");
  }
}

export async function fileOrThrow(
  { files }: Services,
  id: string,
  context: CallContext,
): Promise<FileRow> {
  const file = await files.get(id);
  // For a missing file the left side is undefined, which equals no user id. One comparison thus
  // covers missing and foreign files, and the row is certain to be there afterwards.
  if (file?.userId !== me(context).id) throw appError("not_found", "File not found.");
  return file;
}

/** The caller's place in a shared session, for what only makes sense in one. */
export function shared<Place>(as: Place | null): Place {
  if (as === null) throw appError("invalid_request", "That is for co-op sessions.");
  return as;
}

/** Refuses a shared model that an admin hid from the person. */
export async function refuseHiddenModel(
  { providers }: Services,
  ref: string,
  userId: string,
): Promise<void> {
  try {
    await providers.assertVisible(ref, userId);
  } catch (error) {
    // Only the hidden model becomes an answer for the caller, with its own message. Other errors
    // go on unchanged, so that a real failure doesn't look like a missing model.
    throw error instanceof ModelHiddenError ? appError("not_found", error.message) : error;
  }
}

/**
 * Reads the effective settings at each call, so an admin's switch counts from the next call on.
 */
export function reportsAllowed({ settings }: Services): void {
  if (settings.effective.reports.enabled) return;
  throw appError("forbidden", "An admin turned off issue reports and feature requests here.");
}
