/*
 * Lets a person on a server keep connectors of their own, and passes each call to
 * personalConnectors under the caller's id. Anywhere but on the web surface the calls are refused,
 * except for the list, which is empty. The import goes to the caller's own computer over its
 * device link.
 */
import { McpImportList } from "@velmora/protocol/device-request";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { callerDevice } from "../clients/caller-device.ts";
import { deviceErrors, signInError } from "../error-wrappers.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";
import { starterOf } from "./mcp.ts";

/** The connectors that a person on a server has for themselves. */
export const connectorHandlers: HandlerFamily = (services) => {
  const { platform, personalConnectors, deviceLinks } = services;
  const isServer = platform.surface === "web";

  // The surface is checked before the work runs, so a refused call touches neither the connectors
  // nor the device.
  const own = async <Result>(work: () => Result | Promise<Result>): Promise<Result> => {
    if (isServer) return work();
    throw appError("not_supported", "On this computer, add connectors in Settings › Connectors.");
  };

  return {
    "connectors.list": (_input, context) =>
      isServer ? personalConnectors.list(me(context).id) : [],

    "connectors.save": (input, context) =>
      own(() => personalConnectors.save(me(context).id, input)),

    "connectors.remove": ({ id }, context) =>
      own(async () => {
        await personalConnectors.remove(me(context).id, id);
        return { ok: true };
      }),

    "connectors.test": ({ id }, context) => own(() => personalConnectors.test(me(context).id, id)),

    "connectors.logs": ({ id }, context) =>
      own(async () => ({ lines: await personalConnectors.logs(me(context).id, id) })),

    "connectors.signIn": ({ id }, context) =>
      own(() =>
        signInError(async () => ({
          url: await personalConnectors.signIn(me(context).id, id, starterOf(context)),
        })),
      ),

    "connectors.import": (_input, context) =>
      own(async () => {
        // The import reads what is set up on one computer, so without a device of the caller's
        // that serves mcp it can't go on.
        const deviceId = callerDevice(services, context, "mcp");
        if (deviceId === undefined) {
          const message = "Import from Claude Code in the desktop app on the computer that has it.";
          throw appError("unsupported", message);
        }
        const found = await deviceErrors(() =>
          deviceLinks.request(me(context).id, deviceId, { op: "mcp.import" }),
        );
        // The answer comes from another machine, so its shape is checked before it is passed on; a
        // wrong one throws.
        return McpImportList.parse(found);
      }),
  };
};
