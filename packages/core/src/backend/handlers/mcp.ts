/*
 * Lets clients see, test, sign in to and import connectors, mostly by handing the call to the
 * connectors service. Status adds the caller's personal connectors on the web surface, and import
 * is refused outside the desktop app. For tests and logs, a missing answer becomes a not_found
 * error through unknown.
 */
import { homedir } from "node:os";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { importClaudeCode } from "../../connectors/import-claude-code.ts";
import type { SignInStarter } from "../../connectors/sign-in/sign-ins.ts";
import { shownStatuses } from "../clients/connectors-for.ts";
import { signInError } from "../error-wrappers.ts";
import { me } from "../handler-checks.ts";
import type { CallContext, HandlerFamily } from "../handler-family.ts";

/** The connectors of everybody, which admins manage. */
export const mcpHandlers: HandlerFamily = ({
  platform,
  connectors,
  personalConnectors,
  workspaces,
}) => ({
  "mcp.status": async (_input, context) => {
    const shared = shownStatuses(context.connection, connectors.status());
    const isServer = platform.surface === "web";
    // Personal connectors are looked up by the caller's own id. Off the web surface the shared
    // list is the whole answer.
    return [...shared, ...(isServer ? await personalConnectors.status(me(context).id) : [])];
  },

  "mcp.test": async ({ name }) => (await connectors.test(name)) ?? unknown(name),

  "mcp.logs": ({ name }) => ({ lines: connectors.logs(name) ?? unknown(name) }),

  "mcp.signIn": ({ name }, context) =>
    signInError(async () => ({ url: await connectors.signIn(name, starterOf(context)) })),

  "mcp.cancelSignIn": ({ name }) => {
    connectors.cancelSignIn(name);
    return { ok: true };
  },

  "mcp.signOut": async ({ name }) => {
    await connectors.signOut(name);
    return { ok: true };
  },

  "mcp.import": async (_input, context) => {
    if (platform.surface !== "desktop") {
      const message =
        "Importing from Claude Code works in the desktop app, where its settings live.";
      throw appError("unsupported", message);
    }
    const folders = await workspaces.list(me(context).id);
    // A local folder that carries a deviceId is left out: with kind "local" and deviceId "laptop"
    // the second check fails, so its root doesn't reach the import, which works from this
    // machine's home folder.
    const here = folders.filter(({ kind, deviceId }) => kind === "local" && !deviceId);
    return importClaudeCode(
      homedir(),
      here.map(({ root }) => root),
    );
  },
});

/** Who begins a sign-in, and where the browser has to come back to. */
export function starterOf(context: CallContext): SignInStarter {
  const { client, origin } = context.connection;
  return { userId: me(context).id, browser: client.clientKind === "web", origin };
}

/**
 * The return type never lets callers write "?? unknown(name)" and keep the plain type of a found
 * value.
 */
function unknown(name: string): never {
  throw appError("not_found", `There is no connector named ${name}.`);
}
