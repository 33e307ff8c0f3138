/*
 * Passes requests about a GitHub account on to the github and codespaces services. The user id
 * comes from me(context) and never from the input, so callers reach only the account tied to their
 * own id.
 */
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";

/** The caller's GitHub account. */
export const githubHandlers: HandlerFamily = ({ github, codespaces }) => ({
  "github.status": (_input, context) => github.status(me(context).id),
  "github.connectToken": ({ token }, context) => github.connectToken(me(context).id, token),
  "github.deviceStart": (_input, context) => github.deviceStart(me(context).id),
  "github.devicePoll": ({ flowId }, context) => github.devicePoll(me(context).id, flowId),
  "github.disconnect": (_input, context) => {
    github.disconnect(me(context).id);
    return { ok: true };
  },
  "github.repos": (_input, context) => codespaces.repos(me(context).id),
});
