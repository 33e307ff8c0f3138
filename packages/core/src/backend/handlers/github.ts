import { githubErrors } from "../error-wrappers.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";

/** The caller's GitHub account. */
export const githubHandlers: HandlerFamily = ({ github, codespaces }) => ({
  "github.status": (_input, context) => github.status(me(context).id),
  "github.connectToken": ({ token }, context) =>
    githubErrors(() => github.connectToken(me(context).id, token)),
  "github.deviceStart": (_input, context) => githubErrors(() => github.deviceStart(me(context).id)),
  "github.devicePoll": ({ flowId }, context) =>
    githubErrors(() => github.devicePoll(me(context).id, flowId)),
  "github.disconnect": (_input, context) => {
    github.disconnect(me(context).id);
    return { ok: true };
  },
  "github.repos": (_input, context) => githubErrors(() => codespaces.repos(me(context).id)),
});
