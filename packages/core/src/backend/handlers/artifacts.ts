/*
 * Answers the artifact calls by checking the caller's access to a session before anything is
 * listed or changed. Calls that name one artifact go through a shared helper, which takes the
 * session from the artifact itself, while the list for one session checks the id that it was
 * given. The list across sessions has no session to check and is narrowed to the caller's own user
 * id.
 */
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { parseJson } from "../../loose-values.ts";
import { me } from "../handler-checks.ts";
import type { CallContext, HandlerFamily } from "../handler-family.ts";

export const artifactHandlers: HandlerFamily = ({ artifacts, sessionAccess }) => {
  // The artifact has to be read before the check, since only its summary tells which session it
  // belongs to.
  const ownArtifact = async (id: string, version: number | undefined, context: CallContext) => {
    const artifact = await artifacts.get(id, version);
    if (!artifact) throw appError("not_found", "Artifact not found.");
    await sessionAccess.sessionOrThrow(artifact.summary.sessionId, context);
    return artifact;
  };

  return {
    "artifacts.list": async ({ sessionId }, context) => {
      await sessionAccess.sessionFor(sessionId, context, "artifacts.list");
      return artifacts.list(sessionId);
    },

    "artifacts.get": async ({ id, version }, context) => {
      const { summary, content } = await ownArtifact(id, version, context);
      return { ...summary, content };
    },

    "artifacts.setState": async ({ id, version, state, initial }, context) => {
      const { summary } = await ownArtifact(id, undefined, context);
      // The state is parsed only to test it; what is stored is the text as it came.
      if (parseJson(state) === undefined) {
        throw appError("invalid_request", "The state must be JSON.");
      }
      artifacts.setState(id, summary.sessionId, version, state, initial);
      return { ok: true };
    },

    "artifacts.listAll": (page, context) => artifacts.listForUser(me(context).id, page),
  };
};
