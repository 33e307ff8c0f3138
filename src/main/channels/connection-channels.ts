/*
 * Lets a page choose and check where the app's data is, sign in and out there, link identities and
 * change what this computer lends. AppConnection holds the current server and token, and handlers
 * read them from it at each request, so a changed choice counts at once. The process host is told
 * by posted messages when the token, the lending or an import concerns it. Lending is kept in a
 * file by server, so without a server there is nothing to read or change.
 */
import { networkInterfaces } from "node:os";
import { LendingChange } from "@velmora/protocol/lending-change";
import { z } from "zod";
import type { IdentitySignIns } from "../../identities/identity-sign-ins.ts";
import { scanNetwork } from "../../remote/choice/scan-network.ts";
import { applyLending } from "../../remote/lending/apply-lending.ts";
import { changeLending, readLending } from "../../remote/lending/lending-file.ts";
import type { SystemApps } from "../../runtime/system-apps.ts";
import type { PageChannels } from "../../runtime/window/page-channels.ts";
import type { AppConnection } from "../connection/app-connection.ts";
import type { ProcessHost } from "../host/process-host.ts";

export interface ConnectionNeeds {
  readonly connection: AppConnection;
  readonly host: Pick<ProcessHost, "problem" | "post">;
  readonly lendingFile: string;
  readonly openPrivacySettings: (pane: string) => Promise<void>;
  readonly identities: IdentitySignIns;
  readonly fetch: typeof fetch;
}

const Nothing = z.undefined();
const Provider = z.object({ id: z.string().min(1).max(100), name: z.string().min(1).max(100) });
const Token = z.string().min(1).max(512);

/** Where the app's data is: the choice, the sign-in there, and what this computer lends a server. */
export function connectionChannels(channels: PageChannels, needs: ConnectionNeeds): void {
  const { connection, host, lendingFile, openPrivacySettings, identities, fetch } = needs;
  // The mode is null as long as no choice has been made.
  channels.answer("connection:get", Nothing, () => ({
    mode: connection.current?.mode ?? null,
    serverUrl: connection.serverUrl,
  }));
  channels.answer("connection:problem", Nothing, () => host.problem);
  channels.answer("connection:openNetworkSettings", Nothing, () =>
    openPrivacySettings("Privacy_LocalNetwork"),
  );
  channels.answer("connection:set", z.unknown(), (choice) => connection.choose(choice));
  channels.answer("connection:check", z.unknown(), (choice) => connection.check(choice));
  channels.answer("connection:reset", Nothing, () => connection.forget());
  // Servers reach the asking window one by one as "discovery:found" messages, apart from the
  // answer to this request.
  channels.answer("discovery:scan", Nothing, (_, window) =>
    scanNetwork(networkInterfaces(), fetch, (server) => window.send("discovery:found", server)),
  );
  channels.answer("session:save", Token, async (token) => ({
    remembered: await connection.signIn(token),
  }));
  // Hands the host the token that the connection already has; when signed out, nothing is posted.
  channels.answer("session:relink", Nothing, () => {
    if (connection.token) host.post({ kind: "token", token: connection.token });
  });
  channels.answer("session:clear", Nothing, () => connection.signOut());
  channels.answer("identities:connect", Provider, async (provider) => {
    const { serverUrl, token } = connection;
    // Linking needs both the address and the token, so this fails with a message where the lending
    // channels merely answer with nothing.
    if (!serverUrl || !token) throw new Error("Sign in to a server first.");
    return await identities.connect({ serverUrl, token }, provider);
  });

  channels.answer("lending:get", Nothing, async () => {
    const { serverUrl } = connection;
    // Without a server its empty value is itself the answer, and the file isn't read.
    return serverUrl && (await readLending(lendingFile, serverUrl));
  });
  channels.answer("lending:change", LendingChange, async (change) => {
    const { serverUrl } = connection;
    if (!serverUrl) return null;
    // The change is applied to the lending that changeLending passes in, not to a copy that the
    // page might have held for a while.
    const lending = await changeLending(lendingFile, serverUrl, (old) => applyLending(old, change));
    // Posted only once the change has gone through: if changeLending fails, the page gets the
    // error and the host hears nothing.
    host.post({ kind: "lending" });
    return lending;
  });
  channels.answer("lending:allowImport", Nothing, () => {
    if (connection.serverUrl) host.post({ kind: "importing" });
  });
}

/** The pane of the system's privacy settings that is named so; only macOS has them under an address. */
export function privacySettings(
  platform: string,
  apps: Pick<SystemApps, "openExternal">,
): (pane: string) => Promise<void> {
  return async (pane) => {
    // On other systems this resolves without doing anything, so callers needn't look at the
    // platform first.
    if (platform !== "darwin") return;
    // The pane's name goes after the question mark, such as "Privacy_LocalNetwork" from the
    // channel above.
    await apps.openExternal(`x-apple.systempreferences:com.apple.preference.security?${pane}`);
  };
}
