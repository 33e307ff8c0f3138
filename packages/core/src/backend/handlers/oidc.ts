/*
 * Lists, saves and removes the OIDC providers, and tells a web client which redirect base goes
 * with them; on other surfaces the list is `null`.
 */
import { OIDC_PATH } from "@velmora/protocol/ws-auth";
import type { HandlerFamily } from "../handler-family.ts";

export const oidcHandlers: HandlerFamily = ({ platform, oidc }) => ({
  "oidc.list": (_input, { connection }) => {
    if (platform.surface !== "web") return null;
    // A connection without an origin gets the bare path.
    return { redirectBase: `${connection.origin ?? ""}${OIDC_PATH}`, providers: oidc.list() };
  },
  "oidc.save": (provider) => oidc.save(provider),
  "oidc.remove": ({ id }) => {
    oidc.remove(id);
    return { ok: true };
  },
});
