import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { isPersonalSecret, isReservedSecret } from "@velmora/protocol/secret-ids";
import type { SecretSummary } from "@velmora/protocol/workspaces";
import type { HandlerFamily } from "../handler-family.ts";
import { secretUsage } from "../settings/secret-usage.ts";

/** The keys and tokens that admins manage by hand. */
export const secretHandlers: HandlerFamily = ({ secrets, settings }) => {
  const summaries = (): SecretSummary[] => {
    const usage = secretUsage(settings.layerRaw("global"));
    return secrets.list((id) => usage.get(id) ?? []);
  };

  const refuseOthers = (id: string) => {
    if (isPersonalSecret(id) || id.startsWith("coop-")) {
      throw appError("forbidden", "That secret belongs to a person.");
    }
    const stored = summaries().find((secret) => secret.id === id);
    if (stored && !isManaged(stored)) refuseOwn();
  };

  return {
    "secrets.list": () => summaries().filter(isManaged),

    "secrets.set": async (secret) => {
      refuseOthers(secret.id);
      if (isReservedSecret(secret.id)) refuseOwn();
      await secrets.set(secret);
      const saved = summaries().find(({ id }) => id === secret.id);
      if (!saved) throw new Error("The secret wasn’t stored.");
      return saved;
    },

    "secrets.delete": ({ id }) => {
      refuseOthers(id);
      if (secretUsage(settings.layerRaw("global")).has(id)) {
        const message =
          "This secret is still referenced in settings. Remove those references first.";
        throw appError("secret_in_use", message);
      }
      secrets.delete(id);
      return { ok: true };
    },
  };
};

function refuseOwn(): never {
  throw appError("forbidden", "Velmora looks after this secret itself.");
}

function isManaged({ id, kind }: SecretSummary): boolean {
  const isOfSharing = /^(provider-shares$|share-device-key$|shared-provider-)/.test(id);
  return !isPersonalSecret(id) && !isOfSharing && kind !== "mcp_oauth" && kind !== "oidc";
}
