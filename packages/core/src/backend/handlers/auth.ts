/*
 * Lets callers into accounts and ties their connections to them. The ways in that yield a token,
 * from setup and login to an approved terminal, pass their result through one helper, which signs
 * the connection in before the answer goes back. Asking for an account and checking an invite
 * leave the connection as it was. Some ways in depend on the platform: the local ones are guarded
 * by `localOnly`, and terminals start only on the web surface. Calls that act for someone already
 * signed in take the sign-in from the connection, not from the input.
 */
import type { SignedIn } from "@velmora/protocol/rpc/contract/accounts";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { ClientInfo } from "../../accounts/client-info.ts";
import { hashToken } from "../../accounts/token.ts";
import { isLocal } from "../backend-platform.ts";
import { mySignIn } from "../handler-checks.ts";
import type { CallContext, HandlerFamily } from "../handler-family.ts";
import { localOnly } from "../local-only.ts";

export const authHandlers: HandlerFamily = (services) => {
  const { platform, accounts, signUps, terminalSignIns, oidc, settings, broadcasts } = services;

  /** From here on, the caller's connection is the account's. */
  const signIn = <Result extends SignedIn>(result: Result, { connection }: CallContext) => {
    // If the fresh token can't be authenticated, this throws and the caller doesn't get the token
    // either.
    connection.signedIn(accounts.authenticate(result.token));
    return result;
  };

  return {
    "auth.status": (_input, { connection }) => {
      // With `network` set, `local` is false even on a local platform and `passwordOnly` is added;
      // otherwise that key is left out, not false.
      const { network } = connection.client;
      return {
        setupRequired: accounts.setupRequired(),
        signup: settings.effective.server.signup,
        user: connection.auth?.user ?? null,
        local: isLocal(platform) && !network,
        oidc: platform.surface === "web" ? oidc.options() : [],
        ...(network && { passwordOnly: true }),
      };
    },

    "auth.setupLocal": async ({ name, clientKind }, context) => {
      localOnly(services);
      return signIn(await accounts.setupLocal(name, clientOf(context, { clientKind })), context);
    },

    "auth.localSignIn": ({ clientKind }, context) => {
      localOnly(services);
      return signIn(accounts.signInOwner(clientOf(context, { clientKind })), context);
    },

    "auth.setup": async ({ setupToken = "", clientKind, ...account }, context) => {
      // Only a platform with a setup token asks for one; elsewhere a token that is sent along is
      // ignored.
      const wanted = platform.setupToken;
      // Of their hashes, how long the comparison takes tells nothing about the token.
      if (wanted !== undefined && hashToken(setupToken) !== hashToken(wanted)) {
        const message = "That setup token is wrong. It is printed in the server log.";
        throw appError("invalid_setup_token", message);
      }
      return signIn(await accounts.setup(account, clientOf(context, { clientKind })), context);
    },

    "auth.login": async ({ clientKind, ...credentials }, context) =>
      signIn(await accounts.login(credentials, clientOf(context, { clientKind })), context),

    "auth.checkInvite": ({ invite }, { connection }) => {
      // A refusal has to be thrown, since the result isn't looked at.
      signUps.checkInvite(invite, connection.client);
      return { ok: true };
    },

    "auth.acceptInvite": async ({ clientKind, ...account }, context) =>
      signIn(await signUps.acceptInvite(account, clientOf(context, { clientKind })), context),

    "auth.signup": async (account, { connection }) => {
      // No sign-in follows, as the account is still pending and there is no token to hand out.
      await signUps.signup(account, connection.client);
      return { pending: true };
    },

    "auth.logout": (_input, context) => {
      const { sessionId } = mySignIn(context);
      accounts.logout(sessionId);
      // Matched by session and not by user, so the account's other sign-ins go on. The sign-in is
      // ended first and announced afterwards.
      broadcasts.signInsEnded((ended) => ended === sessionId);
      return { ok: true };
    },

    "auth.terminalStart": (terminal, { connection }) => {
      if (platform.surface !== "web") {
        const message = "Only a server signs terminals in through the browser.";
        throw appError("unsupported", message);
      }
      const { client, origin } = connection;
      return terminalSignIns.start(terminal, client, origin ?? "");
    },

    "auth.terminalPoll": ({ pollToken, device }, context) => {
      const { name = "", model = "", appVersion = "" } = device ?? {};
      // Only the poll finds out whose account the token belongs to, so the announcement goes in as
      // a function that takes the user.
      const paired = (userId: string) =>
        broadcasts.emitToUser(userId, "account.phonePaired", { name, model, appVersion });
      const answer = terminalSignIns.poll(pollToken, context.connection.client, paired);
      // Only an approved answer carries a token. Others, such as pending or expired, go back as
      // they are and sign no one in.
      return answer.state === "approved" ? signIn(answer, context) : answer;
    },

    "auth.terminalRequest": ({ code }, context) =>
      terminalSignIns.describe(code, mySignIn(context), context.connection.client),

    "auth.terminalDecide": ({ code, approve }, context) => {
      terminalSignIns.decide(code, approve, mySignIn(context), context.connection.client);
      return { ok: true };
    },
  };
};

/** The sign-in is for the kind of client that the caller says it is. */
function clientOf(
  { connection }: CallContext,
  { clientKind }: Pick<ClientInfo, "clientKind">,
): ClientInfo {
  // The kind comes after the spread, so the caller's word replaces that alone; the address and
  // other details stay those of the connection.
  return { ...connection.client, clientKind };
}
