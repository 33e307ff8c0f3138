import { isLocal } from "../backend-platform.ts";
import type { HandlerFamily } from "../handler-family.ts";

export const authHandlers: HandlerFamily = ({ platform, accounts, settings }) => ({
  "auth.status": (_input, { connection }) => {
    const { network } = connection.client;
    return {
      setupRequired: accounts.setupRequired(),
      signup: settings.effective.server.signup,
      user: connection.auth?.user ?? null,
      local: isLocal(platform) && !network,
      oidc: [],
      ...(network && { passwordOnly: true }),
    };
  },
});
