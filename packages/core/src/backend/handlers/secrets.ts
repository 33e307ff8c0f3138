import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { SecretSummary } from "@velmora/protocol/workspaces";
import { isPersonalSecret } from "../../secrets/personal-secrets.ts";
import type { HandlerFamily } from "../handler-family.ts";
import { secretUsage } from "../settings/secret-usage.ts";

/** The keys and tokens that admins manage by hand. */
export const secretHandlers: HandlerFamily = ({ secrets, settings }) => {
  const summaries = (): SecretSummary[] => {
    const usage = secretUsage(settings.layerRaw("global"));
    return secrets.list((id) => usage.get(id) ?? []);
  };

  return {
    "secrets.list": () => summaries().filter(isManaged),

    "secrets.set": async (secret) => {
      refusePersonal(secret.id);
      await secrets.set(secret);
      const saved = summaries().find(({ id }) => id === secret.id);
      if (!saved) throw new Error("The secret wasn’t stored.");
      return saved;
    },

    "secrets.delete": ({ id }) => {
      refusePersonal(id);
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

function isManaged({ id, kind }: SecretSummary): boolean {
  const isOfSharing = /^(provider-shares$|share-device-key$|shared-provider-)/.test(id);
  return !isPersonalSecret(id) && !isOfSharing && kind !== "mcp_oauth" && kind !== "oidc";
}

/** Those of shared sessions belong to the people in them. */
function refusePersonal(id: string): void {
  if (!isPersonalSecret(id) && !id.startsWith("coop-")) return;
  throw appError("forbidden", "That secret belongs to a person.");
}
