/*
 * Starts, follows, cancels and ends the sign-ins to plans, each through the service of that plan.
 * The handlers for ChatGPT, Copilot and OpenRouter status name no user, while those for Claude
 * Code act for the caller. Failures while starting are turned by `failureAs` into an error code
 * per plan. After a sign-out from ChatGPT or Copilot, `signedOut` refreshes the providers of that
 * type in the background.
 */
import type { ProviderType } from "@velmora/protocol/models";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { isAdmin } from "../clients/connection.ts";
import { failureAs } from "../error-wrappers.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";
import type { Services } from "../services.ts";

const NOT_STARTED = "The sign-in could not start.";

/** The sign-ins to subscription plans, whose models the backend may then use. */
export const planHandlers: HandlerFamily = (services) => {
  const { platform, providers, chatGpt, copilot, claudeCode, openRouter } = services;
  const onDesktop = platform.surface === "desktop";
  // `perPerson` is added last, so it wins over a field of that name in the status. It is true
  // everywhere but on the desktop.
  const claudeStatus = async (userId: string) => ({
    ...(await claudeCode.status(userId)),
    perPerson: !onDesktop,
  });

  return {
    "providers.planUsage": ({ id }) => providers.planUsage(id),

    "chatgpt.status": () => chatGpt.status(),
    "chatgpt.signIn": () =>
      failureAs("chatgpt_sign_in_failed", NOT_STARTED, () =>
        onDesktop ? chatGpt.signIn() : chatGpt.signInDevice(),
      ),
    "chatgpt.cancel": () => {
      chatGpt.cancel();
      return { ok: true };
    },
    "chatgpt.signOut": async () => {
      await chatGpt.signOut();
      // Comes after the awaited sign-out, so the refresh already meets a backend without the
      // sign-in. The other order could still find the plan's models.
      signedOut(services, "chatgpt");
      return { ok: true };
    },

    "copilot.status": () => copilot.status(),
    "copilot.signIn": () =>
      failureAs("copilot_sign_in_failed", NOT_STARTED, () => copilot.signIn()),
    "copilot.cancel": () => {
      copilot.cancel();
      return { ok: true };
    },
    "copilot.signOut": async () => {
      await copilot.signOut();
      signedOut(services, "copilot");
      return { ok: true };
    },

    "claudeCode.status": (_input, context) => claudeStatus(me(context).id),
    "claudeCode.install": ({ update }, context) => {
      // Checked before the install begins, as it changes the server for everybody on it.
      if (!isAdmin(context.connection)) {
        throw appError("forbidden", "Only an admin can install Claude Code on this server.");
      }
      // Not awaited: the answer is the status read straight after this call, and clients ask for
      // the status again to follow the install.
      claudeCode.install(update);
      return claudeStatus(me(context).id);
    },
    "claudeCode.signIn": (_input, context) =>
      failureAs("claude_sign_in_failed", NOT_STARTED, async () => {
        const { id } = me(context);
        return { ...(await claudeCode.signIn(id)), perPerson: !onDesktop };
      }),
    "claudeCode.submitCode": ({ code }, context) =>
      failureAs("claude_sign_in_failed", "The code could not be passed on.", () => {
        // The code goes to the sign-in of this caller, so several people can be signing in at
        // once.
        claudeCode.submitCode(me(context).id, code);
        return { ok: true } as const;
      }),
    "claudeCode.cancel": (_input, context) => {
      claudeCode.cancelSignIn(me(context).id);
      return { ok: true };
    },
    "claudeCode.signOut": async (_input, context) => {
      await claudeCode.signOut(me(context).id);
      return { ok: true };
    },

    "openrouter.connect": (draft, context) => {
      const { client, origin } = context.connection;
      // User, kind of client and origin are taken from the connection and not from the draft, so
      // the input can't name another person.
      const starter = { userId: me(context).id, browser: client.clientKind === "web", origin };
      return failureAs("openrouter_connect_failed", "Connecting could not start.", async () => ({
        url: await openRouter.start(draft, starter),
      }));
    },
    "openrouter.status": () => openRouter.status(),
    "openrouter.cancel": () => {
      openRouter.cancel();
      return { ok: true };
    },
  };
};

/** What the plan's providers offered is gone, and people should see it now. */
function signedOut({ providers, settings, platform }: Services, type: ProviderType): void {
  // Goes through all providers of the type, as there may be several. The refreshes aren't awaited,
  // so a slow one doesn't hold up the sign-out, and a failed one is logged instead of becoming an
  // unhandled rejection.
  for (const provider of settings.effective.providers) {
    if (provider.type !== type) continue;
    providers
      .refresh(provider.id)
      .catch((error) => platform.logger.error("provider refresh failed", error));
  }
}
