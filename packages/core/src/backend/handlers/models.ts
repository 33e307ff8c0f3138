import { modelsFor } from "../clients/shown-to.ts";
import { modelOp } from "../error-wrappers.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";

export const modelHandlers: HandlerFamily = ({ providers }) => ({
  "models.list": async (_input, context) => {
    // What it finds reaches the client as an event; nobody waits for servers that are off.
    providers.recheck({ soon: true }).catch(() => {});
    return modelsFor(context.connection, await providers.listModels(me(context).id));
  },
  "models.probeTools": ({ ref }) => modelOp(() => providers.probeTools(ref)),
  "models.calculate": ({ ref }) => modelOp(() => providers.calculate(ref)),
});
